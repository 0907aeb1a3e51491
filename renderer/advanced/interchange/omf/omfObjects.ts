/*
 * Turns typed values into little-endian bytes and files them as properties of numbered objects in
 * a Bento container. An object starts with an id and its class; further properties go through the
 * same path, which looks up the ids of the property and type names, encodes the value and adds it
 * to the container. Large data skips the encoding and gets reserved room instead. Ids, names and
 * data all live in the one BentoWriter, which finish turns into the parts of the file.
 */
import { joinBytes } from '../shared/bytes';
import type { BentoPart } from './bentoWriter';
import { BentoWriter } from './bentoWriter';

/** What a property of each type takes. */
export interface OmfValues {
  /** Four letters. */
  'omfi:ClassID': string;
  'omfi:Int16': number;
  'omfi:FadeType': number;
  'omfi:UInt16': number;
  'omfi:Int32': number;
  'omfi:Length32': number;
  'omfi:Position32': number;
  'omfi:ArgIDType': number;
  'omfi:UInt32': number;
  'omfi:Boolean': boolean;
  'omfi:String': string;
  'omfi:UniqueName': string;
  'omfi:TimeStamp': Date;
  'omfi:VersionType': { major: number; minor: number };
  'omfi:ProductVersion': readonly number[];
  'omfi:UID': readonly number[];
  'omfi:Rational': { num: number; den: number };
  'omfi:ObjRef': number;
  'omfi:ObjRefArray': readonly number[];
  'omfi:DataValue': Uint8Array;
}

/**
 * These names are also written into the file as they stand, so renaming a key changes the output.
 */
export type OmfType = keyof OmfValues;

/** Their values stand in the container's table. */
export const omfImmediateTypes: ReadonlySet<string> = new Set<OmfType>([
  'omfi:ClassID', 'omfi:Int16', 'omfi:Int32', 'omfi:UInt16', 'omfi:UInt32', 'omfi:Boolean', 'omfi:VersionType', 'omfi:Length32',
  'omfi:Position32', 'omfi:ObjRef', 'omfi:ArgIDType', 'omfi:FadeType',
]);

/**
 * The count before a list of references has two bytes.
 */
const MOST_REFERENCES = 0xffff;
const QUESTION_MARK = 63;

/** Numbers of so many bytes. Negative ones are stored as two's complement, which is what wrapping makes of them. */
function numbers(size: 1 | 2 | 4, ...values: readonly number[]): Uint8Array {
  const bytes = new Uint8Array(values.length * size);
  const view = new DataView(bytes.buffer);
  for (const [i, value] of values.entries()) {
    // The last argument asks for little-endian. Nothing checks the range: -1 becomes ff ff ff ff,
    // and 65,536 in two bytes would become 0, so callers must keep to what fits.
    if (size === 4) view.setUint32(4 * i, value, true);
    else if (size === 2) view.setUint16(2 * i, value, true);
    else view.setUint8(i, value);
  }
  return bytes;
}

/** Letters of one byte; others become question marks. */
const letters = (text: string): number[] =>
  Array.from({ length: text.length }, (_, i) => (text.charCodeAt(i) < 256 ? text.charCodeAt(i) : QUESTION_MARK));

/**
 * The mapped type demands an encoder for each key of OmfValues, so a new type doesn't compile
 * until it has one here.
 */
const ENCODERS: { readonly [Type in OmfType]: (value: OmfValues[Type]) => Uint8Array } = {
  'omfi:ClassID': (id) => {
    // Counts before the letters are replaced, and each becomes one byte, so the result has exactly
    // the four bytes that a table entry can hold.
    if (id.length !== 4) throw new Error(`class id ${id}`);
    return numbers(1, ...letters(id));
  },
  'omfi:Int16': (value) => numbers(2, value),
  'omfi:FadeType': (value) => numbers(2, value),
  'omfi:UInt16': (value) => numbers(2, value),
  'omfi:Int32': (value) => numbers(4, value),
  'omfi:Length32': (value) => numbers(4, value),
  'omfi:Position32': (value) => numbers(4, value),
  'omfi:ArgIDType': (value) => numbers(4, value),
  'omfi:UInt32': (value) => numbers(4, value),
  'omfi:Boolean': (value) => numbers(1, value ? 1 : 0),
  'omfi:String': (text) => numbers(1, ...letters(text), 0),
  'omfi:UniqueName': (text) => numbers(1, ...letters(text), 0),
  // The 1 says that the time is GMT.
  'omfi:TimeStamp': (date) => joinBytes([numbers(4, Math.floor(date.getTime() / 1000)), numbers(1, 1)]),
  'omfi:VersionType': ({ major, minor }) => numbers(1, major, minor),
  'omfi:ProductVersion': (version) => numbers(2, ...Array.from({ length: 5 }, (_, i) => version[i] ?? 0)),
  'omfi:UID': (id) => numbers(4, ...id),
  'omfi:Rational': ({ num, den }) => numbers(4, num, den),
  'omfi:ObjRef': (id) => numbers(4, id),
  'omfi:ObjRefArray': (ids) => {
    // Without this check the count would wrap: 65,536 references would be announced as 0.
    if (ids.length > MOST_REFERENCES) throw new Error('too many references');
    // One reference of 65,536 gives 01 00 and then 00 00 01 00; an empty list is the count 00 00
    // alone.
    return joinBytes([numbers(2, ids.length), numbers(4, ...ids)]);
  },
  'omfi:DataValue': (bytes) => bytes,
};

export const encodeOmfValue = <Type extends OmfType>(type: Type, value: OmfValues[Type]): Uint8Array => ENCODERS[type](value);

/** Puts objects into a container: each property has the name of the class that defines it, and a type. */
export class OmfObjectWriter {
  /**
   * Open to callers, who can draw ids from it themselves; they come from the same count as those
   * of the objects.
   */
  readonly bento = new BentoWriter();

  object(classId: string): number {
    const id = this.bento.newId();
    this.set(id, 'OOBJ:ObjClass', 'omfi:ClassID', classId);
    return id;
  }

  set<Type extends OmfType>(id: number, property: string, type: Type, value: OmfValues[Type]): void {
    // The type decides whether a value goes into the table, not its length: a String of one letter
    // isn't marked for it. Each type in the set encodes to four bytes or fewer, which a new member
    // must keep to.
    this.bento.add(id, ...this.names(property, type), encodeOmfValue(type, value), omfImmediateTypes.has(type));
  }

  /** Leaves room for data, which whoever asked writes there. Answers its place in the container. */
  reserve(id: number, property: string, length: number): number {
    // Just the length is handed over, so long sound needn't be in memory as one array.
    return this.bento.reserve(id, ...this.names(property, 'omfi:DataValue'), length);
  }

  get size(): number {
    // Counts the data alone; the table and the label make the finished file longer.
    return this.bento.dataSize;
  }

  finish(): BentoPart[] {
    return this.bento.finish();
  }

  private names(property: string, type: OmfType): [property: number, type: number] {
    // Runs for each property that is set and relies on describe to answer the known id when a name
    // comes again. Types bring their own prefix, properties get it here. The property goes first,
    // which fixes the order of new names in the data.
    return [this.bento.describe('property', `OMFI:${property}`), this.bento.describe('type', type)];
  }
}
