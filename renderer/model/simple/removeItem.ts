import type { Project } from '../../../src/core/model/project';
import { usedItemIds } from '../housekeeping/usedItems';
import { forReading } from '../timeline/reading';
import { allClips } from './clips';
import { remove } from './cut';
import { seqOf } from './lanes';

/**
 * Takes an item out of the project, with its clips. False when a clip that stays uses it, on a locked lane or in another
 * sequence; the edit is then to be given up.
 */
export function removeItem(project: Project, id: string): boolean {
  remove(project, allClips(forReading(seqOf(project))).filter(({ itemId }) => itemId === id).map((clip) => clip.id));
  const now = forReading(project);
  if (usedItemIds(now, Object.values(now.sequences)).has(id)) return false;
  const bin = project.items[now.items[id]?.parentId ?? ''];
  if (bin?.children) bin.children = bin.children.filter((child) => child !== id);
  delete project.items[id];
  return true;
}
