import { t } from '../../../../../packages/app-core/i18n/translator';
import { itemsByPath } from '../../../../model/media/media';
import { underWay } from '../../../../model/saving/underWay';
import type { WorkPlace } from '../../../core/commands/laterWork';
import { workOn } from '../../../core/commands/laterWork';
import { toast } from '../../../core/store/notices';
import { selectInOrder } from '../../../core/store/selection';
import { getState } from '../../../core/store/store';
import { importFiles } from '../../../media/ingest/importFiles';
import type { Landing } from './putDown';
import { putInOrder } from './putDown';

/** Puts files down one after the other, once those are read that the project didn't have. Answers the ids of the clips. */
async function putFilesDown(place: WorkPlace, isWanted: () => boolean, paths: readonly string[], landing: Landing): Promise<string[]> {
  const known = itemsByPath(getState().project);
  const imported = await importFiles(paths.filter((path) => !known.has(path)));
  if (!isWanted()) return [];
  // Captions are in the sequence already.
  for (const item of imported) if (item.media) known.set(item.media.path, item);
  const fromFolders = imported.flatMap(({ media }) => media?.path ?? []);
  const itemIds = new Set([...paths, ...fromFolders].flatMap((path) => known.get(path)?.id ?? []));
  let created: string[] = [];
  let warning: string | undefined;
  place.mutate(t('Drag to Timeline'), (project, sequence) => {
    if (!sequence) return false;
    const sources = [...itemIds].filter((id) => project.items[id]).map((itemId) => ({ itemId, takeVideo: true, takeAudio: true }));
    const result = putInOrder({ project, sequence }, sources, landing);
    created = result.created.map(({ id }) => id);
    warning = result.warnings?.[0];
    return created.length > 0;
  });
  if (warning !== undefined) toast('warning', warning);
  return created;
}

/** What was dropped last, and by path: a file that is dropped again before it is read is known once it is. */
let latest: Promise<void> | undefined;
const dropped = new Map<string, Promise<void>>();

/**
 * Puts files down where a hand has let go of them, once they are read. Their clips are then selected, unless the person went on to
 * something else.
 */
export function dropFiles(paths: readonly string[], landing: Landing): Promise<void> {
  const before = paths.map((path) => dropped.get(path));
  const { clipIds } = getState().selection;
  const own = latest = workOn('dropFiles', (place) => underWay('import', async (isWanted) => {
    await Promise.all(before);
    const created = isWanted() ? await putFilesDown(place, isWanted, paths, landing) : [];
    // Whoever went on to something else meanwhile would delete or grade the wrong clip.
    const { selection, focusedPanel } = getState();
    if (created.length > 0 && own === latest && selection.clipIds === clipIds && focusedPanel === 'timeline') selectInOrder(created);
  }, place.isOpen));
  for (const path of paths) dropped.set(path, own);
  return own;
}
