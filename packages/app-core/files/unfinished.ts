import { createHash, randomBytes } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { lstat, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { factsOf } from '../media/mediaDisks';

/**
 * Files that are being written, wherever they are. What a kill or a power cut leaves of them is removed at the next start:
 * each has a note in a folder of the program's own until it is finished.
 */

/** In the names of files that become something else once they are whole. */
const MARKS = ['saving', 'partial', 'making'] as const;
const MARKED = new RegExp(`\\.movri-(${MARKS.join('|')})\\b`);

/** Bytes of a file name that every system takes. */
export const LONGEST_NAME = 255;

/** What of a text fits into so many bytes. A letter that is cut through goes. */
export const beginningOf = (text: string, bytes: number): string =>
  (Buffer.byteLength(text) <= bytes ? text : Buffer.from(text).subarray(0, bytes).toString('utf8').replace(/\uFFFD+$/, ''));

/** Fails where the disk won't take the name that a file gets once it is made: that may take hours, and its name until then is a shorter one. */
export async function refuseLongName(file: string): Promise<void> {
  await lstat(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENAMETOOLONG') throw error;
  });
}

/**
 * The name of a file while it is made, beside its place: `film.mp4.movri-partial`, or `film.movri-partial.mp4` where a
 * program goes by the ending. A name that would become too long loses its end and gets a few letters of its own.
 */
export function unfinishedPath(file: string, mark: typeof MARKS[number], { number = 1, keepsEnding = false } = {}): string {
  const { dir, base, name, ext } = path.parse(file);
  const [start, end] = keepsEnding ? [name, ext] : [base, ''];
  const added = `.movri-${mark}${number > 1 ? `-${number}` : ''}${end}`;
  const room = LONGEST_NAME - Buffer.byteLength(added);
  if (Buffer.byteLength(start) <= room) return path.join(dir, start + added);
  const own = createHash('sha256').update(base).digest('hex').slice(0, 8);
  return path.join(dir, `${beginningOf(start, room - own.length - 1)}-${own}${added}`);
}

let notes: string | undefined;

/** Keeps the notes in this folder from now on. */
export function noteUnfinishedIn(folder: string): void {
  notes = folder;
}

/** Notes that a file is begun; to be called before it is there. The answered function says that it is finished or gone. */
export async function begin(file: string): Promise<() => Promise<void>> {
  if (!notes) return () => Promise.resolve();
  const note = path.join(notes, randomBytes(8).toString('hex'));
  // Without its note, as on a full disk, the file is written all the same.
  await mkdir(notes, { recursive: true }).then(() => writeFile(note, path.resolve(file))).catch(() => {});
  return () => rm(note, { force: true }).catch(() => {});
}

/** Removes what is left of a file or folder: under its final name only an empty file, since somebody may have filled it. */
async function removeLeftover(file: string): Promise<void> {
  const facts = await stat(file).catch(() => null);
  if (MARKED.test(path.basename(file)) || (facts?.isFile() && facts.size === 0)) await rm(file, { recursive: true, force: true });
}

/** Removes everything that an earlier run began and never finished. To be called before this one begins anything. */
export async function removeUnfinished(): Promise<void> {
  if (!notes || !existsSync(notes)) return;
  // Listed at once, before new notes come.
  for (const note of readdirSync(notes).map((name) => path.join(notes!, name))) {
    const file = await readFile(note, 'utf8').catch(() => '');
    // Its drive may be back at another start.
    if (file && !await factsOf(path.dirname(file))) continue;
    await removeLeftover(file);
    await rm(note, { force: true });
  }
}

/**
 * Removes unfinished files without a note from one of the program's own folders, when they are older than `time`
 * (milliseconds since the epoch). `except` names folders right inside it.
 */
export async function removeUnfinishedIn(folder: string, time: number, except: readonly string[] = []): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const file = path.join(folder, entry.name);
    if (except.includes(entry.name)) continue;
    if (entry.isDirectory()) await removeUnfinishedIn(file, time);
    else if (MARKED.test(entry.name) || entry.name.endsWith('.tmp')) {
      const { mtimeMs } = await stat(file).catch(() => ({ mtimeMs: Infinity }));
      if (mtimeMs < time) await rm(file, { force: true });
    }
  }
}
