import type { Stats } from 'node:fs';
import { askMediaDisk, factsOf } from '../../../packages/app-core/media/mediaDisks';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { listOf, textOf } from './checks';
import { fingerprintOf } from './fingerprint';
import { expandMedia } from './mediaWalk';
import { searchMedia } from './relink';

/** Files that are looked for at once. */
const MOST = 10_000;

/**
 * What disks say about files: null where none is. A disk that doesn't answer ends the list, and what waits for it, such as a
 * project that opens, goes on: files behind that one would only be waited for, too.
 */
async function* factsOfEach(files: readonly unknown[]): AsyncGenerator<[file: string, facts: Stats | null]> {
  for (const file of files.slice(0, MOST)) {
    if (typeof file !== 'string') continue;
    const facts = await factsOf(file);
    if (facts === undefined) return;
    yield [file, facts];
  }
}

/** Those of some files that are gone. */
export async function missingOf(files: readonly unknown[]): Promise<string[]> {
  const missing: string[] = [];
  for await (const [file, facts] of factsOfEach(files)) if (!facts) missing.push(file);
  return missing;
}

const stateOf = ({ ino, size, mtimeMs }: Stats): string => `${ino} ${size} ${mtimeMs}`;

/** Finding, recognising and missing media files. */
export function mediaLookupServices({ desktop }: MainContext): RequestHandlers {
  /** The state in which each file was last seen. */
  const states = new Map<string, string>();
  /** The state in which each file still was the one that its fingerprint tells of. */
  const recognised = new Map<string, string>();
  let cleared = Promise.resolve();
  return {
    'media:expand': expandMedia,
    'media:search': searchMedia,
    'media:fingerprint': async (paths) => {
      const fingerprints: (string | null)[] = [];
      for (const file of listOf(paths)) fingerprints.push(await askMediaDisk(textOf(file), () => fingerprintOf(file)));
      return fingerprints;
    },
    'media:missing': (paths) => missingOf(listOf(paths)),
    /** Which files are others, or were written anew, since this was last asked of them. */
    'media:changed': async (paths) => {
      const changed: string[] = [];
      for await (const [file, facts] of factsOfEach(listOf(paths))) {
        if (!facts) continue;
        const state = stateOf(facts);
        if ((states.get(file) ?? state) !== state) changed.push(file);
        states.set(file, state);
      }
      return changed;
    },
    /**
     * Which files, given with their fingerprints, are others by now: somebody put those in their places. Nearly all differ in size. Of
     * those given with a true behind, which have a copy that would go on showing the old one, the content is looked at as well.
     */
    'media:replaced': async (files) => {
      const entries = listOf(files).map(listOf);
      const found = new Map<unknown, Stats>();
      for await (const [file, facts] of factsOfEach(entries.map(([file]) => file))) if (facts) found.set(file, facts);
      const replaced: unknown[] = [];
      for (const [file, known, hasCopy] of entries) {
        const [facts, fingerprint] = [found.get(file), textOf(known)];
        if (!facts) continue;
        const state = `${stateOf(facts)} ${fingerprint}`;
        const isOther = facts.size !== Number.parseInt(fingerprint, 10)
          || (hasCopy === true && recognised.get(textOf(file)) !== state && await askMediaDisk(textOf(file), () => fingerprintOf(file)) !== fingerprint);
        if (isOther) replaced.push(file);
        else if (hasCopy === true) recognised.set(textOf(file), state);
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
