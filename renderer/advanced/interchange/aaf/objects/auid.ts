/**
 * AUIDs, the 16-byte identifiers of everything that AAF defines, and MobIDs, the 32 bytes that name a mob. As text an AUID
 * has five groups of lower-case digits.
 */

/** Where the bytes of an AUID's text stand in a file: the first three groups are little-endian numbers. */
const PLACES = [3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15];

/** The beginning of every MobID that is made here: a label, the length and an instance number of 0. */
const MOB_ID_HEAD = [0x06, 0x0a, 0x2b, 0x34, 0x01, 0x01, 0x01, 0x05, 0x01, 0x01, 0x0f, 0x20, 0x13, 0, 0, 0];

function parseAuid(text: string): Uint8Array {
  const digits = text.trim().replace(/^urn:uuid:/i, '').replace(/[{}-]/g, '');
  if (!/^[0-9a-f]{32}$/i.test(digits)) throw new Error(`not an AUID: ${text}`);
  return Uint8Array.from(PLACES, (place) => Number.parseInt(digits.slice(2 * place, 2 * place + 2), 16));
}

/** Files name the same few hundred definitions thousands of times. */
const known = new Map<string, Uint8Array>();

/** Not to be changed: the same text gives the same bytes again. */
export function auidToBytes(text: string): Uint8Array {
  const bytes = known.get(text) ?? parseAuid(text);
  known.set(text, bytes);
  return bytes;
}

const hexByte = (byte: number): string => byte.toString(16).padStart(2, '0');

/** The text of the first 16 bytes; missing ones count as 0. */
export function auidToText(bytes: Uint8Array): string {
  const digits = PLACES.map((place) => hexByte(bytes[place] ?? 0)).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

export const newMobId = (): Uint8Array => Uint8Array.from([...MOB_ID_HEAD, ...parseAuid(crypto.randomUUID())]);

export const bytesEqual = (a: Uint8Array, b: Uint8Array): boolean => a.length === b.length && a.every((byte, i) => byte === b[i]);

/** A key by which mobs are found: their ids as text. */
export const mobKey = (id: Uint8Array): string => Array.from(id, hexByte).join('');
