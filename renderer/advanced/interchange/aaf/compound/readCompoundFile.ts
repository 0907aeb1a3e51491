import { joinBytes, viewOf } from '../../shared/bytes';
import type { StorageNode } from './compoundFile';
import {
  CompoundFileError, compoundFileSignature, DIFSECT, directoryEntrySize, ENDOFCHAIN, entryTypes, FATSECT, FREESECT, headerDifatEntries,
  miniSectorSize, miniStreamCutoff, storageNode, streamNode,
} from './compoundFile';
import { decodeWideText } from './wideText';

const HEADER_SIZE = 512;

/** The root of a file's tree, with the 16 bytes that its header says about the kind of file. */
export interface CompoundRoot extends StorageNode {
  headerClsid: Uint8Array;
}

interface Entry {
  name: string;
  type: number;
  left: number;
  right: number;
  child: number;
  clsid: Uint8Array;
  start: number;
  size: number;
}

/**
 * The sectors of a file and how they follow each other. Whatever a damaged file claims, no table and no chain is longer
 * than the file.
 */
class Sectors {
  private readonly view: DataView;
  private readonly size: number;
  private readonly count: number;
  private readonly fat: Uint32Array;

  constructor(private readonly bytes: Uint8Array, private readonly shift: number) {
    this.view = viewOf(bytes);
    this.size = 2 ** shift;
    this.count = Math.max(0, Math.ceil(bytes.length / this.size) - 1);
    this.fat = this.readFat();
  }

  /** A 32-bit word of the header. */
  header(offset: number): number {
    return this.view.getUint32(offset, true);
  }

  /** A chain's bytes, at most `size` of them. Not copied where its sectors lie in a row. */
  chain(start: number, size = Infinity): Uint8Array {
    const pieces: Uint8Array[] = [];
    let length = 0;
    let [from, to] = [0, 0];
    const endRun = () => {
      if (to > from) pieces.push(this.bytes.subarray(from, to));
    };
    let steps = 0;
    for (let sector = start; sector < DIFSECT && length < size; sector = this.fat[sector] ?? ENDOFCHAIN) {
      if (++steps > this.count) throw new CompoundFileError('A sector chain loops.');
      const offset = this.offsetOf(sector);
      if (offset !== to) {
        endRun();
        from = offset;
      }
      to = Math.min(this.bytes.length, offset + this.size);
      length += this.size;
    }
    endRun();
    return joinBytes(pieces).subarray(0, size);
  }

  private offsetOf(sector: number): number {
    const offset = this.size * (sector + 1);
    if (offset >= this.bytes.length) throw new CompoundFileError('The file is cut short.');
    return offset;
  }

  /** A table entry at a byte of the file; free behind its end. */
  private wordAt(offset: number): number {
    return offset + 4 <= this.bytes.length ? this.header(offset) : FREESECT;
  }

  private readFat(): Uint32Array {
    const perSector = this.size / 4;
    const places: number[] = [];
    const wanted = Math.min(this.header(44), this.count);
    for (let i = 0; i < Math.min(wanted, headerDifatEntries); i++) places.push(this.header(76 + 4 * i));
    let sector = this.header(68);
    for (let read = 0; sector < FATSECT && places.length < wanted && read < this.count; read++) {
      const offset = this.offsetOf(sector);
      for (let i = 0; i < perSector - 1 && places.length < wanted; i++) places.push(this.wordAt(offset + 4 * i));
      sector = this.wordAt(offset + 4 * (perSector - 1));
    }
    const fat = new Uint32Array(places.length * perSector);
    for (let i = 0; i < fat.length; i++) {
      fat[i] = this.wordAt(this.size * (places[Math.floor(i / perSector)]! + 1) + 4 * (i % perSector));
    }
    return fat;
  }

  entries(): Entry[] {
    const directory = this.chain(this.header(48));
    const view = viewOf(directory);
    return Array.from({ length: Math.floor(directory.length / directoryEntrySize) }, (_, i) => {
      const at = i * directoryEntrySize;
      const word = (offset: number) => view.getUint32(at + offset, true);
      const nameBytes = Math.min(64, view.getUint16(at + 64, true));
      const units = nameBytes < 3 ? 0 : Math.ceil((nameBytes - 2) / 2);
      return {
        name: decodeWideText(directory.subarray(at, at + 2 * units)),
        type: directory[at + 66]!,
        left: word(68),
        right: word(72),
        child: word(76),
        clsid: directory.slice(at + 80, at + 96),
        start: word(116),
        // Files with small sectors are below 4 GB, and some writers left the high word unset.
        size: word(120) + (this.shift === 12 ? word(124) * 2 ** 32 : 0),
      };
    });
  }
}

/** The stream that holds all short ones, in pieces that form chains of their own. */
class MiniStream {
  private readonly table: DataView;
  private readonly length: number;

  constructor(private readonly stream: Uint8Array, table: Uint8Array) {
    this.table = viewOf(table);
    this.length = Math.floor(table.length / 4);
  }

  chain(start: number, size: number): Uint8Array {
    const result = new Uint8Array(size);
    let sector = start;
    for (let filled = 0, steps = 0; filled < size && sector < DIFSECT; filled += miniSectorSize) {
      if (++steps > this.length + 1) throw new CompoundFileError('A mini sector chain loops.');
      const offset = sector * miniSectorSize;
      result.set(this.stream.subarray(offset, offset + Math.min(miniSectorSize, size - filled)), filled);
      sector = sector < this.length ? this.table.getUint32(4 * sector, true) : ENDOFCHAIN;
    }
    return result;
  }
}

/** Reads a compound file with sectors of 512 or 4096 bytes. Streams may share their memory with the file. */
export function readCompoundFile(bytes: Uint8Array): CompoundRoot {
  if (bytes.length < HEADER_SIZE || compoundFileSignature.some((value, i) => bytes[i] !== value)) {
    throw new CompoundFileError('Not a compound file (AAF files are).');
  }
  const shift = bytes[30]! + 256 * bytes[31]!;
  if (shift !== 9 && shift !== 12) throw new CompoundFileError(`Unsupported sector size 2^${shift}.`);
  const sectors = new Sectors(bytes, shift);
  const entries = sectors.entries();
  const root = entries[0];
  if (root?.type !== entryTypes.root) throw new CompoundFileError('The compound file has no root entry.');
  const mini = new MiniStream(
    sectors.chain(root.start, root.size),
    sectors.header(64) > 0 ? sectors.chain(sectors.header(60)) : new Uint8Array(),
  );

  let unread = bytes.length;
  const dataOf = ({ start, size }: Entry): Uint8Array => {
    const data = size < miniStreamCutoff ? mini.chain(start, size) : sectors.chain(start, size);
    unread -= data.length;
    // Streams share no sectors, so together they are no longer than the file.
    if (unread < 0) throw new CompoundFileError('A sector chain loops.');
    return data;
  };
  const reached = new Set([0]);
  const tree = storageNode(root.name, [], root.clsid);
  const storages = [{ storage: tree, child: root.child }];
  for (const { storage, child } of storages) {
    for (const entry of entriesInOrder(entries, child, reached)) {
      if (entry.type === entryTypes.stream) storage.children.push(streamNode(entry.name, dataOf(entry)));
      if (entry.type !== entryTypes.storage) continue;
      const inner = storageNode(entry.name, [], entry.clsid);
      storage.children.push(inner);
      storages.push({ storage: inner, child: entry.child });
    }
  }
  return { ...tree, headerClsid: bytes.slice(8, 24) };
}

/** The entries of a folder's search tree, from its root on. */
function* entriesInOrder(entries: readonly Entry[], root: number, reached: Set<number>): Generator<Entry> {
  const above: Entry[] = [];
  let link = root;
  for (;;) {
    for (let entry = entries[link]; entry; entry = entries[link]) {
      if (reached.has(link)) throw new CompoundFileError('The directory loops.');
      reached.add(link);
      above.push(entry);
      link = entry.left;
    }
    const entry = above.pop();
    if (!entry) return;
    yield entry;
    link = entry.right;
  }
}
