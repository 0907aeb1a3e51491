import type { Project } from '../../../src/core/model/project';
import { openMediaUrl } from '../../bridge/files';
import { onMatteArrival } from '../../render/files/mattes';
import { openProjectFiles } from '../../render/files/projectFiles';
import { simpleStore } from '../store/simpleStore';

/** Lets the preview draw again. */
const raiseVersion = () => simpleStore.set({ matteVersion: simpleStore.get().matteVersion + 1 });

/** Opens the background mattes that a film uses. One that can't be read leaves its clip without. */
export async function ensureMattes(project: Project): Promise<void> {
  await openProjectFiles(project, openMediaUrl);
  raiseVersion();
}

// Their pictures are read when they are first drawn, and are there a little later.
onMatteArrival(raiseVersion);
simpleStore.whenOpened((project) => void ensureMattes(project));
