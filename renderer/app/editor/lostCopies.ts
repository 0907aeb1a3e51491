import type { Project } from '../../../src/core/model/project';
import { lossesByNames } from '../../media/reading/lossesByFiles';
import { followingCopies } from '../../media/reading/lostCopies';
import { measuringPhotos } from '../../media/reading/photoSizes';
import { followingFiles } from '../../media/reading/replacedFiles';
import { applyEdit } from '../../model/store/edit';
import { simpleStore } from '../store/simpleStore';

/**
 * Changes the open project by what was found out about its files. Nobody edited anything, so there is no step to undo. `tell`: called
 * with the project as it was.
 */
async function follow(find: (project: Project) => Promise<((draft: Project) => void) | undefined>, tell?: (before: Project) => void): Promise<void> {
  const { opening } = simpleStore;
  const open = simpleStore.get().project;
  const change = open && await find(open);
  const { project } = simpleStore.get();
  if (!change || !project || simpleStore.opening !== opening) return;
  simpleStore.set({ project: applyEdit(project, change) });
  tell?.(project);
}

/**
 * Lets go of the open project's editing copies that are gone, as after a move to another computer: originals are shown
 * again, or offered to be prepared. Attached proxies come back with their disk.
 */
export const followCopies = (absent: ReadonlySet<string>): Promise<void> => follow((project) => followingCopies(project, absent));

/** Takes over the shape and the length of files in whose places others were put. `changed`: those that were written anew meanwhile. */
export const followReplacedFiles = (changed: readonly string[]): Promise<void> =>
  follow((project) => followingFiles(project, changed), (before) => {
    const losses = lossesByNames(before, simpleStore.get().project!);
    if (losses.length > 0) simpleStore.toast('info', losses.join(' '));
  });

export const measurePhotos = (): Promise<void> => follow(measuringPhotos);
