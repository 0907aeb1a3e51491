import type { Project } from '../../../src/core/model/project';
import { faultIn } from '../../bridge/faults';
import { seqOf } from '../../model/simple/lanes';
import { sequencesIn } from '../../model/timeline/items';
import { lostLooks } from '../../render/files/lostLooks';
import { simpleStore } from '../store/simpleStore';

async function tell(project: Project): Promise<void> {
  const { opening } = simpleStore;
  const text = (await lostLooks(project, sequencesIn(project, seqOf(project).id))).join(' ');
  if (text && simpleStore.opening === opening) simpleStore.toast('error', text);
}

/** Tells the person by what the film looks different on this computer, and each that is opened from now on, until the answer is called. */
export function tellLost(): () => void {
  const tellQuietly = (project: Project) => void tell(project).catch(faultIn('Looking for what a film lacks'));
  const { project } = simpleStore.get();
  if (project) tellQuietly(project);
  return simpleStore.whenOpened(tellQuietly);
}
