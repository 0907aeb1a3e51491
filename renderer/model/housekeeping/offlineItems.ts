import type { Project, ProjectItem } from '../../../src/core/model/project';

export function listOfflineItems(project: Project): ProjectItem[] {
  return Object.values(project.items).filter((item) => item.offline || item.media?.path === '');
}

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
