import type { FileHandle } from 'node:fs/promises';
import { open } from 'node:fs/promises';
import { entriesOf } from './mediaWalk';

/** Names of font families, out of the font files themselves (OpenType, TrueType and collections of them). */

const FONT = /\.(ttf|otf|ttc|otc)$/i;
/** Folder levels below a folder of fonts. */
const DEPTH = 3;
/** Bytes of a table of names, and fonts of a collection: far more than any has. */
const LONGEST_TABLE = 2 ** 20;
const MOST_FONTS = 256;

/** The numbers of family names. The first one that a font has joins the most of its styles. */
const FAMILY_NAMES = [21, 16, 1] as const;
const AMERICAN = 0x409;
const [UNICODE, MACINTOSH, WINDOWS] = [0, 1, 3] as const;

async function read(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(length, LONGEST_TABLE)), 0, undefined, position);
  return buffer.subarray(0, bytesRead);
}

/** Records of equal length in a table. */
const recordsIn = (table: Buffer, start: number, count: number, length: number): Buffer[] =>
  Array.from({ length: count }, (_, at) => table.subarray(start + at * length, start + (at + 1) * length));

function familyIn(names: Buffer): string | undefined {
  const texts = names.readUInt16BE(4);
  const found = recordsIn(names, 6, names.readUInt16BE(2), 12).map((record) => {
    const [platform, , language, name, length, offset] = [0, 2, 4, 6, 8, 10].map((at) => record.readUInt16BE(at)) as [number, number, number, number, number, number];
    return { platform, language, name, bytes: names.subarray(texts + offset, texts + offset + length) };
  });
  for (const wanted of FAMILY_NAMES) {
    const named = found.filter(({ name, bytes }) => name === wanted && bytes.length > 0);
    const one = named.find(({ platform, language }) => platform === WINDOWS && language === AMERICAN)
      ?? named.find(({ platform }) => platform === WINDOWS || platform === UNICODE) ?? named.find(({ platform }) => platform === MACINTOSH);
    // Both write the higher byte first. The rest of Macintosh's letters is beyond family names.
    if (one) return one.platform === MACINTOSH ? one.bytes.toString('latin1') : Buffer.from(one.bytes.subarray(0, one.bytes.length & ~1)).swap16().toString('utf16le');
  }
  return undefined;
}

async function fontAt(file: FileHandle, start: number): Promise<string | undefined> {
  const count = (await read(file, start, 12)).readUInt16BE(4);
  const tables = recordsIn(await read(file, start + 12, count * 16), 0, count, 16);
  const names = tables.find((table) => table.toString('latin1', 0, 4) === 'name');
  return names && familyIn(await read(file, names.readUInt32BE(8), names.readUInt32BE(12)));
}

/** The families of a font file, none when it is damaged. */
async function familiesOf(path: string): Promise<string[]> {
  try {
    await using file = await open(path);
    const head = await read(file, 0, 12);
    const isCollection = head.toString('latin1', 0, 4) === 'ttcf';
    const count = isCollection ? Math.min(MOST_FONTS, head.readUInt32BE(8)) : 0;
    const starts = isCollection ? recordsIn(await read(file, 12, count * 4), 0, count, 4).map((offset) => offset.readUInt32BE()) : [0];
    const families: (string | undefined)[] = [];
    for (const start of starts) families.push(await fontAt(file, start));
    return families.filter((family) => family !== undefined);
  } catch {
    return [];
  }
}

/** The families whose files lie in a folder, each as often as it has files. */
export async function familiesIn(folder: string, depth = 0): Promise<string[]> {
  const families: string[] = [];
  for (const { path, kind } of await entriesOf(folder)) {
    if (kind === 'file' && FONT.test(path)) families.push(...await familiesOf(path));
    if (kind === 'folder' && depth < DEPTH) families.push(...await familiesIn(path, depth + 1));
  }
  return families;
}
