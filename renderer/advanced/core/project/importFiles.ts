/*
 * Brings media files into the open project: paths are chosen or given, folders are expanded by the
 * main process, the files are read, and what could be read is added in one edit. Reading comes
 * before the edit because it has to wait, so the session is compared in between. Failures are
 * gathered and told at the end, and don't keep the other files out.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { invokeMain } from '../../../bridge/invoke';
import { mediaSource } from '../../../media/reading/mediaSource';
import { addMedia, readMedia } from '../../../model/media/media';
import { host } from '../host/hostAdapter';
import { mutate, projectCheckpoint } from '../store/edits';
import { setStatus, toast } from '../store/notices';
import { getState } from '../store/store';
import { addRecentImports } from './recents';
import { targetBin } from './targetBin';

const VIDEOS = ['mp4', 'mov', 'mkv', 'mxf', 'avi', 'webm', 'm4v'];
const SOUNDS = ['wav', 'mp3', 'aac', 'flac', 'aiff'];
const IMAGES = ['png', 'jpg', 'jpeg', 'tif', 'tiff', 'dpx', 'exr', 'gif'];
const CAPTIONS = ['srt', 'vtt', 'scc', 'mcc', 'stl'];

/** Endings of files that can be brought in, in lower case and without their points. */
export const importableExtensions: ReadonlySet<string> = new Set([...VIDEOS, ...SOUNDS, ...IMAGES, ...CAPTIONS]);

/**
 * A function, so that the names are translated when the dialog opens and not when the module
 * loads.
 */
const filters = () => [
  { name: t('All Supported Media'), extensions: [...VIDEOS, 'mp3', 'wav', 'aac', 'flac', ...IMAGES, ...CAPTIONS] },
  { name: t('Video'), extensions: VIDEOS },
  { name: t('Audio'), extensions: [...SOUNDS, 'm4a'] },
  { name: t('Images'), extensions: IMAGES },
  { name: t('Captions'), extensions: [...CAPTIONS, 'xml'] },
  { name: t('All Files'), extensions: ['*'] },
];

/** Brings files, and what folders hold, into the project as one step. Without paths the person chooses them. */
export async function importFiles(paths?: readonly string[]): Promise<void> {
  // Only missing paths open the dialog; an empty list ends the import without asking.
  const chosen = paths ?? await host.dialog.open({ title: t('Import'), multi: true, filters: filters() });
  if (chosen.length === 0) return;
  // Taken after the dialog and before the slow steps, so it marks the project that the files are
  // meant for.
  const { session } = projectCheckpoint();
  const files = await invokeMain<string[]>('media:expand', chosen);
  setStatus(t('Importing {n, plural, one {# file} other {# files}}…', { n: files.length }), true);
  const { added, failed } = await readMedia(getState().project, files, mediaSource);
  setStatus(t('Ready'));
  // Another project was opened meanwhile: what was read is dropped. The status is set back before
  // this, or it would go on telling of an import.
  if (projectCheckpoint().session !== session) return;
  let count = 0;
  mutate(t('Import'), (project) => {
    count = addMedia(project, added, targetBin(project)).length;
    return count > 0;
  });
  if (count > 0) {
    // The files are in the project by now, so a failure here is only a warning.
    await addRecentImports(added.map(({ media }) => media!.path))
      .catch((error: unknown) => toast('warning', t('Imported, but recent files could not be updated.'), hostErrorMessage(error)));
  }
  if (failed.length > 0) {
    // Names at most four files, though the count covers all. When some files fail, this takes the
    // place of the message of success, even if others came in.
    toast('error', t('{n, plural, one {# file could not be imported.} other {# files could not be imported.}}', { n: failed.length }),
      failed.slice(0, 4).map(({ path, reason }) => `${baseName(path)}: ${reason}`).join(' · '));
  } else {
    toast('success', count > 0 ? t('{n, plural, one {Imported # item.} other {Imported # items.}}', { n: count }) : t('Nothing imported'));
  }
}
