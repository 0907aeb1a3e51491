import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { FONTS } from '../../core/model/fonts';
import type { RequestHandlers } from '../requests';

/** Families by fontconfig's own first name, which every program finds them by. */
async function installedFamilies(): Promise<string[]> {
  try {
    const names = ['--format', '%{family[0]}\\n'];
    const { stdout } = await promisify(execFile)('fc-list', names, { maxBuffer: 16 * 2 ** 20 });
    return stdout.split('\n').filter(Boolean).sort();
  } catch {
    // A system without fontconfig's tools still has the program's own families.
    return [];
  }
}

export function fontServices(): RequestHandlers {
  return {
    /** The program's own families first, then the system's. */
    'sx:media.fonts': async () => [...new Set([...FONTS, ...await installedFamilies()])],
  };
}
