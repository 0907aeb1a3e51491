import { followingCopies } from '../../media/reading/lostCopies';
import { applyEdit } from '../../model/store/edit';
import { simpleStore } from '../store/simpleStore';

/**
 * Lets go of the open project's editing copies that are gone, as after a move to another computer: originals are shown
 * again, or offered to be prepared. Attached proxies come back with their disk. Nobody edited anything, so there is no step to undo.
 */
export async function followCopies(absent: ReadonlySet<string>): Promise<void> {
  const { opening } = simpleStore;
  const open = simpleStore.get().project;
  const follow = open && await followingCopies(open, absent);
  const { project } = simpleStore.get();
  if (follow && project && simpleStore.opening === opening) simpleStore.set({ project: applyEdit(project, follow) });
}
