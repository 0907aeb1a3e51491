import { t } from '../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../bridge/host';
import { discardRecoveryCopy, recoveryCopies } from '../../model/saving/recoveryCopies';
import { askAboutCopies, openRecoveryCopy } from '../shell/recovery';
import { simpleStore } from '../store/simpleStore';

/** Runs what opens a project. Answers false, and tells the reason, when it fails; false too when `open` does. */
export async function tryToOpen(open: () => unknown): Promise<boolean> {
  try {
    return await open() !== false;
  } catch (error) {
    simpleStore.toast('error', t('This project could not be opened: {reason}', { reason: hostErrorMessage(error) }));
    return false;
  }
}

/**
 * Opens a project's file. While unsaved work of it is kept, the person decides about that first; without an answer
 * nothing is opened, since the next recovery copy would take its place.
 */
export const openProject = (path: string): Promise<boolean> => tryToOpen(async () => {
  for (const copy of await recoveryCopies(path)) {
    const answer = await askAboutCopies([copy]);
    if (answer === null) return false;
    if (answer === 'recover') return openRecoveryCopy(copy);
    await discardRecoveryCopy(copy.key);
  }
  return simpleStore.load(path);
});
