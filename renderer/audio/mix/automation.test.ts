/*
 * Checks that thinning drops points along straight lines without moving the level noticeably,
 * first on a fixed fader movement, then on random ones.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Keyframe } from '../../../src/core/model/animation';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';
import { thinnedPoints } from './automation';

const pointsOf = (values: readonly number[]): Keyframe[] => values.map((value, time) => ({ time, value, interpolation: 'linear' }));

test('a fader that was moved evenly, held and moved back leaves four points, and others stay', () => {
  const values = Array.from({ length: 100 }, (_, frame) => -Math.min(frame, 30, 99 - frame));
  // The level falls to -30 at frame 30, holds until 69 and is back at 0 by 99: two ends and two
  // corners.
  expect(thinnedPoints(pointsOf(values), 0, 99).map(({ time }) => time)).toEqual([0, 30, 69, 99]);
  // Only 21 to 24 go; 18, 19, 26 and 27 lie outside the thinned span and stay, though on the same
  // line.
  expect(thinnedPoints(pointsOf(values), 20, 25).map(({ time }) => time).slice(18, 24)).toEqual([18, 19, 20, 25, 26, 27]);
});

test('nobody hears what was left out', () => {
  fc.assert(fc.property(fc.array(fc.double({ min: -60, max: 6, noNaN: true }), { minLength: 1, maxLength: 60 }), fc.nat(5), (steps, slow) => {
    // Slow movements are nearly straight everywhere.
    const values = steps.map((_, at) => steps.slice(Math.max(0, at - slow * 4), at + 1).reduce((sum, step) => sum + step, 0) / (slow * 4 + 1));
    const kept = thinnedPoints(pointsOf(values), 0, values.length);
    // Thinning may stray by 0.1 dB; the rest is room for rounding.
    for (const [frame, value] of values.entries()) expect(Math.abs(Number(interpolateKeyframes(kept, frame)) - value)).toBeLessThan(0.1001);
  }));
});
