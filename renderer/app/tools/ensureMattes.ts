import type { Project } from '../../../src/core/model/project';
import { faultIn } from '../../bridge/faults';
import { openMediaUrl } from '../../bridge/files';
import { lostBackgrounds } from '../../model/saving/lostBackgrounds';
import { allClips } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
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

async function tellLost(project: Project): Promise<void> {
  const { opening } = simpleStore;
  const text = await lostBackgrounds(allClips(seqOf(project)));
  if (text !== undefined && simpleStore.opening === opening) simpleStore.toast('error', text);
}

// Their pictures are read when they are first drawn, and are there a little later.
onMatteArrival(raiseVersion);
simpleStore.whenOpened((project) => {
  void ensureMattes(project);
  void tellLost(project).catch(faultIn('Looking for lost backgrounds'));
});
