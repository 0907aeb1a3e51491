import { prependRecent } from '../../../model/housekeeping/recentProjects';
import { host } from '../host/hostAdapter';
import { getState, set } from '../store/store';

/** Puts a project in front of this editor's own list of recent ones. Fails when the list can't be stored. */
export async function addRecent(
  path: string, name: string, sequenceCount = Object.keys(getState().project.sequences).length,
): Promise<void> {
  const recents = prependRecent(getState().recents, { path, name, openedAt: Date.now(), sequenceCount });
  set({ recents });
  await host.project.setRecents(recents);
}
