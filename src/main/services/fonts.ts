import { execFile } from 'node:child_process';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { FONTS } from '../../core/model/fonts';
import type { RequestHandlers } from '../requests';
import { familiesIn } from './fontFiles';

/** Where a system keeps its fonts, and a person their own. */
export function fontFolders(platform: string, { WINDIR = 'C:\\Windows', LOCALAPPDATA }: NodeJS.ProcessEnv, home: string): string[] {
  if (platform !== 'win32') return ['/usr/share/fonts', '/usr/local/share/fonts', `${home}/.fonts`, `${home}/.local/share/fonts`];
  return [path.win32.join(WINDIR, 'Fonts'), ...LOCALAPPDATA ? [path.win32.join(LOCALAPPDATA, 'Microsoft', 'Windows', 'Fonts')] : []];
}

/** Families by fontconfig's own first name, which every program finds them by. */
async function configuredFamilies(): Promise<string[]> {
  const { stdout } = await promisify(execFile)('fc-list', ['--format', '%{family[0]}\\n'], { maxBuffer: 16 * 2 ** 20 });
  return stdout.split('\n').filter(Boolean);
}

/** Without fontconfig's tools, as on Windows, the files themselves tell. */
async function installedFamilies(): Promise<string[]> {
  const readFiles = async () => (await Promise.all(fontFolders(process.platform, process.env, os.homedir()).map((folder) => familiesIn(folder)))).flat();
  return (await (process.platform === 'win32' ? readFiles() : configuredFamilies().catch(readFiles))).sort();
}

export function fontServices(): RequestHandlers {
  return {
    /** The program's own families first, then the system's. */
    'sx:media.fonts': async () => [...new Set([...FONTS, ...await installedFamilies()])],
  };
}
