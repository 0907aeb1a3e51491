import { t } from '../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../bridge/host';
import { simpleStore } from '../store/simpleStore';

/** Runs what opens a project. Answers false, and tells the reason, when it fails. */
export async function tryToOpen(open: () => void | Promise<void>): Promise<boolean> {
  try {
    await open();
    return true;
  } catch (error) {
    simpleStore.toast('error', t('This project could not be opened: {reason}', { reason: hostErrorMessage(error) }));
    return false;
  }
}

export const openProject = (path: string): Promise<boolean> => tryToOpen(() => simpleStore.load(path));
