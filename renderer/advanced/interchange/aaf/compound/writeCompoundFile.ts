import type { CompoundNode, StorageNode } from './compoundFile';
import {
  compareEntryNames, CompoundFileError, compoundFileSignature, DIFSECT, directoryEntrySize, ENDOFCHAIN, entryTypes, FATSECT, FREESECT,
  headerDifatEntries, miniSectorSize, miniStreamCutoff, NOSTREAM,
} from './compoundFile';
import { encodeWideText } from './wideText';

const SECTOR_SIZE = 4096;
const WORDS_PER_SECTOR = SECTOR_SIZE / 4;
const LONGEST_NAME = 31;

interface Entry {
  node: CompoundNode;
  isRed: boolean;
  left: number;
  right: number;
  child: number;
  start: number;
  size: number;
}

const entryOf = (node: CompoundNode): Entry => ({
  node,
  isRed: false,
  left: NOSTREAM,
  right: NOSTREAM,
  child: NOSTREAM,
  start: ENDOFCHAIN,
  size: node.kind === 'stream' ? node.data.length : 0,
});

const sectorsFor = (bytes: number): number => Math.ceil(bytes / SECTOR_SIZE);

function sortedChildren({ children }: StorageNode): CompoundNode[] {
  const names = new Set<string>();
  for (const { name } of children) {
    if (name.length > LONGEST_NAME) throw new CompoundFileError(`name longer than ${LONGEST_NAME} characters: ${name}`);
    const upper = name.toUpperCase();
    if (names.has(upper)) throw new CompoundFileError(`two entries named ${name}`);
    names.add(upper);
  }
  return children.toSorted((a, b) => compareEntryNames(a.name, b.name));
}

/** Adds the children of one folder to the directory, linked as a balanced tree, and then theirs. */
function addChildren(entries: Entry[], parent: Entry, storage: StorageNode): void {
  const children = sortedChildren(storage).map(entryOf);
  if (children.length === 0) return;
  const first = entries.length;
  for (const child of children) entries.push(child);
  const deepest = Math.floor(Math.log2(children.length));
  // The entries below the last full level are red, the others black: so every way down passes as many black ones.
  const isFull = children.length === 2 ** (deepest + 1) - 1;
  const link = (from: number, to: number, depth: number): number => {
    if (from > to) return NOSTREAM;
    const middle = (from + to) >> 1;
    const entry = children[middle]!;
    entry.left = link(from, middle - 1, depth + 1);
    entry.right = link(middle + 1, to, depth + 1);
    entry.isRed = depth === deepest && depth > 0 && !isFull;
    return first + middle;
  };
  parent.child = link(0, children.length - 1, 0);
  for (const child of children) if (child.node.kind === 'storage') addChildren(entries, child, child.node);
}

function directoryOf(root: StorageNode): Entry[] {
  const entry = entryOf({ ...root, name: 'Root Entry' });
  const entries = [entry];
  addChildren(entries, entry, root);
  return entries;
}

const dataOf = ({ node }: Entry): Uint8Array => (node.kind === 'stream' ? node.data : new Uint8Array());

/** Numbers as files store them: every machine that runs this has them in the same order. */
const bytesOf = (words: Uint32Array): Uint8Array => new Uint8Array(words.buffer);

/** Sectors in a row, each of which names the next. */
interface Run {
  start: number;
  count: number;
}

/** A table that says how sectors follow each other, up to the end of its own last sector. */
function chainTable(runs: readonly Run[], sectors: number): Uint32Array {
  const table = new Uint32Array(sectors * WORDS_PER_SECTOR).fill(FREESECT);
  for (const { start, count } of runs) {
    for (let i = start; i < start + count - 1; i++) table[i] = i + 1;
    if (count > 0) table[start + count - 1] = ENDOFCHAIN;
  }
  return table;
}

/** Gives the short streams their places in one stream that holds them all. Answers that and its table. */
function packShortStreams(entries: readonly Entry[]): { stream: Uint8Array; table: Uint8Array } {
  const runs: Run[] = [];
  const short = entries.filter(({ size }) => size > 0 && size < miniStreamCutoff);
  let next = 0;
  for (const entry of short) {
    entry.start = next;
    runs.push({ start: next, count: Math.ceil(entry.size / miniSectorSize) });
    next += runs.at(-1)!.count;
  }
  const stream = new Uint8Array(next * miniSectorSize);
  for (const entry of short) stream.set(dataOf(entry), entry.start * miniSectorSize);
  return { stream, table: bytesOf(chainTable(runs, sectorsFor(4 * next))) };
}

/** What a file holds, in the order of its sectors. */
class Content {
  private readonly blocks: (Run & { bytes: Uint8Array })[] = [];
  private next = 0;

  /** Answers the first sector. */
  add(bytes: Uint8Array): number {
    const run = { start: this.next, count: sectorsFor(bytes.length) };
    this.next += run.count;
    this.blocks.push({ ...run, bytes });
    return run.count > 0 ? run.start : ENDOFCHAIN;
  }

  /** The file but for its header, with the table of its sectors behind the content and the places of that table last. */
  toFile(): { file: Uint8Array; fat: Run; difat: Run } {
    const [fatCount, difatCount] = this.tableSectors();
    const fat = { start: this.next, count: fatCount };
    const difat = { start: fat.start + fatCount, count: difatCount };
    const table = chainTable(this.blocks, fatCount)
      .fill(FATSECT, fat.start, difat.start)
      .fill(DIFSECT, difat.start, difat.start + difatCount);
    const file = new Uint8Array(SECTOR_SIZE * (1 + difat.start + difatCount));
    const put = (sector: number, bytes: Uint8Array) => file.set(bytes, SECTOR_SIZE * (sector + 1));
    for (const { start, bytes } of this.blocks) put(start, bytes);
    put(fat.start, bytesOf(table));
    for (let i = 0; i < difatCount; i++) {
      const first = headerDifatEntries + i * (WORDS_PER_SECTOR - 1);
      const places = fatPlaces(fat, first, WORDS_PER_SECTOR);
      places[WORDS_PER_SECTOR - 1] = i + 1 < difatCount ? difat.start + i + 1 : ENDOFCHAIN;
      put(difat.start + i, bytesOf(places));
    }
    return { file, fat, difat };
  }

  /** The table holds its own sectors too, and those that say where it lies. */
  private tableSectors(): [fat: number, difat: number] {
    for (let fat = 1; ;) {
      const difat = fat > headerDifatEntries ? Math.ceil((fat - headerDifatEntries) / (WORDS_PER_SECTOR - 1)) : 0;
      const needed = Math.ceil((this.next + fat + difat) / WORDS_PER_SECTOR);
      if (needed <= fat) return [fat, difat];
      fat = needed;
    }
  }
}

/** Where so many sectors of the table lie, from one of them on. */
const fatPlaces = ({ start, count }: Run, from: number, length: number): Uint32Array =>
  Uint32Array.from({ length }, (_, i) => (from + i < count ? start + from + i : FREESECT));

function writeWords(view: DataView, offset: number, words: Iterable<number>): void {
  for (const word of words) {
    view.setUint32(offset, word, true);
    offset += 4;
  }
}

function writeDirectory(directory: Uint8Array, entries: readonly Entry[]): void {
  const view = new DataView(directory.buffer);
  for (let i = 0, offset = 0; offset < directory.length; i++, offset += directoryEntrySize) {
    const entry = entries[i];
    writeWords(view, offset + 68, entry ? [entry.left, entry.right, entry.child] : [NOSTREAM, NOSTREAM, NOSTREAM]);
    if (!entry) continue;
    const { node, isRed, start, size } = entry;
    directory.set(encodeWideText(node.name), offset);
    view.setUint16(offset + 64, 2 * (node.name.length + 1), true);
    view.setUint8(offset + 66, i === 0 ? entryTypes.root : entryTypes[node.kind]);
    view.setUint8(offset + 67, isRed ? 0 : 1);
    if (node.kind === 'storage' && node.clsid) directory.set(node.clsid, offset + 80);
    writeWords(view, offset + 116, [start, size % 2 ** 32, Math.floor(size / 2 ** 32)]);
  }
}

/** Writes a tree of folders and streams as a compound file with sectors of 4096 bytes. The root's name is not used. */
export function writeCompoundFile(root: StorageNode, headerClsid?: Uint8Array): Uint8Array {
  const entries = directoryOf(root);
  const short = packShortStreams(entries);
  const directory = new Uint8Array(SECTOR_SIZE * sectorsFor(entries.length * directoryEntrySize));
  const content = new Content();
  const directoryStart = content.add(directory);
  const shortTableStart = content.add(short.table);
  Object.assign(entries[0]!, { start: content.add(short.stream), size: short.stream.length });
  for (const entry of entries.slice(1)) if (entry.size >= miniStreamCutoff) entry.start = content.add(dataOf(entry));
  writeDirectory(directory, entries);

  const { file, fat, difat } = content.toFile();
  const view = new DataView(file.buffer);
  file.set(compoundFileSignature);
  if (headerClsid) file.set(headerClsid, 8);
  const versions = [62, 4, 0xfffe, Math.log2(SECTOR_SIZE), Math.log2(miniSectorSize)];
  versions.forEach((value, i) => view.setUint16(24 + 2 * i, value, true));
  writeWords(view, 40, [
    sectorsFor(directory.length), fat.count, directoryStart, 0, miniStreamCutoff, shortTableStart, sectorsFor(short.table.length),
    difat.count > 0 ? difat.start : ENDOFCHAIN, difat.count, ...fatPlaces(fat, 0, headerDifatEntries),
  ]);
  return file;
}
