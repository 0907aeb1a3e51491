import fc from 'fast-check';
import { expect, test } from 'vitest';
import { SoundLevels } from './soundLevels';

test('the loudest moment of any stretch is found, also beyond the ends', () => {
  const levels = fc.array(fc.integer({ min: 1, max: 99 }), { minLength: 1, maxLength: 300 });
  fc.assert(fc.property(levels, fc.integer({ min: -20, max: 320 }), fc.nat(340), (list, from, length) => {
    const loudest = Math.max(0, ...list.slice(Math.max(0, from), Math.max(0, from + length)));
    expect(new SoundLevels(Float32Array.from(list)).between(from, from + length)).toBe(loudest);
  }));
});
