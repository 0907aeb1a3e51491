import { isDeepStrictEqual } from 'node:util';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { decode, encode, TextBytes } from './wire';

/** As the socket hands it over. */
function sent(value: unknown): unknown {
  const message = encode(value);
  return decode(typeof message === 'string' ? message : message.slice().buffer);
}

const bytes = fc.oneof(
  fc.uint8Array(), fc.int16Array(), fc.float32Array(), fc.float64Array(), fc.uint8Array().map((view) => view.slice().buffer),
);
const value = fc.letrec((tie) => ({
  any: fc.oneof(
    { maxDepth: 4 }, fc.string({ unit: 'binary' }), fc.double(), fc.boolean(), fc.constantFrom(null, undefined), bytes,
    fc.array(tie('any')), fc.dictionary(fc.oneof(fc.string(), fc.constantFrom('$', 'type', 'constructor')), tie('any'), { noNullPrototype: true }),
  ),
})).any;

test('records, lists, every number, undefined and typed arrays survive the way', () => {
  fc.assert(fc.property(value, (given) => isDeepStrictEqual(sent(given), given)), { numRuns: 500 });
});

test.each(['\uFEFF“Straße” 😀\n', 'half a pair: \uD83D'])('a text as long as a film’s arrives as it was: %j', (part) => {
  const text = part.repeat(10_000);
  expect(sent({ text, path: null }) as object).toEqual({ text, path: null });
  expect(sent(text)).toBe(text);
});

test('a text that is at hand as bytes arrives as a text', () => {
  expect(sent({ text: new TextBytes(new TextEncoder().encode('“Straße” 😀')), path: null })).toEqual({ text: '“Straße” 😀', path: null });
});

test('a view of part of a buffer sends only its part', () => {
  const part = new Float32Array([1, 2, 3, 4]).subarray(1, 3);
  expect((encode(part) as Uint8Array).length).toBeLessThan(100);
  expect(sent([part, Buffer.from('abc')])).toEqual([new Float32Array([2, 3]), new Uint8Array([97, 98, 99])]);
});

test.each([[new Map()], [() => 1], [{ deep: [new Date()] }], [10n]])('%s is refused instead of arriving empty', (foreign) => {
  expect(() => encode(foreign)).toThrow('cannot be sent');
});
