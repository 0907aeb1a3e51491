import { link, open, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { writeBeside } from './atomicWrite';
import { inTurn } from './turns';
import { begin, beginningOf, LONGEST_NAME } from './unfinished';

/** A file's path with something added before its ending. Where that is too long for disks, its name loses its last letters. */
export function pathWith(file: string, added = ''): string {
  const name = path.basename(file);
  const point = name.lastIndexOf('.');
  const stem = point < 0 ? name : name.slice(0, point);
  const end = added + name.slice(stem.length);
  return path.join(path.dirname(file), beginningOf(stem, LONGEST_NAME - Buffer.byteLength(end)) + end);
}

/** `film.mp4` and 2 give `film (2).mp4`; a number of 1 leaves the path as it is. */
export const numberedPath = (file: string, number: number): string => (number === 1 ? file : pathWith(file, ` (${number})`));

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** How disks say that they know no second names for a file, as those of cameras do. */
const NO_LINKS: ReadonlySet<unknown> = new Set(['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EMLINK', 'EXDEV']);

/** Moves a file to a name that nobody has. EEXIST when somebody does. */
async function moveToNewName(file: string, target: string): Promise<void> {
  try {
    // The name appears with the whole file behind it.
    await link(file, target);
  } catch (error) {
    if (!NO_LINKS.has(codeOf(error))) throw error;
    await takeName(file, target);
  }
  await rm(file, { force: true });
}

/**
 * Moves a file to a name that nobody has, on disks that know no second names: an empty file takes it first, and is noted until the
 * real one is there. EEXIST when somebody has the name.
 */
async function takeName(file: string, target: string): Promise<void> {
  const finished = await begin(target);
  try {
    await (await open(target, 'wx')).close();
    await rename(file, target).catch(async (error: unknown) => {
      await rm(target, { force: true });
      throw error;
    });
  } finally {
    await finished();
  }
}

/** Moves a finished file to the first of the names that is free, and answers it. */
export async function moveToFirstFree(file: string, nth: (number: number) => string): Promise<string> {
  for (let number = 1; ; number++) {
    const candidate = nth(number);
    try {
      await moveToNewName(file, candidate);
      return candidate;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
}

/** Moves a finished file to its target, or beside it under a number when the target exists. Answers where it went. */
export const moveToFreeName = (file: string, target: string): Promise<string> =>
  moveToFirstFree(file, (number) => numberedPath(target, number));

/** Writes a new file under the first free name and answers its path. */
export async function writeNewFile(nth: (number: number) => string, data: string | Uint8Array): Promise<string> {
  const wanted = nth(1);
  return inTurn(`write ${path.resolve(wanted)}`, async () => {
    let place = wanted;
    await writeBeside(wanted, data, async (written) => { place = await moveToFirstFree(written, nth); });
    return place;
  });
}
