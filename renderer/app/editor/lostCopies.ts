import type { Project } from '../../../src/core/model/project';
import { followingCopies } from '../../media/reading/lostCopies';
import { measuringPhotos } from '../../media/reading/photoSizes';
import { followingFiles } from '../../media/reading/replacedFiles';
import { applyEdit } from '../../model/store/edit';
import { simpleStore } from '../store/simpleStore';

/** Changes the open project by what was found out about its files. Nobody edited anything, so there is no step to undo. */
async function follow(find: (project: Project) => Promise<((draft: Project) => void) | undefined>): Promise<void> {
  const { opening } = simpleStore;
  const open = simpleStore.get().project;
  const change = open && await find(open);
  const { project } = simpleStore.get();
  if (change && project && simpleStore.opening === opening) simpleStore.set({ project: applyEdit(project, change) });
}

/**
 * Lets go of the open project's editing copies that are gone, as after a move to another computer: originals are shown
 * again, or offered to be prepared. Attached proxies come back with their disk.
 */
export const followCopies = (absent: ReadonlySet<string>): Promise<void> => follow((project) => followingCopies(project, absent));

/** Takes over the shape and the length of files in whose places others were put. `changed`: those that were written anew meanwhile. */
export const followReplacedFiles = (changed: readonly string[]): Promise<void> =>
  follow((project) => followingFiles(project, changed));

export const measurePhotos = (): Promise<void> => follow(measuringPhotos);
