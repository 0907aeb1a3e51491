import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { FILM_ENDINGS, PHOTO_ENDINGS, SOUND_ENDINGS } from '../../core/export/mediaExtensions';
import { isAbsolutePath, listOf } from './checks';

/** What counts as media inside a folder, and is offered where files are chosen. */
export const MEDIA_EXT: ReadonlySet<string> = new Set([...FILM_ENDINGS, ...PHOTO_ENDINGS, ...SOUND_ENDINGS]);
const SYSTEM_FOLDERS: ReadonlySet<string> = new Set(['$recycle.bin', 'system volume information']);

/** Folder levels below a chosen folder, and paths in all. */
const EXPAND = { depth: 4, paths: 2000 } as const;

const byName = new Intl.Collator('en', { numeric: true });

export const isMedia = (file: string): boolean => MEDIA_EXT.has(path.extname(file).slice(1).toLowerCase());

export interface Entry {
  path: string;
  kind: 'file' | 'folder' | 'other';
}

/** The entries of a folder in natural order, without hidden and system ones; none when it can't be read. */
export async function entriesOf(folder: string): Promise<Entry[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const shown = entries
    .filter(({ name }) => !name.startsWith('.') && !SYSTEM_FOLDERS.has(name.toLowerCase()))
    .sort((a, b) => byName.compare(a.name, b.name));
  const result: Entry[] = [];
  for (const entry of shown) {
    const file = path.join(folder, entry.name);
    result.push({ path: file, kind: entry.isSymbolicLink() ? await kindOf(file) : kindIn(entry) });
  }
  return result;
}

const kindIn = (facts: Pick<Dirent, 'isFile' | 'isDirectory'>): Entry['kind'] =>
  (facts.isFile() ? 'file' : facts.isDirectory() ? 'folder' : 'other');

const kindOf = (file: string): Promise<Entry['kind']> => stat(file).then(kindIn, () => 'other');

/**
 * Turns chosen paths into files: a file stays, whatever it is, and a folder becomes the media files in it and in its
 * subfolders. The walk goes from step to step without holding up anyone else.
 */
export async function expandMedia(paths: unknown): Promise<string[]> {
  const found: string[] = [];
  const walk = async (entry: Entry, depth: number) => {
    if (entry.kind === 'file' && (depth === 0 || isMedia(entry.path))) found.push(entry.path);
    if (entry.kind !== 'folder' || depth > EXPAND.depth) return;
    for (const inner of await entriesOf(entry.path)) {
      if (found.length >= EXPAND.paths) return;
      await walk(inner, depth + 1);
    }
  };
  for (const file of listOf(paths).filter(isAbsolutePath)) {
    if (found.length >= EXPAND.paths) break;
    await walk({ path: file, kind: await kindOf(file) }, 0);
  }
  return found;
}
