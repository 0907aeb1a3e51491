import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { soon } from './writes';

/** The end of a path into the library that comes with the program: its own folder, the part and the file. */
const IN_LIBRARY = /[/\\]library[/\\](?:music|sounds|sample)[/\\][^/\\]+$/;

const placeIn = (file: string): string | undefined => IN_LIBRARY.exec(file)?.[0].replaceAll('\\', '/');

/** Where lost music and sounds of the program itself are: each computer has them in a folder of its own. */
export async function foundInLibrary(lost: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const wanted = lost.filter(placeIn);
  if (wanted.length === 0) return new Map();
  const isOfSample = wanted.some((file) => placeIn(file)!.includes('/sample/'));
  // Where the program came without its library, that is only being made, the sample film last.
  const found = await soon(Promise.all([
    invokeMain<Record<'music' | 'sounds', { path: string }[]>>('library:audio'), isOfSample ? invokeMain<string[]>('library:sample') : [],
  ])).catch(faultIn('library:audio'));
  const [{ music, sounds }, sample] = found ?? [{ music: [], sounds: [] }, []];
  const own = new Map([...[...music, ...sounds].map(({ path }) => path), ...sample].map((path) => [placeIn(path), path]));
  return new Map(wanted.flatMap((file) => {
    const path = own.get(placeIn(file));
    return path === undefined ? [] : [[file, path] as const];
  }));
}
