/*
 * Sends values through encode and valuesFrom without a socket between them, and compares what
 * comes out with what went in. Random values cover the breadth of the format, and the fixed cases
 * cover its edges: long texts, arrays that travel as messages of their own, views of part of a
 * buffer, and values that are refused.
 */
import { isDeepStrictEqual } from 'node:util';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { encode, TextBytes, valuesFrom } from './wire';

/** What arrives of values that one socket carries. */
function arrived(...values: unknown[]): unknown[] {
  const all: unknown[] = [];
  const take = valuesFrom((value) => all.push(value));
  // The copy gives each message a buffer of exactly its own size, as the decoder reads from the
  // buffer's first byte.
  for (const message of values.flatMap(encode)) take(typeof message === 'string' ? message : message.slice().buffer);
  return all;
}

const sent = (value: unknown): unknown => arrived(value)[0];

const bytes = fc.oneof(
  fc.uint8Array(), fc.int16Array(), fc.float32Array(), fc.float64Array(), fc.uint8Array().map((view) => view.slice().buffer),
);
/**
 * The key '$' also marks what JSON cannot carry, so records that have it must come back unchanged
 * too. Decoded records have the ordinary prototype, and the strict comparison would tell one
 * without it apart.
 */
const value = fc.letrec((tie) => ({
  any: fc.oneof(
    { maxDepth: 4 }, fc.string({ unit: 'binary' }), fc.double(), fc.boolean(), fc.constantFrom(null, undefined), bytes,
    fc.array(tie('any')), fc.dictionary(fc.oneof(fc.string(), fc.constantFrom('$', 'type', 'constructor')), tie('any'), { noNullPrototype: true }),
  ),
})).any;

test('records, lists, every number, undefined and typed arrays survive the way', () => {
  fc.assert(fc.property(value, (given) => isDeepStrictEqual(sent(given), given)), { numRuns: 500 });
});

// Both texts pass 65,536 characters (130,000 and 140,000). The first travels as bytes and must
// keep its leading byte order mark; the second cannot be written as UTF-8 and stays in the JSON.
test.each(['\uFEFF“Straße” 😀\n', 'half a pair: \uD83D'])('a text as long as a film’s arrives as it was: %j', (part) => {
  const text = part.repeat(10_000);
  expect(sent({ text, path: null }) as object).toEqual({ text, path: null });
  expect(sent(text)).toBe(text);
});

test('a text that is at hand as bytes arrives as a text', () => {
  expect(sent({ text: new TextBytes(new TextEncoder().encode('“Straße” 😀')), path: null })).toEqual({ text: '“Straße” 😀', path: null });
});

test('pictures, and what is said between them, arrive whole and in their order', () => {
  const picture = Float32Array.from({ length: 100_000 }, (_, at) => at);
  // The first value takes three messages: picture and part follow on their own, while the 12 bytes
  // of few lie behind the JSON.
  const values = [{ picture, part: picture.subarray(3, 50_000), few: picture.subarray(0, 3) }, 'next', [picture.buffer, undefined], { last: -0 }];
  expect(arrived(...values)).toEqual(values);
});

test('a view of part of a buffer sends only its part', () => {
  const part = new Float32Array([1, 2, 3, 4]).subarray(1, 3);
  expect(encode(part).map(({ length }) => length)).toEqual([expect.toSatisfy((length: number) => length < 150)]);
  // A small Buffer usually lies in a larger shared pool, and arrives as a plain Uint8Array of its
  // own three bytes.
  expect(sent([part, Buffer.from('abc')])).toEqual([new Float32Array([2, 3]), new Uint8Array([97, 98, 99])]);
});

test.each([[new Map()], [() => 1], [{ deep: [new Date()] }], [10n]])('%s is refused instead of arriving empty', (foreign) => {
  expect(() => encode(foreign)).toThrow('cannot be sent');
});
