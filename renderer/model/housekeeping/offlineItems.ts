import type { Project, ProjectItem } from '../../../src/core/model/project';

const NONE: ReadonlySet<string> = new Set();

/** Whether an item's file isn't there. `lost`: paths at which nothing was found. */
export const isMissing = ({ offline, media }: ProjectItem, lost = NONE): boolean =>
  offline === true || (media !== undefined && (media.path === '' || lost.has(media.path)));

export const listOfflineItems = (project: Project, lost = NONE): ProjectItem[] => Object.values(project.items).filter((item) => isMissing(item, lost));

/** The items lose their files; with `clearPath` they forget where the files were, but not their names. */
export function makeItemsOffline(project: Project, itemIds: readonly string[], clearPath = false): void {
  for (const id of itemIds) {
    const item = project.items[id];
    if (!item) continue;
    item.offline = true;
    if (clearPath && item.media) item.media = { ...item.media, path: '' };
  }
}

export function relinkMediaPath(project: Project, itemId: string, path: string, fileName: string): void {
  const item = project.items[itemId];
  if (!item?.media) return;
  item.media = { ...item.media, path, fileName };
  item.offline = false;
}
