import { t } from '../../../packages/app-core/i18n/translator';
import { copyWithIds, deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { firstFilm } from '../housekeeping/firstFilm';
import { neededItemIds } from '../housekeeping/usedItems';
import { forkGraphic } from '../simple/titles/shareTitle';
import { forReading } from '../timeline/reading';

/** The item's id and those of all that lie in it. */
function branchOf(project: Project, id: string): string[] {
  const item = project.items[id];
  return item ? [id, ...(item.children ?? []).flatMap((child) => branchOf(project, child))] : [];
}

/** The sequences that go with some items: not those that others show too, as the items of a merged clip's channels do. */
function sequencesLeaving(items: Project['items'], leaving: ReadonlySet<string>): string[] {
  const staying = new Set(Object.values(items).filter(({ id }) => !leaving.has(id)).map(({ sequenceId }) => sequenceId));
  return [...leaving].flatMap((id) => items[id]!.sequenceId ?? []).filter((id) => !staying.has(id));
}

/**
 * Removes items, bins with all that is in them and sequences with their clips. What clips of other sequences show stays,
 * in its bins: those are answered by name.
 */
export function removeItems(project: Project, itemIds: readonly string[]): { removed: string[]; kept: string[] } {
  const now = forReading(project);
  const leaving = new Set(itemIds.flatMap((id) => branchOf(now, id)).filter((id) => id !== now.rootBinId));
  const kept = new Set<string>();
  // A sequence that stays keeps what it shows.
  for (let size = -1; size !== kept.size;) {
    size = kept.size;
    const gone = sequencesLeaving(now.items, new Set([...leaving].filter((id) => !kept.has(id))));
    const staying = Object.values(now.sequences).filter(({ id }) => !gone.includes(id));
    const used = neededItemIds(now, staying);
    for (const id of leaving) if (used.has(id)) kept.add(id);
  }
  const holds = (id: string): boolean => kept.has(id) || (now.items[id]!.children ?? []).some((child) => leaving.has(child) && holds(child));
  const removed = new Set([...leaving].filter((id) => !holds(id)));
  for (const id of sequencesLeaving(now.items, removed)) delete project.sequences[id];
  for (const id of removed) delete project.items[id];
  for (const [id, { children }] of Object.entries(now.items)) {
    const rest = children?.filter((child) => !removed.has(child));
    if (rest && rest.length < children!.length && project.items[id]) project.items[id].children = rest;
  }
  if (!project.sequences[project.activeSequenceId ?? '']) project.activeSequenceId = firstFilm(forReading(project));
  return { removed: [...removed], kept: [...kept].map((id) => now.items[id]!.name) };
}

/**
 * Removes every item but bins, sequences and what clips use, and answers their ids. What a clip showed before it was
 * rendered and replaced stays, so that it can be brought back.
 */
export function removeUnusedItems(project: Project): string[] {
  const items = Object.values(project.items).filter(({ kind }) => kind !== 'bin' && kind !== 'sequence');
  return removeItems(project, items.map(({ id }) => id)).removed;
}

/** Moves items into a bin, behind what is there. A bin doesn't go into itself or into what lies in it. Answers what moved. */
export function moveItems(project: Project, itemIds: readonly string[], binId: string): string[] {
  const now = forReading(project);
  const inside = new Set<string>();
  for (let at = now.items[binId]; at && !inside.has(at.id); at = now.items[at.parentId ?? '']) inside.add(at.id);
  const moved = itemIds.filter((id) => now.items[id] && !inside.has(id) && now.items[id].parentId !== binId);
  if (now.items[binId]?.kind !== 'bin') return [];
  for (const id of moved) {
    const item = project.items[id]!;
    const siblings = project.items[item.parentId ?? '']?.children;
    siblings?.splice(siblings.indexOf(id), 1);
    item.parentId = binId;
    (project.items[binId]!.children ??= []).push(id);
  }
  return moved;
}

const copyWithNewIds = <T extends object>(record: T): T => copyWithIds(record, (id) => newId(id.split('_')[0]));

/**
 * Gives a copied sequence titles of its own, each beside the one that it comes from, so that changing them leaves the first
 * version alone. Clips that share a title go on sharing theirs.
 */
export function ownTitles(project: Project, { videoTracks }: Sequence): void {
  const own = new Map<string, string>();
  for (const clip of videoTracks.flatMap(({ clips }) => clips)) {
    const { itemId } = clip;
    const shared = project.items[itemId ?? ''];
    if (!itemId || !shared?.graphicId) continue;
    if (!own.has(itemId)) {
      forkGraphic(project, clip);
      own.set(itemId, clip.itemId!);
      moveItems(project, [clip.itemId!], shared.parentId ?? project.rootBinId);
    }
    clip.itemId = own.get(itemId)!;
  }
}

/** The first of numbered names that none of some items has. */
export function freeName({ items }: Project, itemIds: readonly string[], nameOf: (n: number) => string): string {
  const taken = new Set(itemIds.map((id) => items[id]?.name));
  let n = 1;
  while (taken.has(nameOf(n))) n++;
  return nameOf(n);
}

/** Puts a copy of each item behind it, with a sequence or a title of its own. Bins are copied with what is in them. */
export function duplicateItems(project: Project, itemIds: readonly string[]): string[] {
  const copyItem = (item: ProjectItem, parentId: string, name: string): string => {
    const copy: ProjectItem = { ...deepCopy(item), id: newId('item'), parentId, name, createdAt: Date.now() };
    const sequence = forReading(project).sequences[item.sequenceId ?? ''];
    const graphic = forReading(project).graphics[item.graphicId ?? ''];
    if (sequence && item.kind !== 'subclip') {
      const own = { ...copyWithNewIds(sequence), name };
      ownTitles(project, own);
      project.sequences[own.id] = own;
      copy.sequenceId = own.id;
    }
    if (graphic) {
      const own = copyWithNewIds(graphic);
      project.graphics[own.id] = own;
      copy.graphicId = own.id;
    }
    project.items[copy.id] = copy;
    const children = item.children?.flatMap((id) => project.items[id] ?? []);
    if (children) copy.children = children.map((child) => copyItem(child, copy.id, child.name));
    return copy.id;
  };
  return itemIds.flatMap((id) => {
    const item = project.items[id];
    const siblings = project.items[item?.parentId ?? '']?.children;
    if (!item || !siblings) return [];
    const { name } = item;
    const copyName = freeName(project, siblings, (n) => (n === 1 ? t('{name} Copy', { name }) : t('{name} Copy {n}', { name, n })));
    const copyId = copyItem(item, item.parentId!, copyName);
    siblings.splice(siblings.indexOf(id) + 1, 0, copyId);
    return copyId;
  });
}
