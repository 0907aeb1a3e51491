/// <reference lib="es2024.string" />

/**
 * How values cross the socket between the window and the main process. Plain JSON when nothing else is needed, else one
 * binary message: a 32-bit length, JSON with marks in it, then the bytes, each array at a multiple of eight.
 *
 * Records, lists, texts, numbers with NaN, infinities and negative zero, null, undefined and typed arrays survive.
 * Long texts travel as bytes: escaping a project's file of 40 MB and reading it again would cost a quarter of a second.
 */

/** A text that is at hand as UTF-8. It arrives as a text, without having been one here. */
export class TextBytes {
  constructor(readonly bytes: Uint8Array) {}
}

type ByteView = ArrayBufferView<ArrayBufferLike>;

const ALIGNMENT = 8;
/** Characters. */
const LONG_TEXT = 1 << 16;
/** A record with this key is a mark; a record of the caller's that has it travels inside a mark. */
const MARK = '$';

const VIEWS = {
  Uint8Array, Int8Array, Uint8ClampedArray, Uint16Array, Int16Array, Uint32Array, Int32Array, Float32Array, Float64Array,
} as const;
type ViewName = keyof typeof VIEWS;

type Mark =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'text'; start: number; length: number }
  | { $: 'record'; entries: Record<string, unknown> }
  | { $: 'bytes'; type: ViewName | 'ArrayBuffer'; start: number; length: number };

const aligned = (length: number) => Math.ceil(length / ALIGNMENT) * ALIGNMENT;

const isBytes = (value: object): value is ByteView | ArrayBuffer => ArrayBuffer.isView(value) || value instanceof ArrayBuffer;

/** Half a pair of surrogates can't be written as bytes. */
const isLongText = (value: unknown): value is string => typeof value === 'string' && value.length >= LONG_TEXT && value.isWellFormed();

function refuseForeign(value: object): void {
  if (value instanceof Map || value instanceof Set || value instanceof Date || value instanceof Promise) {
    throw new TypeError(`A ${value.constructor.name} cannot be sent between the window and the main process.`);
  }
}

/** Whether JSON alone carries the value unchanged. */
function isPlain(value: unknown): boolean {
  switch (typeof value) {
    case 'string':
      return !isLongText(value);
    case 'boolean':
      return true;
    case 'number':
      return Number.isFinite(value) && !Object.is(value, -0);
    case 'object':
      break;
    case 'undefined':
      return false;
    default:
      throw new TypeError(`A ${typeof value} cannot be sent between the window and the main process.`);
  }
  if (value === null) return true;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) if (!isPlain(value[i])) return false;
    return true;
  }
  if (isBytes(value) || value instanceof TextBytes) return false;
  refuseForeign(value);
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) if (key === MARK || !isPlain(record[key])) return false;
  return true;
}

function viewName(view: ByteView): ViewName {
  for (const name of Object.keys(VIEWS) as ViewName[]) if (view instanceof VIEWS[name]) return name;
  throw new TypeError(`A ${view.constructor.name} cannot be sent between the window and the main process.`);
}

/** Adds bytes to a message and answers where they begin. */
function put(bytes: Uint8Array, blobs: Uint8Array[], place: { end: number }): number {
  const start = place.end;
  blobs.push(bytes);
  place.end += aligned(bytes.length);
  return start;
}

/** Replaces what JSON cannot carry, or not quickly, by marks, and collects the bytes they name. */
function mark(value: unknown, blobs: Uint8Array[], place: { end: number }): unknown {
  if (value === undefined) return { $: 'undefined' } satisfies Mark;
  if (typeof value === 'number') {
    if (Number.isFinite(value) && !Object.is(value, -0)) return value;
    return { $: 'number', text: Object.is(value, -0) ? '-0' : String(value) } satisfies Mark;
  }
  if (value instanceof TextBytes || isLongText(value)) {
    const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value.bytes;
    return { $: 'text', start: put(bytes, blobs, place), length: bytes.length } satisfies Mark;
  }
  if (typeof value !== 'object' || value === null) return isPlain(value) ? value : null;
  if (Array.isArray(value)) return Array.from(value, (entry) => mark(entry, blobs, place));
  if (isBytes(value)) {
    const isView = ArrayBuffer.isView(value);
    const bytes = isView ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : new Uint8Array(value);
    return { $: 'bytes', type: isView ? viewName(value) : 'ArrayBuffer', start: put(bytes, blobs, place), length: bytes.length } satisfies Mark;
  }
  refuseForeign(value);
  const entries = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, mark(entry, blobs, place)]));
  return Object.hasOwn(value, MARK) ? { $: 'record', entries } satisfies Mark : entries;
}

export function encode(value: unknown): string | Uint8Array<ArrayBuffer> {
  if (isPlain(value)) return JSON.stringify(value);
  const blobs: Uint8Array[] = [];
  const place = { end: 0 };
  const json = new TextEncoder().encode(JSON.stringify(mark(value, blobs, place)));
  const first = aligned(4 + json.length);
  const message = new Uint8Array(first + place.end);
  new DataView(message.buffer).setUint32(0, json.length, true);
  message.set(json, 4);
  let at = first;
  for (const blob of blobs) {
    message.set(blob, at);
    at += aligned(blob.length);
  }
  return message;
}

function unmark(value: unknown, bytes: ArrayBuffer, first: number): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((entry) => unmark(entry, bytes, first));
  const unmarkAll = (record: object) => Object.fromEntries(
    Object.entries(record).map(([key, entry]) => [key, unmark(entry, bytes, first)]),
  );
  if (!Object.hasOwn(value, MARK)) return unmarkAll(value);
  const found = value as Mark;
  switch (found.$) {
    case 'undefined':
      return undefined;
    case 'number':
      return Number(found.text);
    case 'text':
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(new Uint8Array(bytes, first + found.start, found.length));
    case 'record':
      return unmarkAll(found.entries);
    case 'bytes': {
      const start = first + found.start;
      if (found.type === 'ArrayBuffer') return bytes.slice(start, start + found.length);
      const View = VIEWS[found.type];
      return new View(bytes, start, found.length / View.BYTES_PER_ELEMENT);
    }
  }
}

/** The value of a message. Typed arrays are views into `message` and keep it alive. */
export function decode(message: string | ArrayBuffer): unknown {
  if (typeof message === 'string') return JSON.parse(message);
  const length = new DataView(message).getUint32(0, true);
  const json = new TextDecoder().decode(new Uint8Array(message, 4, length));
  return unmark(JSON.parse(json), message, aligned(4 + length));
}
