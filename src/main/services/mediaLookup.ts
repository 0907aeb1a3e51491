import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { exists, listOf } from './checks';
import { fingerprintOf } from './fingerprint';
import { expandMedia } from './mediaWalk';
import { searchMedia } from './relink';

const MISSING_LIMIT = 10_000;

/** Finding, recognising and missing media files. */
export function mediaLookupServices({ desktop }: MainContext): RequestHandlers {
  return {
    'media:expand': expandMedia,
    'media:search': searchMedia,
    'media:fingerprint': async (paths) => {
      const fingerprints: (string | null)[] = [];
      for (const file of listOf(paths)) fingerprints.push(await fingerprintOf(file));
      return fingerprints;
    },
    'media:missing': async (paths) => {
      const missing: string[] = [];
      for (const file of listOf(paths).slice(0, MISSING_LIMIT)) {
        if (typeof file === 'string' && !await exists(file)) missing.push(file);
      }
      return missing;
    },
    'clipboard:files': async () => expandMedia(await desktop.clipboard.readFiles().catch(() => [])),
    // Files copied earlier must not shadow clips copied now. Without a clipboard there are none.
    'clipboard:clear': () => desktop.clipboard.writeText('').catch(() => {}),
  };
}
