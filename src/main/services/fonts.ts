import { execFile } from 'node:child_process';
import { stat } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import type { FontFile } from '../../core/model/fonts';
import { FONTS } from '../../core/model/fonts';
import type { RequestHandlers } from '../requests';
import { familiesIn, fontFilesIn, fontIn } from './fontFiles';

/** Where a system keeps its fonts, and a person their own. */
export function fontFolders(platform: string, { WINDIR = 'C:\\Windows', LOCALAPPDATA }: NodeJS.ProcessEnv, home: string): string[] {
  if (platform !== 'win32') return ['/usr/share/fonts', '/usr/local/share/fonts', `${home}/.fonts`, `${home}/.local/share/fonts`];
  return [path.win32.join(WINDIR, 'Fonts'), ...LOCALAPPDATA ? [path.win32.join(LOCALAPPDATA, 'Microsoft', 'Windows', 'Fonts')] : []];
}

const ownFolders = () => fontFolders(process.platform, process.env, os.homedir());

/** Families by fontconfig's own first name, which every program finds them by. */
async function configuredFamilies(): Promise<string[]> {
  const { stdout } = await promisify(execFile)('fc-list', ['--format', '%{family[0]}\\n'], { maxBuffer: 16 * 2 ** 20 });
  return stdout.split('\n').filter(Boolean);
}

/** Without fontconfig's tools, as on Windows, the files themselves tell. */
async function installedFamilies(): Promise<string[]> {
  const readFiles = async () => (await Promise.all(ownFolders().map((folder) => familiesIn(folder)))).flat();
  return (await (process.platform === 'win32' ? readFiles() : configuredFamilies().catch(readFiles))).sort();
}

/**
 * The fonts of all families of which files were installed after a time, in milliseconds: also the older ones, since a window that is
 * given some of a family no longer asks the system for the others.
 */
async function fontsSince(time: number, known: Map<string, FontFile[]>): Promise<FontFile[]> {
  const files = (await Promise.all(ownFolders().map((folder) => fontFilesIn(folder)))).flat();
  const changed = await Promise.all(files.map((file) => stat(file).then(({ ctimeMs }) => ctimeMs, () => 0)));
  const added = new Set(files.filter((_, i) => changed[i]! > time));
  if (added.size === 0) return [];
  const key = JSON.stringify([files, changed]);
  if (!known.has(key)) {
    const fonts: FontFile[] = [];
    for (const file of files) fonts.push(...[await fontIn(file)].filter((font) => font !== undefined));
    const families = new Set(fonts.filter(({ path: file }) => added.has(file)).map(({ family }) => family));
    known.clear();
    known.set(key, fonts.filter(({ family }) => families.has(family)));
  }
  return known.get(key)!;
}

export function fontServices(): RequestHandlers {
  const known = new Map<string, FontFile[]>();
  return {
    /** What the window, which reads the system's fonts as it begins, doesn't know. */
    'fonts:added': () => fontsSince(performance.timeOrigin, known),
    /** The program's own families first, then the system's. */
    'sx:media.fonts': async () => [...new Set([...FONTS, ...await installedFamilies()])],
  };
}
