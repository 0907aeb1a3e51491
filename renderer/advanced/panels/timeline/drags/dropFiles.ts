import { t } from '../../../../../packages/app-core/i18n/translator';
import { clipEnd } from '../../../../model/timeline/lookup';
import { workOn } from '../../../core/commands/laterWork';
import { activeSequence } from '../../../core/store/edits';
import { toast } from '../../../core/store/notices';
import { selectInOrder } from '../../../core/store/selection';
import { getState } from '../../../core/store/store';
import { importFiles } from '../../../media/ingest/importFiles';
import type { Landing } from './putDown';
import { putDown } from './putDown';

/** The items of files, by path, as far as the project has them. */
const knownFiles = (): Map<string, string> =>
  new Map(Object.values(getState().project.items).flatMap(({ id, kind, media }) => (kind === 'media' && media ? [[media.path, id]] : [])));

/** Puts files down one after the other, once those are read that the project didn't have. */
export const dropFiles = (paths: readonly string[], { at, ...landing }: Landing): Promise<void> => workOn('dropFiles', async (place) => {
  const sequence = activeSequence();
  const known = knownFiles();
  const imported = await importFiles(paths.filter((path) => !known.has(path)));
  // Captions are in the sequence already.
  for (const { id, media } of imported) if (media) known.set(media.path, id);
  const fromFolders = imported.flatMap(({ media }) => media?.path ?? []);
  const itemIds = new Set([...paths, ...fromFolders].flatMap((path) => known.get(path) ?? []));
  const created: string[] = [];
  let warning: string | undefined;
  place.mutate(t('Drag to Timeline'), (project, film) => {
    let next = at;
    for (const itemId of film ? itemIds : []) {
      if (!project.items[itemId]) continue;
      const result = putDown({ project, sequence: film! }, { itemId, takeVideo: true, takeAudio: true }, { ...landing, at: next });
      next = Math.max(next, ...result.created.map(clipEnd));
      created.push(...result.created.map(({ id }) => id));
      warning ??= result.warnings?.[0];
    }
    return created.length > 0;
  });
  if (warning !== undefined) toast('warning', warning);
  if (created.length > 0 && activeSequence()?.id === sequence?.id) selectInOrder(created);
});
