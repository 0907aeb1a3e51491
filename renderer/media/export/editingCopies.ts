import type { Project, ProjectItem } from '../../../src/core/model/project';
import { isMissing } from '../../model/housekeeping/offlineItems';
import { isForeignPhoto } from '../../model/media/media';

/** The project without editing copies, but for photos that can only be seen by theirs. */
export function withOriginals(project: Project): Project {
  const items: Record<string, ProjectItem> = { ...project.items };
  for (const [id, { proxyPath, ...original }] of Object.entries(project.items)) {
    if (proxyPath !== undefined && original.media && !isForeignPhoto(original.media.path)) items[id] = original;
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
 * mixer takes of its copy what is sure to be there, but for silent copies and files whose place is forgotten.
 */
export const heardWithCopies = (project: Project, lost: ReadonlySet<string>): Project =>
  withCopies(project, (item) => item.media?.path === '' || (item.hasSilentProxy === true && isMissing(item, lost)));
