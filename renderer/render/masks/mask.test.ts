/*
 * Checks that keyframed offsets shift mask points, that default points are not shared between
 * masks, and that coverage grows or shrinks by whole and partial pixels.
 */
import { expect, test } from 'vitest';
import { expandedMatte } from './expandedMatte';
import { createMask, maskPointsAt } from './mask';

test('a tracked mask moves with its keyframes', () => {
  const mask = createMask('ellipse', [[0.1, 0.2], [0.3, 0.4]]);
  expect(maskPointsAt(mask, 5)).toEqual([[0.1, 0.2], [0.3, 0.4]]);
  mask.keyframes = { offset: [
    { time: 0, value: [0, 0], interpolation: 'linear' }, { time: 10, value: [0.5], interpolation: 'linear' },
  ] };
  // Time 5 is halfway from 0 to 0.5, so x gains 0.25; the last keyframe gives no y, and y stays.
  expect(maskPointsAt(mask, 5)).toEqual([[0.35, 0.2], [0.55, 0.4]]);
  expect(maskPointsAt({ points: [[0, 0]], keyframes: { offset: [] } }, 5)).toEqual([[0, 0]]);
});

test('new masks share no points', () => {
  const [first, second] = [createMask('bezier'), createMask('bezier')];
  first.points[0]![0] = 9;
  expect(second.points[0]).toEqual([0.4, 0.35]);
  expect(second.points.length).toBe(5);
  expect(first.id).not.toBe(second.id);
});

/** A square of 4 × 4 in the middle of 10 × 10 pixels. */
const square = Uint8Array.from({ length: 100 }, (_, at) => (Math.abs(at % 10 - 4.5) < 2 && Math.abs(Math.floor(at / 10) - 4.5) < 2 ? 200 : 0));

// The part of a pixel left over blends: 1.5 takes one full step, then half of one, 0 + 200 × 0.5 =
// 100; -0.25 leaves 200 - 200 × 0.25 = 150 at the rim.
test.each([
  [0, [0, 0, 0, 200, 200, 200, 200, 0, 0, 0]], [1, [0, 0, 200, 200, 200, 200, 200, 200, 0, 0]],
  [-1, [0, 0, 0, 0, 200, 200, 0, 0, 0, 0]], [1.5, [0, 100, 200, 200, 200, 200, 200, 200, 100, 0]], [-0.25, [0, 0, 0, 150, 200, 200, 150, 0, 0, 0]],
  [9, Array.from({ length: 10 }, () => 200)], [-9, Array.from({ length: 10 }, () => 0)],
])('a matte expanded by %d pixels', (reach, middle) => {
  const shape = expandedMatte(square, 10, reach);
  expect([...shape.subarray(40, 50)]).toEqual(middle);
  // Column 4 crosses the square as row 4 does, so both directions must give the same values.
  expect([4, 14, 24, 34, 44, 54, 64, 74, 84, 94].map((at) => shape[at])).toEqual(middle);
});
