import type { Project, ProjectItem } from '../../../src/core/model/project';
import { isMissing } from '../../model/housekeeping/offlineItems';
import { isForeignPhoto } from '../../model/media/media';

/** The project without editing copies, or some of them, but for photos that can only be seen by theirs. */
export function withOriginals(project: Project, isWanted: (item: ProjectItem) => boolean = () => true): Project {
  const items: Record<string, ProjectItem> = { ...project.items };
  for (const [id, item] of Object.entries(project.items)) {
    const { proxyPath, ...original } = item;
    if (proxyPath !== undefined && original.media && !isForeignPhoto(original.media.path) && isWanted(item)) items[id] = original;
  }
  return { ...project, items };
}

/** The project with its editing copies, or some of them, as if they were the originals, which then needn't be there. */
export function withCopies(project: Project, isWanted: (item: ProjectItem) => boolean = () => true): Project {
  const items = Object.entries(project.items).map(([id, item]) => {
    const { proxyPath, media, ...rest } = item;
    if (proxyPath === undefined || !media || !isWanted(item)) return [id, item];
    const audio = media.audio.slice(0, 1).map((sound) => ({ ...sound, channels: 2, layout: 'stereo' }));
    return [id, { ...rest, media: { ...media, path: proxyPath, audio } }];
  });
  return { ...project, items: Object.fromEntries(items) as Project['items'] };
}

/**
 * The project as an export from copies is heard: from its own files, for copies may lack some of the sound. Where a file is `lost`, the
 * mixer takes of its copy what is sure to be there, but for silent copies.
 */
export function heardWithCopies(project: Project, lost: ReadonlySet<string>): Project {
  const isLost = (item: ProjectItem) => isMissing(item, lost);
  return withOriginals(withCopies(project, (item) => item.hasSilentProxy === true && isLost(item)), (item) => !isLost(item));
}
