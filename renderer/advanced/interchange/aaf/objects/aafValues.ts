/*
 * Converts property values between their form in memory and the bytes of a file, led by the
 * model's type definitions. Encoding and decoding both resolve the type, switch on its category
 * and call themselves for members and elements, until integers, AUIDs, texts or raw bytes are
 * left. The decoder gets no lengths from the bytes, so it cuts records and arrays by the sizes
 * that aafValueSize works out from the types. Types whose size varies take other ways: texts are
 * split at their zero endings, and what can't be split stays as bytes.
 */
import { joinBytes, viewOf } from '../../shared/bytes';
import { decodeWideText, encodeWideText } from '../compound/wideText';
import type { AafType } from './aafModel';
import { aafModel } from './aafModel';
import { auidToBytes, auidToText } from './auid';

/**
 * A property's value in memory: numbers, flags and texts; AUIDs as text, other records by their members' names; arrays and
 * sets as lists; MobIDs and opaque values as bytes.
 */
export type AafValue = number | boolean | string | Uint8Array | readonly AafValue[] | { readonly [member: string]: AafValue };

/** A value that says its type, an AUID, itself. */
export type IndirectValue = { type: string; value: AafValue };

/**
 * Types with these AUIDs are handled among the records, but their values are held whole, so they
 * have to be tested for before the members are walked.
 */
const AUID_TYPE = '01030100-0000-0000-060e-2b3401040101';
const MOB_ID_TYPE = '01030200-0000-0000-060e-2b3401040101';
const MOB_ID_SIZE = 32;
/** Begins an indirect value: its numbers are little-endian. */
const INDIRECT_MARK = 0x4c;

/**
 * A hyphen marks an AUID; anything else is looked up as a name, so a type with a hyphen in its
 * name can't be found by it.
 */
const resolvedType = (reference: string): AafType =>
  aafModel.resolved(reference.includes('-') ? aafModel.type(reference) : aafModel.typeByName(reference));

/** Numbers are cut to whole ones that fit the size, 8-byte ones rounded. */
function encodeInteger(value: number, size: number): Uint8Array {
  const bytes = new Uint8Array(size);
  const view = new DataView(bytes.buffer);
  // Signed setters serve unsigned types as well, since both keep the same low bits: 300 in one
  // byte becomes 2c. NaN is stored as 0 up to 4 bytes, but BigInt throws on it.
  if (size === 8) view.setBigInt64(0, BigInt(Math.round(value)), true);
  else if (size === 4) view.setInt32(0, value, true);
  else if (size === 2) view.setInt16(0, value, true);
  else view.setInt8(0, value);
  return bytes;
}

/**
 * Here the sign matters, unlike in encoding: the byte ff is -1 or 255. Values of 8 bytes beyond
 * 2^53 lose precision as they become a number.
 */
function decodeInteger(bytes: Uint8Array, size: number, signed: boolean): number {
  const view = viewOf(bytes);
  switch (size) {
    case 8: return Number(signed ? view.getBigInt64(0, true) : view.getBigUint64(0, true));
    case 4: return signed ? view.getInt32(0, true) : view.getUint32(0, true);
    case 2: return signed ? view.getInt16(0, true) : view.getUint16(0, true);
    default: return signed ? view.getInt8(0) : view.getUint8(0);
  }
}

/** Whether an array or set of this element type holds texts, one after the other. */
const holdsTexts = (elementType: string): boolean => {
  // Texts differ in length, so lists of them can't be cut into equal pieces. Encoder and decoder
  // both ask here, and so agree on which lists are texts with zero endings.
  const element = resolvedType(elementType);
  return element.cat === 'chars' || element.name === 'aafString';
};

/**
 * Lists and byte arrays are objects for typeof too, so both are ruled out before members are read
 * by name.
 */
const isRecord = (value: AafValue): value is { readonly [member: string]: AafValue } =>
  typeof value === 'object' && !Array.isArray(value) && !(value instanceof Uint8Array);

const notOneOf = (value: AafValue, type: AafType): Error => new Error(`${String(value)} is not a ${type.name}`);

/** The bytes by which a file stores a value. The type is named by its AUID or its name. */
export function encodeAafValue(reference: string, value: AafValue): Uint8Array {
  const type = resolvedType(reference);
  switch (type.cat) {
    case 'ints': return encodeInteger(Number(value), type.args[0]);
    case 'enums': {
      const [elementType, elements] = type.args;
      // Only texts must be known names. Other values become numbers unchecked: true is stored as
      // 1, and a 9 that no element has is kept, as the decoder also returns it as a number.
      const number = typeof value === 'string' ? elements.find(([, name]) => name === value)?.[0] : Number(value);
      if (number === undefined) throw notOneOf(value, type);
      return encodeAafValue(elementType, number);
    }
    case 'extenums': {
      const text = String(value);
      // A text that begins like an AUID is taken as one even if the type doesn't list it, so
      // unlisted values survive reading and writing.
      const auid = /^[0-9a-f]{8}-/i.test(text) ? text : type.args[0].find(([, name]) => name === text)?.[0];
      if (auid === undefined) throw notOneOf(value, type);
      return auidToBytes(auid);
    }
    case 'records': {
      // The result may be the array that auidToBytes keeps for this text, or for a MobID the
      // caller's own, so it must not be changed.
      if (type.auid === AUID_TYPE) return auidToBytes(String(value));
      if (type.auid === MOB_ID_TYPE) return value as Uint8Array;
      // The type sets the order of the members, not the object. Members that the type doesn't know
      // are ignored.
      return joinBytes(type.args[0].map(([member, memberType]) => {
        const part = isRecord(value) ? value[member] : undefined;
        if (part === undefined) throw new Error(`${type.name} needs ${member}`);
        return encodeAafValue(memberType, part);
      }));
    }
    case 'fixed_arrays': {
      const [elementType, count] = type.args;
      // The type gives the count, so elements beyond it are dropped.
      return joinBytes(Array.from({ length: count }, (_, i) => encodeAafValue(elementType, (value as readonly AafValue[])[i]!)));
    }
    case 'var_arrays':
    case 'sets': {
      // The counterpart of decoding, which returns plain bytes where the elements have no fixed
      // size.
      if (value instanceof Uint8Array) return value;
      const elements = value as readonly AafValue[];
      if (holdsTexts(type.args[0])) return joinBytes(elements.map((text) => encodeWideText(String(text))));
      return joinBytes(elements.map((element) => encodeAafValue(type.args[0], element)));
    }
    case 'strings': {
      if (aafModel.type(type.args[0]).cat === 'chars') return encodeWideText(String(value));
      return new TextEncoder().encode(`${String(value)}\0`);
    }
    case 'indirects': {
      const indirect = value as IndirectValue;
      // One byte for the mark, 16 for the AUID, then the value from byte 17 on. The type must be
      // an AUID here, as a name would fail in auidToBytes.
      return joinBytes([Uint8Array.of(INDIRECT_MARK), auidToBytes(indirect.type), encodeAafValue(indirect.type, indirect.value)]);
    }
    case 'opaques': return value as Uint8Array;
    default: throw new Error(`cannot encode a ${type.cat} value (${type.name})`);
  }
}

/** The bytes that every value of a type has, or 0 where they vary. */
export function aafValueSize(auid: string): number {
  const type = resolvedType(auid);
  switch (type.cat) {
    case 'ints': return type.args[0];
    case 'enums': return aafValueSize(type.args[0]);
    case 'extenums': return 16;
    case 'records':
      // Nested records add up: a TimeStamp has 4 bytes of date and 4 of time, so 8.
      return type.auid === MOB_ID_TYPE ? MOB_ID_SIZE : type.args[0].reduce((sum, [, member]) => sum + aafValueSize(member), 0);
    case 'fixed_arrays': return aafValueSize(type.args[0]) * type.args[1];
    default: return 0;
  }
}

/** So many equal pieces of the bytes. */
const piecesOf = (bytes: Uint8Array, size: number, count = Math.floor(bytes.length / size)): Uint8Array[] =>
  Array.from({ length: count }, (_, i) => bytes.subarray(i * size, (i + 1) * size));

/**
 * Goes by whole 2-byte units, since the letter a is 61 00 and a single zero byte ends nothing. In
 * 6100 0000 6200 6300 0000 the endings at 2 and 8 give "a" and "bc". Text behind the last ending
 * is dropped.
 */
function decodeTexts(bytes: Uint8Array): string[] {
  const texts: string[] = [];
  let start = 0;
  for (let end = 0; end + 1 < bytes.length; end += 2) {
    if (bytes[end] || bytes[end + 1]) continue;
    texts.push(decodeWideText(bytes.subarray(start, end)));
    start = end + 2;
  }
  return texts;
}

/** The value that a file stores in some bytes. The type is named by its AUID. Fails where bytes are missing. */
export function decodeAafValue(auid: string, bytes: Uint8Array): AafValue {
  const type = aafModel.resolved(aafModel.type(auid));
  switch (type.cat) {
    case 'ints': {
      const [size, signed] = type.args;
      // Enums, records and arrays reach this check through their elements. Surplus bytes are
      // ignored.
      if (bytes.length < size) throw new Error(`A value of the type ${type.name} is cut short.`);
      return decodeInteger(bytes, size, signed);
    }
    case 'enums': {
      const [elementType, elements] = type.args;
      const number = decodeAafValue(elementType, bytes) as number;
      // Any number but 0 counts as true. Other enums fall back to the number where no element has
      // it.
      return type.name === 'Boolean' ? number !== 0 : elements.find(([value]) => value === number)?.[1] ?? number;
    }
    case 'extenums': {
      const text = auidToText(bytes);
      return type.args[0].find(([element]) => element === text)?.[1] ?? text;
    }
    case 'records': {
      if (type.auid === AUID_TYPE) return auidToText(bytes);
      // A copy, while other byte values returned here are views of the bytes passed in.
      if (type.auid === MOB_ID_TYPE) return bytes.slice(0, MOB_ID_SIZE);
      // Moves on by each member's size, so members must be decoded in the type's order: a Rational
      // takes bytes 0 to 4, then 4 to 8.
      let offset = 0;
      return Object.fromEntries(type.args[0].map(([member, memberType]) => {
        const size = aafValueSize(memberType);
        offset += size;
        return [member, decodeAafValue(memberType, bytes.subarray(offset - size, offset))];
      }));
    }
    case 'fixed_arrays': {
      const [elementType, count] = type.args;
      // The fixed count yields short or empty pieces where bytes are missing, and integers then
      // fail. Without a count, as for the variable arrays below, an incomplete last piece is left
      // out.
      return piecesOf(bytes, aafValueSize(elementType), count).map((piece) => decodeAafValue(elementType, piece));
    }
    case 'var_arrays':
    case 'sets': {
      if (holdsTexts(type.args[0])) return decodeTexts(bytes);
      const size = aafValueSize(type.args[0]);
      return size > 0 ? piecesOf(bytes, size).map((piece) => decodeAafValue(type.args[0], piece)) : bytes;
    }
    case 'strings': {
      if (aafModel.type(type.args[0]).cat === 'chars') return decodeWideText(bytes);
      const end = bytes.indexOf(0);
      return new TextDecoder().decode(end < 0 ? bytes : bytes.subarray(0, end));
    }
    case 'indirects': {
      const value = bytes.subarray(17);
      const valueType = auidToText(bytes.subarray(1, 17));
      // A value that can't be decoded keeps its raw bytes beside its type, so one bad value
      // doesn't make the whole property unreadable.
      try {
        return { type: valueType, value: decodeAafValue(valueType, value) };
      } catch {
        return { type: valueType, value };
      }
    }
    default: return bytes;
  }
}
