import { expect, test } from 'vitest';
import { actionCentres, smoothPan } from './followAction';
import type { LumaFrame } from './pictures';

const [WIDTH, HEIGHT] = [240, 100];

/** A bright ball on a plain ground. */
function ball(x: number): LumaFrame {
  const data = new Uint8Array(WIDTH * HEIGHT).fill(60);
  for (let y = 40; y < 60; y++) data.fill(230, y * WIDTH + x - 10, y * WIDTH + x + 10);
  return { width: WIDTH, height: HEIGHT, data };
}

test('the centre lies where things move', () => {
  const centres = actionCentres([60, 64, 68, 200].map(ball));
  expect(centres[1]! * WIDTH).toBeCloseTo(62, -1);
  // Between where the ball was and where it is.
  expect(centres[3]! * WIDTH).toBeCloseTo(134, -1);
  expect(actionCentres([{ width: WIDTH, height: HEIGHT, data: new Uint8Array(WIDTH * HEIGHT) }])).toEqual([0.5]);
});

test('the pan follows calmly and keeps within the picture', () => {
  const visible = 0.6;
  const path = smoothPan([...Array.from({ length: 30 }, () => 0.1), ...Array.from({ length: 120 }, () => 0.95)], visible, 15);
  expect(path[0]).toBe(visible / 2);
  expect(Math.max(...path.map((place, i) => Math.abs(place - (path[i - 1] ?? place))))).toBeLessThan(0.04);
  expect(path.at(-1)).toBeGreaterThan(0.55);
  for (const place of path) expect(Math.abs(place - 0.5)).toBeLessThanOrEqual(0.5 - visible / 2);
  expect(smoothPan([0.5, 0.5, 0.5], 0.75)).toEqual([0.5, 0.5, 0.5]);
});
