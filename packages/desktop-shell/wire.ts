/// <reference lib="es2024.string" />

/**
 * How values cross the socket between the window and the main process. Plain JSON when nothing else is needed, else a
 * binary message: the length of the JSON and the number of messages that follow, both in 32 bits, JSON with marks in it,
 * then the bytes, each array at a multiple of eight. Long arrays follow as messages of their own: to copy them into one
 * would take as long as the way.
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
const HEADER_BYTES = 8;
/** Bytes of an array, or characters of a text. */
const LONG = 1 << 16;
/** A record with this key is a mark; a record of the caller's that has it travels inside a mark. */
const MARK = '$';

const VIEWS = {
  Uint8Array, Int8Array, Uint8ClampedArray, Uint16Array, Int16Array, Uint32Array, Int32Array, Float32Array, Float64Array,
} as const;
type ViewName = keyof typeof VIEWS;

/** Where an array lies: in which message, counted from the first, and there after its JSON. */
interface Place {
  message: number;
  start: number;
  length: number;
}

type Mark =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'text'; place: Place }
  | { $: 'record'; entries: Record<string, unknown> }
  | { $: 'bytes'; type: ViewName | 'ArrayBuffer'; place: Place };

const aligned = (length: number) => Math.ceil(length / ALIGNMENT) * ALIGNMENT;

const isBytes = (value: object): value is ByteView | ArrayBuffer => ArrayBuffer.isView(value) || value instanceof ArrayBuffer;

/** Half a pair of surrogates can't be written as bytes. */
const isLongText = (value: unknown): value is string => typeof value === 'string' && value.length >= LONG && value.isWellFormed();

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

/** The arrays of a value. */
class Arrays {
  readonly short: Uint8Array[] = [];
  readonly long: Uint8Array<ArrayBuffer>[] = [];
  /** Where the short ones end. */
  end = 0;

  put(bytes: Uint8Array): Place {
    const { length } = bytes;
    if (length >= LONG) return { message: this.long.push(bytes as Uint8Array<ArrayBuffer>), start: 0, length };
    const start = this.end;
    this.short.push(bytes);
    this.end += aligned(length);
    return { message: 0, start, length };
  }
}

/** Replaces what JSON cannot carry, or not quickly, by marks, and collects the bytes they name. */
function mark(value: unknown, arrays: Arrays): unknown {
  if (value === undefined) return { $: 'undefined' } satisfies Mark;
  if (typeof value === 'number') {
    if (Number.isFinite(value) && !Object.is(value, -0)) return value;
    return { $: 'number', text: Object.is(value, -0) ? '-0' : String(value) } satisfies Mark;
  }
  if (value instanceof TextBytes || isLongText(value)) {
    const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value.bytes;
    return { $: 'text', place: arrays.put(bytes) } satisfies Mark;
  }
  if (typeof value !== 'object' || value === null) return isPlain(value) ? value : null;
  if (Array.isArray(value)) return Array.from(value, (entry) => mark(entry, arrays));
  if (isBytes(value)) {
    const isView = ArrayBuffer.isView(value);
    const bytes = isView ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : new Uint8Array(value);
    return { $: 'bytes', type: isView ? viewName(value) : 'ArrayBuffer', place: arrays.put(bytes) } satisfies Mark;
  }
  refuseForeign(value);
  const entries = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, mark(entry, arrays)]));
  return Object.hasOwn(value, MARK) ? { $: 'record', entries } satisfies Mark : entries;
}

/** The messages that carry a value. Long arrays among them are the caller's own, who leaves them alone until they are sent. */
export function encode(value: unknown): (string | Uint8Array<ArrayBuffer>)[] {
  if (isPlain(value)) return [JSON.stringify(value)];
  const arrays = new Arrays();
  const json = new TextEncoder().encode(JSON.stringify(mark(value, arrays)));
  let at = aligned(HEADER_BYTES + json.length);
  const message = new Uint8Array(at + arrays.end);
  new Uint32Array(message.buffer, 0, 2).set([json.length, arrays.long.length]);
  message.set(json, HEADER_BYTES);
  for (const bytes of arrays.short) {
    message.set(bytes, at);
    at += aligned(bytes.length);
  }
  return [message, ...arrays.long];
}

/** `bytesAt` answers the buffer and the offset of an array. */
function unmark(value: unknown, bytesAt: (place: Place) => [ArrayBuffer, number]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((entry) => unmark(entry, bytesAt));
  const unmarkAll = (record: object) => Object.fromEntries(
    Object.entries(record).map(([key, entry]) => [key, unmark(entry, bytesAt)]),
  );
  if (!Object.hasOwn(value, MARK)) return unmarkAll(value);
  const found = value as Mark;
  switch (found.$) {
    case 'undefined':
      return undefined;
    case 'number':
      return Number(found.text);
    case 'text':
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(new Uint8Array(...bytesAt(found.place), found.place.length));
    case 'record':
      return unmarkAll(found.entries);
    case 'bytes': {
      const [buffer, start] = bytesAt(found.place);
      const { length } = found.place;
      if (found.type === 'ArrayBuffer') return length === buffer.byteLength ? buffer : buffer.slice(start, start + length);
      const View = VIEWS[found.type];
      return new View(buffer, start, length / View.BYTES_PER_ELEMENT);
    }
  }
}

function decode(messages: readonly ArrayBuffer[]): unknown {
  const first = messages[0]!;
  const length = new Uint32Array(first, 0, 1)[0]!;
  const arrays = aligned(HEADER_BYTES + length);
  const json = new TextDecoder().decode(new Uint8Array(first, HEADER_BYTES, length));
  return unmark(JSON.parse(json), ({ message, start }) => [messages[message]!, message === 0 ? arrays + start : start]);
}

/** Puts the messages of one socket together again. Typed arrays are views into them and keep them alive. */
export function valuesFrom(take: (value: unknown) => void): (message: string | ArrayBuffer) => void {
  let messages: ArrayBuffer[] = [];
  return (message) => {
    if (typeof message === 'string') return void take(JSON.parse(message));
    messages.push(message);
    if (messages.length <= new Uint32Array(messages[0]!, 0, 2)[1]!) return;
    const whole = messages;
    messages = [];
    take(decode(whole));
  };
}
