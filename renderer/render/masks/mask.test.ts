import { expect, test } from 'vitest';
import { createMask, maskPointsAt } from './mask';

test('a tracked mask moves with its keyframes', () => {
  const mask = createMask('ellipse', [[0.1, 0.2], [0.3, 0.4]]);
  expect(maskPointsAt(mask, 5)).toEqual([[0.1, 0.2], [0.3, 0.4]]);
  mask.keyframes = { offset: [
    { time: 0, value: [0, 0], interpolation: 'linear' }, { time: 10, value: [0.5], interpolation: 'linear' },
  ] };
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
