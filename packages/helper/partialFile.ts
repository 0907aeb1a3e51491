import { mkdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { moveToFreeName } from '../app-core/files/freeName';

const taken = new Set<string>();

/** `film.webm` while it is made: a name that only jobs running now hold, so that what a crash left behind is reused. */
function partialPath(output: string): string {
  const { dir, name, ext } = path.parse(output);
  for (let number = 1; ; number++) {
    const file = path.join(dir, `${name}.movri-making${number > 1 ? `-${number}` : ''}${ext}`);
    if (!taken.has(file)) return file;
  }
}

/**
 * Lets `make` write a file, and moves it to its place once it is whole: to `output`, or beside it under a number when
 * that exists. When making fails, nothing is left.
 */
export async function makeFile(output: string, make: (partial: string) => Promise<void>): Promise<{ output: string; bytes: number }> {
  const partial = partialPath(output);
  taken.add(partial);
  try {
    await mkdir(path.dirname(output), { recursive: true });
    await make(partial);
    const { size } = await stat(partial);
    return { output: await moveToFreeName(partial, output), bytes: size };
  } catch (error) {
    await rm(partial, { force: true });
    throw error;
  } finally {
    taken.delete(partial);
  }
}
