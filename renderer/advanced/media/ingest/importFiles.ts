import { t } from '../../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../../src/core/model/project';
import { CAPTION_ENDINGS, captionImportExtensions, FILM_ENDINGS, PHOTO_ENDINGS, SOUND_ENDINGS } from '../../../../src/core/export/mediaExtensions';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { host } from '../../core/host/hostAdapter';
import { addRecentImports } from '../../core/project/recents';
import { tellFailure, toast } from '../../core/store/notices';
import { itemsByPath } from '../../../model/media/media';
import { getState } from '../../core/store/store';
import { importMedia } from './importMedia';

const IMAGES = [...PHOTO_ENDINGS, 'dpx', 'exr'];

/** Endings of files that can be brought in, in lower case and without their points. */
export const importableExtensions: ReadonlySet<string> = new Set([...FILM_ENDINGS, ...SOUND_ENDINGS, ...IMAGES, ...captionImportExtensions]);

const filters = () => [
  { name: t('All Supported Media'), extensions: [...importableExtensions] },
  { name: t('Video'), extensions: FILM_ENDINGS },
  { name: t('Audio'), extensions: SOUND_ENDINGS },
  { name: t('Images'), extensions: IMAGES },
  { name: t('Captions'), extensions: CAPTION_ENDINGS },
  { name: t('All Files'), extensions: ['*'] },
];

/**
 * Brings files, and what folders hold, into a bin or that which is shown. Without paths the person chooses them. Of a folder it brings
 * only what the project lacks: people drop that again once it holds more. Answers the items of them all.
 */
export async function importFiles(paths?: readonly string[], binId?: string): Promise<ProjectItem[]> {
  const chosen = paths ?? await host.dialog.open({ title: t('Import'), multi: true, filters: filters() });
  if (chosen.length === 0) return [];
  const found = await invokeMain<string[]>('media:expand', chosen);
  // What vanished since it was chosen is told of with the other failures.
  const isThere = await Promise.all(chosen.map((path) => found.includes(path) || host.media.exists(path)));
  const files = [...found, ...chosen.filter((_, at) => !isThere[at])];
  if (files.length === 0) toast('info', t('There are no videos, photos or sound files there.'));
  const known = itemsByPath(getState().project);
  const isBack = (path: string) => known.has(path) && !known.get(path)!.offline && !chosen.includes(path);
  const back = files.filter(isBack);
  if (back.length > 0 && back.length === files.length) toast('info', t('The project has everything in that folder already.'));
  const imported = await importMedia(files.filter((path) => !isBack(path)), chosen, binId);
  const recent = imported.flatMap(({ media }) => media?.path ?? []);
  if (recent.length > 0) {
    await addRecentImports(recent)
      .catch((error: unknown) => toast('warning', t('Imported, but recent files could not be updated.'), hostErrorMessage(error)));
  }
  return [...back.map((path) => known.get(path)!), ...imported];
}

/** Brings files, and what folders hold, into a bin or that which is shown: for a control, which doesn't wait. */
export const bringIn = (paths: readonly string[], binId?: string): void => (
  void importFiles(paths, binId).catch((error: unknown) => tellFailure('importFiles', error))
);
