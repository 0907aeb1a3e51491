import { expect, test } from 'vitest';
import { expandedMatte } from './expandedMatte';
import { createMask, maskPointsAt, movedMask } from './mask';

test('a tracked mask moves with its keyframes', () => {
  const mask = createMask('ellipse', [[0.1, 0.2], [0.3, 0.4]]);
  expect(maskPointsAt(mask, 5)).toEqual([[0.1, 0.2], [0.3, 0.4]]);
  mask.keyframes = { offset: [
    { time: 0, value: [0, 0], interpolation: 'linear' }, { time: 10, value: [0.5], interpolation: 'linear' },
  ] };
  expect(maskPointsAt(mask, 5)).toEqual([[0.35, 0.2], [0.55, 0.4]]);
  expect(maskPointsAt({ points: [[0, 0]], keyframes: { offset: [] } }, 5)).toEqual([[0, 0]]);
});

test('a mask that is put elsewhere where it follows nothing keeps the ways that it went before', () => {
  // It follows a singer from the fifth frame to the twentieth, where another camera is chosen.
  const mask = createMask('ellipse', [[0, 0], [1, 1]]);
  mask.keyframes = { offset: [{ time: 5, value: [0, 0], interpolation: 'linear' }, { time: 20, value: [3, 0], interpolation: 'linear' }] };
  const seen = () => [0, 4, 5, 10, 20, 24, 25, 30].map((time) => maskPointsAt(mask, time)[0]![0]);
  const move = (time: number, by: number) => Object.assign(mask, movedMask(mask, time, [by, 0]));
  expect(seen()).toEqual([0, 0, 0, 1, 3, 3, 3, 3]);
  move(25, 2);
  expect(seen()).toEqual([0, 0, 0, 1, 3, 3, 5, 5]);
  move(25, 1);
  expect(seen()).toEqual([0, 0, 0, 1, 3, 3, 6, 6]);
  move(4, -7);
  expect(seen()).toEqual([-7, -7, 0, 1, 3, 3, 6, 6]);
  move(10, 10);
  expect(seen()).toEqual([-7, -7, 10, 11, 13, 13, 6, 6]);
  expect(mask.points[0]).toEqual([0, 0]);
  // One that follows all the time moves as a whole, and so does one that stands still.
  const whole = { points: mask.points, keyframes: { offset: mask.keyframes.offset!.slice(1, 3) } };
  for (const keyframes of [whole.keyframes, undefined]) expect(movedMask({ ...whole, keyframes }, 10, [1, 0])).toEqual({ points: [[1, 0], [2, 1]] });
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

test.each([
  [0, [0, 0, 0, 200, 200, 200, 200, 0, 0, 0]], [1, [0, 0, 200, 200, 200, 200, 200, 200, 0, 0]],
  [-1, [0, 0, 0, 0, 200, 200, 0, 0, 0, 0]], [1.5, [0, 100, 200, 200, 200, 200, 200, 200, 100, 0]], [-0.25, [0, 0, 0, 150, 200, 200, 150, 0, 0, 0]],
  [9, Array.from({ length: 10 }, () => 200)], [-9, Array.from({ length: 10 }, () => 0)],
])('a matte expanded by %d pixels', (reach, middle) => {
  const shape = expandedMatte(square, 10, reach);
  expect([...shape.subarray(40, 50)]).toEqual(middle);
  expect([4, 14, 24, 34, 44, 54, 64, 74, 84, 94].map((at) => shape[at])).toEqual(middle);
});
