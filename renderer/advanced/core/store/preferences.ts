import type { Preferences } from '../../../../src/core/project/preferences';
import { host } from '../host/hostAdapter';
import { set } from './store';

/**
 * Changes stored preferences, then those in use. Begins with what the file holds now, and fails without a trace when it can't be
 * read or written.
 */
export async function changePreferences(change: (stored: Preferences) => Partial<Preferences>): Promise<void> {
  const stored = await host.prefs.load();
  const prefs = { ...stored, ...change(stored) };
  await host.prefs.save(prefs);
  set({ prefs });
}
