import { mkdir, realpath, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { flushFile, flushFolder } from './flush';
import { moveToFreeName } from './freeName';
import { begin, refuseLongName, unfinishedPath } from './unfinished';

const taken = new Set<string>();

/** `film.webm` while it is made: a name that only jobs running now hold, so that what a crash left behind is reused. */
function partialPath(output: string): string {
  for (let number = 1; ; number++) {
    const file = unfinishedPath(output, 'making', { number, keepsEnding: true });
    if (!taken.has(file)) return file;
  }
}

/** Lets `make` write a file, or a folder of them, beside its place and move it there. When it fails, nothing is left. */
export async function writePartial<Result>(output: string, make: (partial: string) => Promise<Result>): Promise<Result> {
  await refuseLongName(output);
  const partial = partialPath(output);
  taken.add(partial);
  const finished = await begin(partial);
  try {
    await mkdir(path.dirname(output), { recursive: true });
    return await make(partial);
  } finally {
    // What a drive leaves behind that was pulled out goes at another start.
    await rm(partial, { recursive: true, force: true }).then(finished, () => undefined);
    taken.delete(partial);
  }
}

/** Lets `make` write a file that ends at `output`, or beside it under a number when that exists. */
export function makeFile(output: string, make: (partial: string) => Promise<void>): Promise<{ output: string; bytes: number }> {
  return writePartial(output, async (partial) => {
    await make(partial);
    await flushFile(partial);
    const { size } = await stat(partial);
    const place = await moveToFreeName(partial, output);
    await flushFolder(path.dirname(place));
    return { output: place, bytes: size };
  });
}

/** Lets `make` write a file that takes the place of `output` once it is whole. A link goes on pointing at the file it names. */
export async function replaceFile(output: string, make: (partial: string) => Promise<unknown>): Promise<void> {
  const target = await realpath(output).catch(() => output);
  await writePartial(target, async (partial) => {
    await make(partial);
    await flushFile(partial);
    await rename(partial, target);
    await flushFolder(path.dirname(target));
  });
}
