import { stat } from 'node:fs/promises';
import { askMediaDisk } from '../../../packages/app-core/media/mediaDisks';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { exists, listOf, textOf } from './checks';
import { fingerprintOf } from './fingerprint';
import { expandMedia } from './mediaWalk';
import { searchMedia } from './relink';

/** Files that are looked for at once. */
const MOST = 10_000;

/** Finding, recognising and missing media files. */
export function mediaLookupServices({ desktop }: MainContext): RequestHandlers {
  /** The state in which each file was last seen. */
  const states = new Map<string, string>();
  let cleared = Promise.resolve();
  return {
    'media:expand': expandMedia,
    'media:search': searchMedia,
    'media:fingerprint': async (paths) => {
      const fingerprints: (string | null)[] = [];
      for (const file of listOf(paths)) fingerprints.push(await askMediaDisk(() => fingerprintOf(file)));
      return fingerprints;
    },
    'media:missing': async (paths) => {
      const missing: string[] = [];
      for (const file of listOf(paths).slice(0, MOST)) {
        if (typeof file === 'string' && !await askMediaDisk(() => exists(file))) missing.push(file);
      }
      return missing;
    },
    /** Which files are others, or were written anew, since this was last asked of them. */
    'media:changed': async (paths) => {
      const changed: string[] = [];
      for (const file of listOf(paths).slice(0, MOST)) {
        const facts = typeof file === 'string' && await askMediaDisk(() => stat(file)).catch(() => null);
        if (typeof file !== 'string' || !facts) continue;
        const state = `${facts.ino} ${facts.size} ${facts.mtimeMs}`;
        if ((states.get(file) ?? state) !== state) changed.push(file);
        states.set(file, state);
      }
      return changed;
    },
    /** Which files, given with their fingerprints, have another size by now: somebody put others in their places. */
    'media:replaced': async (files) => {
      const replaced: string[] = [];
      for (const [file, fingerprint] of listOf(files).slice(0, MOST).map(listOf)) {
        const facts = typeof file === 'string' && await askMediaDisk(() => stat(file)).catch(() => null);
        if (typeof file === 'string' && facts && facts.size !== Number.parseInt(textOf(fingerprint), 10)) replaced.push(file);
      }
      return replaced;
    },
    // Files copied earlier must not shadow clips copied now, however soon these are pasted. Without a clipboard there are none.
    'clipboard:files': async () => {
      await cleared;
      return expandMedia(await desktop.clipboard.readFiles().catch(() => []));
    },
    'clipboard:clear': () => cleared = desktop.clipboard.writeText('').catch(() => {}),
  };
}
