import { open, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from './atomicWrite';

/** `film.mp4` and 2 give `film (2).mp4`; a number of 1 leaves the path as it is. */
export function numberedPath(file: string, number: number): string {
  if (number === 1) return file;
  const name = path.basename(file);
  const point = name.lastIndexOf('.');
  const stem = point < 0 ? name : name.slice(0, point);
  return path.join(path.dirname(file), `${stem} (${number})${name.slice(stem.length)}`);
}

/**
 * Creates the first file that does not exist yet, empty, and answers its path. Nobody else who looks for a free name
 * finds the same one.
 */
async function claimPath(nth: (number: number) => string): Promise<string> {
  for (let number = 1; ; number++) {
    const candidate = nth(number);
    try {
      await (await open(candidate, 'wx')).close();
      return candidate;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Moves a finished file to its target, or beside it under a number when the target exists. Answers where it went. */
export async function moveToFreeName(file: string, target: string): Promise<string> {
  const claimed = await claimPath((number) => numberedPath(target, number));
  try {
    await rename(file, claimed);
    return claimed;
  } catch (error) {
    await rm(claimed, { force: true });
    throw error;
  }
}

/** Writes a new file under the first free name and answers its path. */
export async function writeNewFile(nth: (number: number) => string, data: string | Uint8Array): Promise<string> {
  const file = await claimPath(nth);
  try {
    await atomicWrite(file, data);
    return file;
  } catch (error) {
    await rm(file, { force: true });
    throw error;
  }
}
