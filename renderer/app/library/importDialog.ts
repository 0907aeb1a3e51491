import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { importPaths } from '../editing/importPaths';
import { simpleStore } from '../store/simpleStore';

/** Asks for files and brings them into the project. */
export async function importDialog(): Promise<void> {
  try {
    await importPaths(await invokeMain<string[]>('dialog:import'));
  } catch (error) {
    simpleStore.toast('error', hostErrorMessage(error));
  }
}
