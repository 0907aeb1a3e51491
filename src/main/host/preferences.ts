/*
 * Loads, saves and resets two JSON files in the user data folder, one for preferences and one for
 * key bindings. Preferences are checked as they are loaded, with a scratch folder handed to the
 * check; key bindings are checked on the way in and on the way out. Reads and writes go through
 * StoredJson, which runs them under inTurn with the file's path.
 */
import path from 'node:path';
import { checkedPreferences } from '../../core/project/checkPreferences';
import { isKeyboardLayout } from '../../core/project/keyboardLayout';
import type { Preferences } from '../../core/project/preferences';
import { defaultPreferences } from '../../core/project/preferences';
import type { MainContext } from '../context';
import { fieldsOf } from '../services/checks';
import type { HostService } from './hostRequests';
import { scratchFolder, scratchIn } from './info';
import { preferencesFile, StoredJson } from './storedJson';

/** The advanced editor's preferences, for what follows them before its window asks. */
export const storedPreferences = async (userData: string): Promise<Preferences> =>
  checkedPreferences(await preferencesFile(userData).read(), scratchIn(userData));

/** The advanced editor's preferences and key bindings. Stored ones of the wrong shape count as absent. */
export function preferenceServices(context: MainContext): Record<string, HostService> {
  const preferences = preferencesFile(context.folders.userData);
  const shortcuts = new StoredJson(path.join(context.folders.userData, 'shortcuts.json'));
  return {
    'prefs.load': async () => checkedPreferences(await preferences.read(), await scratchFolder(context)),
    'prefs.save': (given) => preferences.write(fieldsOf(given)),
    'prefs.reset': async () => {
      const defaults = defaultPreferences(await scratchFolder(context));
      // Written before they are returned: if the write fails, the request fails too, and the
      // caller never holds defaults that weren't stored.
      await preferences.write(defaults);
      return defaults;
    },
    'shortcuts.load': async () => {
      const layout = await shortcuts.read();
      // A missing file and broken JSON both arrive here as undefined.
      return isKeyboardLayout(layout) ? layout : null;
    },
    'shortcuts.save': (layout) => {
      // Thrown before anything is written, so the stored layout stays as it was.
      if (!isKeyboardLayout(layout)) throw new Error('not a keyboard layout');
      return shortcuts.write(layout);
    },
  };
}
