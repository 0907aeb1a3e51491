import type { Project, ProjectItem } from '../../../../../src/core/model/project';

/** The bin that is shown; the root bin once the chosen one has gone. */
export const shownBin = ({ items, rootBinId }: Project, binId: string): ProjectItem | undefined => items[binId] ?? items[rootBinId];

/** A bin and those around it, the outermost first. */
export function binPath({ items }: Project, bin: ProjectItem | undefined): ProjectItem[] {
  const path: ProjectItem[] = [];
  for (let at = bin; at && !path.includes(at); at = items[at.parentId ?? '']) path.unshift(at);
  return path;
}

/** What lies in a bin. A search bin finds items of every bin by their names, but no bins. */
function contentsOf({ items }: Project, { kind, searchQuery, children = [] }: ProjectItem): ProjectItem[] {
  if (kind !== 'search-bin' || !searchQuery) return children.flatMap((id) => items[id] ?? []);
  const wanted = searchQuery.toLowerCase();
  return Object.values(items).filter((item) => item.kind !== 'bin' && item.name.toLowerCase().includes(wanted));
}

/** The items of a bin whose name or comment contains the text. */
export function listedItems(project: Project, bin: ProjectItem | undefined, text = ''): ProjectItem[] {
  const contents = bin ? contentsOf(project, bin) : [];
  const wanted = text.toLowerCase();
  return wanted ? contents.filter(({ name, comment = '' }) => name.toLowerCase().includes(wanted) || comment.toLowerCase().includes(wanted)) : contents;
}

/** Takes "Take 2" before "Take 10". */
const order = new Intl.Collator(undefined, { numeric: true });

/**
 * Bins first, then by the text that a column shows, then by name. What has no such text comes last, in either direction.
 */
export function sortItems(items: readonly ProjectItem[], textOf: (item: ProjectItem) => string, ascending: boolean): ProjectItem[] {
  const way = ascending ? 1 : -1;
  return items.map((item) => ({ item, text: textOf(item) })).sort((a, b) => (
    Number(b.item.kind === 'bin') - Number(a.item.kind === 'bin')
    || Number(!a.text) - Number(!b.text)
    || way * order.compare(a.text, b.text)
    || order.compare(a.item.name, b.item.name)
  )).map(({ item }) => item);
}
