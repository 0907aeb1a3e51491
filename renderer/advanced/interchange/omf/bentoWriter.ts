import { t } from '../../../../packages/app-core/i18n/translator';

/**
 * Writes Bento containers: values one after the other, behind them a table that says which object and property each belongs
 * to, and a label at the very end. Numbers are little-endian.
 */

/** Ids that mean the same in every container. */
export const BentoTocType = {
  TOC: 1,
  TOC_Seed: 2,
  TOC_MinSeed: 3,
  TOC_Object: 4,
  TOC_Container: 5,
  TOC_Deleted: 6,
  TOC_Free: 7,
  TOC_Type: 19,
  ASCII7: 21,
  GlobalTypeName: 23,
  GlobalPropName: 24,
} as const;

/** Those that the table is written with. */
export const BentoOpcode = {
  NewObject: 1, NewProperty: 2, NewType: 3, ExplicitGen: 4, Offset4Len4: 5, Immediate0: 9, NOP: 255,
} as const;

export const bentoMagic: readonly number[] = [0xa4, 0x43, 0x4d, 0xa5, 0x48, 0x64, 0x72, 0xd7];

const LABEL_SIZE = 24;
/** Ids below are Bento's own. */
const FIRST_ID = 65_536;
/** An opcode with three ids, one with a generation, and one with a place. */
const LONGEST_ENTRY = 27;
const GENERATION = 1;
/** Places are counted in 32 bits. */
const LARGEST = 2 ** 32 - 1;
const MOST_IMMEDIATE = 4;

/** The message is for the person. */
export class BentoError extends Error {
  override name = 'BentoError';
}

/** Bytes at their place in the container. */
export interface BentoPart {
  offset: number;
  bytes: Uint8Array;
}

interface TocEntry {
  object: number;
  property: number;
  type: number;
  /** At most four bytes, or where more of them lie. */
  value: Uint8Array | { offset: number; length: number };
}

function word(value: number): Uint8Array {
  const bytes = new Uint8Array(4);
  new DataView(bytes.buffer).setUint32(0, value, true);
  return bytes;
}

export class BentoWriter {
  private readonly chunks: BentoPart[] = [];
  private readonly values: TocEntry[] = [];
  private readonly names = new Map<string, number>();
  private nextId = FIRST_ID;
  private size = 0;

  /** `blockKilobytes` is the size of the table's blocks. */
  constructor(private readonly blockKilobytes = 4) {}

  /** For an object. */
  newId(): number {
    return this.nextId++;
  }

  /** The id of a property's or a type's name. */
  describe(kind: 'property' | 'type', name: string): number {
    const key = `${kind} ${name}`;
    const known = this.names.get(key);
    if (known !== undefined) return known;
    const id = this.newId();
    this.names.set(key, id);
    const property = kind === 'property' ? BentoTocType.GlobalPropName : BentoTocType.GlobalTypeName;
    this.add(id, property, BentoTocType.ASCII7, new TextEncoder().encode(`${name}\0`));
    return id;
  }

  /** Up to four immediate bytes stand in the table itself. */
  add(object: number, property: number, type: number, bytes: Uint8Array, immediate = false): void {
    if (immediate && bytes.length <= MOST_IMMEDIATE) {
      this.values.push({ object, property, type, value: bytes });
    } else {
      this.chunks.push({ offset: this.reserve(object, property, type, bytes.length), bytes });
    }
  }

  /** Leaves room for a long value, which whoever asked writes there. Answers its place. */
  reserve(object: number, property: number, type: number, length: number): number {
    const offset = this.size;
    if (offset + length > LARGEST) throw new BentoError(t('The container is larger than 4 GB.'));
    this.values.push({ object, property, type, value: { offset, length } });
    this.size += length;
    return offset;
  }

  /** Bytes of all values so far. */
  get dataSize(): number {
    return this.size;
  }

  /** All of the container but what is left to others, in the order of its bytes. */
  finish(): BentoPart[] {
    const blockSize = this.blockKilobytes * 1024;
    const tocSize = encodeBentoToc(this.entries(0), blockSize).length;
    const toc = encodeBentoToc(this.entries(tocSize), blockSize);
    const label = new Uint8Array(LABEL_SIZE);
    label.set(bentoMagic);
    const view = new DataView(label.buffer);
    [0, this.blockKilobytes, 2, 0].forEach((value, i) => view.setUint16(8 + 2 * i, value, true));
    view.setUint32(16, this.size, true);
    view.setUint32(20, tocSize, true);
    return [...this.chunks, { offset: this.size, bytes: toc }, { offset: this.size + tocSize, bytes: label }];
  }

  /** The table's entries, those about itself first. */
  private entries(tocSize: number): TocEntry[] {
    const own = (property: number, value: TocEntry['value']): TocEntry =>
      ({ object: BentoTocType.TOC, property, type: BentoTocType.TOC_Type, value });
    const all = [
      own(BentoTocType.TOC_Seed, word(this.nextId)),
      own(BentoTocType.TOC_MinSeed, word(FIRST_ID)),
      own(BentoTocType.TOC_Object, { offset: this.size, length: tocSize }),
      own(BentoTocType.TOC_Container, { offset: 0, length: this.size + tocSize + LABEL_SIZE }),
      own(BentoTocType.TOC_Deleted, word(0)),
      own(BentoTocType.TOC_Free, word(0)),
      ...this.values,
    ];
    return all.sort((a, b) => a.object - b.object || a.property - b.property);
  }
}

/** The table in blocks. Entries leave out what they have in common with the one before them in the block. */
export function encodeBentoToc(entries: readonly TocEntry[], blockSize: number): Uint8Array {
  const blocks = Math.ceil(entries.length / Math.floor(blockSize / LONGEST_ENTRY));
  const bytes = new Uint8Array(blocks * blockSize);
  const view = new DataView(bytes.buffer);
  let at = 0;
  const put = (opcode: number, ...words: number[]) => {
    view.setUint8(at, opcode);
    words.forEach((value, i) => view.setUint32(at + 1 + 4 * i, value, true));
    at += 1 + 4 * words.length;
  };
  let blockEnd = blockSize;
  let previous: TocEntry | undefined;
  for (const entry of entries) {
    if (at + LONGEST_ENTRY > blockEnd) {
      bytes.fill(BentoOpcode.NOP, at, blockEnd);
      at = blockEnd;
      blockEnd += blockSize;
      previous = undefined;
    }
    const { object, property, type, value } = entry;
    if (previous?.object !== object) {
      put(BentoOpcode.NewObject, object, property, type);
      put(BentoOpcode.ExplicitGen, GENERATION);
    } else if (previous.property === property) {
      put(BentoOpcode.NewType, type);
    } else {
      put(BentoOpcode.NewProperty, property, type);
    }
    if (!(value instanceof Uint8Array)) {
      put(BentoOpcode.Offset4Len4, value.offset, value.length);
    } else {
      // One to four bytes always take four.
      put(BentoOpcode.Immediate0 + value.length, ...value.length > 0 ? [0] : []);
      bytes.set(value, at - 4);
    }
    previous = entry;
  }
  return bytes.slice(0, at);
}
