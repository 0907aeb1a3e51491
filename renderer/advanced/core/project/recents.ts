import type { Preferences } from '../../../../src/core/project/preferences';
import { prependRecent } from '../../../model/housekeeping/recentProjects';
import { host } from '../host/hostAdapter';
import { changePreferences } from '../store/preferences';
import { getState, set } from '../store/store';

/** Puts a project in front of this editor's own list of recent ones. Fails when the list can't be stored. */
export async function addRecent(
  path: string, name: string, sequenceCount = Object.keys(getState().project.sequences).length,
): Promise<void> {
  const recents = prependRecent(getState().recents, { path, name, openedAt: Date.now(), sequenceCount });
  set({ recents });
  await host.project.setRecents(recents);
}

const MOST_IMPORTS = 8;

/** Paths of media that were imported last, newest first. */
export function recentImports({ imports: { recent } }: Preferences): string[] {
  return Array.isArray(recent) ? recent.filter((path) => typeof path === 'string') : [];
}

export const addRecentImports = (paths: readonly string[]): Promise<void> =>
  changePreferences((stored) => ({ imports: { recent: [...new Set([...paths, ...recentImports(stored)])].slice(0, MOST_IMPORTS) } }));
