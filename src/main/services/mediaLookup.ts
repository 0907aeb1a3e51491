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

/** Milliseconds after which a disk counts as one that doesn't answer. Those in a network may have to wake up. */
const PATIENCE_MS = 5000;

/** Whether a file is there; undefined where its disk doesn't say. */
async function isThere(file: string): Promise<boolean | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<undefined>((resolve) => { timer = setTimeout(resolve, PATIENCE_MS, undefined); });
  return Promise.race([askMediaDisk(() => exists(file)), silence]).finally(() => clearTimeout(timer));
}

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
        const found = typeof file !== 'string' || await isThere(file);
        // A project opens all the same. Files behind this one would only be waited for, too.
        if (found === undefined) break;
        if (!found) missing.push(file as string);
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
