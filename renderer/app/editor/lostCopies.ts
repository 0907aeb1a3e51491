import { lettingGoOfCopies } from '../../media/reading/lostCopies';
import { applyEdit } from '../../model/store/edit';
import { simpleStore } from '../store/simpleStore';

/**
 * Forgets the open project's editing copies that are gone, as after a move to another computer: originals are shown
 * again, or offered to be prepared. Nobody edited anything, so there is no step to undo.
 */
export async function forgetLostCopies(absent: ReadonlySet<string>): Promise<void> {
  const { opening } = simpleStore;
  const open = simpleStore.get().project;
  const letGo = open && await lettingGoOfCopies(open, absent);
  const { project } = simpleStore.get();
  if (letGo && project && simpleStore.opening === opening) simpleStore.set({ project: applyEdit(project, letGo) });
}
