import type { Project, ProjectItem } from '../../../src/core/model/project';

/** The bin that is shown; the root bin once the chosen one has gone. */
export const shownBin = ({ items, rootBinId }: Project, binId: string): ProjectItem | undefined => items[binId] ?? items[rootBinId];

/** A bin and those around it, the outermost first. */
export function binPath({ items }: Project, bin: ProjectItem | undefined): ProjectItem[] {
  const path: ProjectItem[] = [];
  for (let at = bin; at && !path.includes(at); at = items[at.parentId ?? '']) path.unshift(at);
  return path;
}

/** What lies in a bin. A search bin finds items of every bin by their names, labels, comments and log notes, but no bins. */
export function contentsOf({ items, settings }: Project, { kind, searchQuery, children = [] }: ProjectItem): ProjectItem[] {
  if (kind !== 'search-bin' || !searchQuery) return children.flatMap((id) => items[id] ?? []);
  const wanted = searchQuery.toLowerCase();
  const labels = new Map(settings.labels.map(({ id, name }) => [id, name]));
  return Object.values(items).filter(({ kind: itemKind, name, label = '', comment, logNote }) => (
    itemKind !== 'bin' && [name, labels.get(label), comment, logNote].some((text) => text?.toLowerCase().includes(wanted))
  ));
}

/** The items whose name or comment contains the text. */
export function foundItems(items: readonly ProjectItem[], text: string): readonly ProjectItem[] {
  const wanted = text.toLowerCase();
  return wanted ? items.filter(({ name, comment = '' }) => name.toLowerCase().includes(wanted) || comment.toLowerCase().includes(wanted)) : items;
}

/** What the Project panel lists of a bin under a search text, in no order. */
export function listedItems(project: Project, binId: string, search: string): readonly ProjectItem[] {
  const bin = shownBin(project, binId);
  return bin ? foundItems(contentsOf(project, bin), search) : [];
}

/** Takes "Take 2" before "Take 10". */
export const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true });

export const itemsByName = (items: readonly ProjectItem[]): ProjectItem[] => items.toSorted((a, b) => compareNames(a.name, b.name));

/**
 * Bins first, then by the text that a column shows. What has no such text comes last, in either direction, and equal ones keep
 * their order. Thousands of items share few texts, so those are compared, not the items.
 */
export function sortItems(items: readonly ProjectItem[], textOf: (item: ProjectItem) => string, ascending: boolean): ProjectItem[] {
  const texts = items.map(textOf);
  const distinct = [...new Set(texts)].filter(Boolean).sort(compareNames);
  if (!ascending) distinct.reverse();
  const ranks = new Map(distinct.map((text, rank) => [text, rank]));
  const rankOf = ({ kind }: ProjectItem, text: string) => (ranks.get(text) ?? distinct.length) - (kind === 'bin' ? items.length + 1 : 0);
  return items.map((item, at) => ({ item, rank: rankOf(item, texts[at]!) })).sort((a, b) => a.rank - b.rank).map(({ item }) => item);
}

/** Whether an item only holds others, or finds them. */
export const isBin = ({ kind }: Pick<ProjectItem, 'kind'>): boolean => kind === 'bin' || kind === 'search-bin';

/** An item, or in a bin's place all that lies in it and its bins, by name. A search bin finds no further ones: it may find itself. */
export function itemsWithin(project: Project, item: ProjectItem): ProjectItem[] {
  if (!isBin(item)) return [item];
  return itemsByName(contentsOf(project, item)).filter(({ kind }) => kind !== 'search-bin').flatMap((inner) => itemsWithin(project, inner));
}
