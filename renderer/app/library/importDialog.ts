import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { importPaths } from '../editing/importPaths';
import { simpleStore } from '../store/simpleStore';

async function importChosen(request: string): Promise<void> {
  try {
    const { opening } = simpleStore;
    const paths = await invokeMain<string[]>(request);
    if (simpleStore.opening === opening) await importPaths(paths);
  } catch (error) {
    simpleStore.toast('error', hostErrorMessage(error));
  }
}

/** Asks for files and brings them into the project. */
export const importDialog = (): Promise<void> => importChosen('dialog:import');

/** Asks for a folder and brings the media files in it into the project. */
export const importFolderDialog = (): Promise<void> => importChosen('dialog:importFolder');
