import type { FileHandle } from 'node:fs/promises';
import { open } from 'node:fs/promises';
import type { FontFile } from '../../core/model/fonts';
import { entriesOf } from './mediaWalk';

/** What fonts are called and how they are told apart, out of the font files themselves (OpenType, TrueType and collections of them). */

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

/** How to read the tables of a font that begins there, by their names. */
async function tablesAt(file: FileHandle, start: number): Promise<(name: string) => Promise<Buffer | undefined>> {
  const count = (await read(file, start, 12)).readUInt16BE(4);
  const tables = recordsIn(await read(file, start + 12, count * 16), 0, count, 16);
  return async (name) => {
    const table = tables.find((each) => each.toString('latin1', 0, 4) === name);
    return table && read(file, table.readUInt32BE(8), table.readUInt32BE(12));
  };
}

async function fontAt(file: FileHandle, start: number): Promise<string | undefined> {
  const names = await (await tablesAt(file, start))('name');
  return names && familyIn(names);
}

/** The lightest and the heaviest weight of a font that has all between them. */
function weightsIn(variations: Buffer): string | undefined {
  const [start, count, length] = [4, 8, 10].map((at) => variations.readUInt16BE(at)) as [number, number, number];
  const weight = recordsIn(variations, start, count, length).find((axis) => axis.toString('latin1', 0, 4) === 'wght');
  return weight && `${weight.readInt16BE(4)} ${weight.readInt16BE(12)}`;
}

/** Set in a font whose letters lean. */
const ITALIC = 1;
/** Percent of the usual width, from the narrowest of nine classes on. */
const WIDTHS = [50, 62.5, 75, 87.5, 100, 112.5, 125, 150, 200] as const;

/** A font that has a file of its own; nothing for collections and damaged files. */
export async function fontIn(path: string): Promise<FontFile | undefined> {
  try {
    await using file = await open(path);
    const table = await tablesAt(file, 0);
    const [names, facts, variations] = [await table('name'), await table('OS/2'), await table('fvar')];
    const family = names && familyIn(names);
    if (family === undefined || !facts) return undefined;
    const weight = (variations && weightsIn(variations)) ?? String(facts.readUInt16BE(4));
    const [width, flags] = [facts.readUInt16BE(6), facts.readUInt16BE(62)];
    return { path, family, weight, stretch: `${WIDTHS[width - 1] ?? 100}%`, style: flags & ITALIC ? 'italic' : 'normal' };
  } catch {
    return undefined;
  }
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

/** The files of fonts in a folder and those below it. */
export async function fontFilesIn(folder: string, depth = 0): Promise<string[]> {
  const files: string[] = [];
  for (const { path, kind } of await entriesOf(folder)) {
    if (kind === 'file' && FONT.test(path)) files.push(path);
    if (kind === 'folder' && depth < DEPTH) files.push(...await fontFilesIn(path, depth + 1));
  }
  return files;
}

/** The families whose files lie in a folder, each as often as it has files. */
export async function familiesIn(folder: string): Promise<string[]> {
  const families: string[] = [];
  for (const file of await fontFilesIn(folder)) families.push(...await familiesOf(file));
  return families;
}
