/*
 * Checks the template tracker on frames whose content moves by known amounts, so the expected
 * place is the rectangle's middle plus that movement. Most frames come from the rendered landscape
 * with fresh grain; a plain wall and a black frame stand for targets that are ambiguous or gone.
 */
import { expect, test } from 'vitest';
import { STILL } from './motion';
import { brightnessOf, lumaFrame } from './pictures';
import { filmed } from './testScene';
import { trackTemplate, unitNormalise } from './trackTemplate';

const [WIDTH, HEIGHT] = [240, 136];
const frameAt = (dx: number, dy: number) => lumaFrame(brightnessOf(filmed(WIDTH, HEIGHT, { ...STILL, dx, dy }, 12, dx), WIDTH, HEIGHT));

// The sizes take different ways through the tracker: 4 by 4 is raised to 8 by 8, 40 by 50 is
// halved once, and 240 by 136 is halved three times before the search begins.
test.each([
  ['of 4 pixels', { x: 90, y: 60, w: 4, h: 4 }, 1.5, 2],
  ['of a face', { x: 110, y: 60, w: 40, h: 50 }, 3, 0.25],
  ['as large as the frame', { x: 120, y: 68, w: 240, h: 136 }, 3, 0.25],
])('a rectangle %s is followed', (_, rectangle, speed, error) => {
  const ways = Array.from({ length: 8 }, (_step, t) => [speed * t, 0.6 * t] as const);
  const points = trackTemplate(ways.map(([dx, dy]) => frameAt(dx, dy)), rectangle);
  expect(points[0]).toEqual({ x: rectangle.x, y: rectangle.y, confidence: 1 });
  for (const [t, [dx, dy]] of ways.entries()) {
    expect(Math.hypot(points[t]!.x - rectangle.x - dx, points[t]!.y - rectangle.y - dy)).toBeLessThan(error);
    expect(points[t]!.confidence).toBeGreaterThan(0.7);
  }
});

test('somebody who begins to run is followed, though each picture of a slow camera is shown four times', () => {
  const way = Array.from({ length: 7 }, (_, i) => 3 * i * i);
  // The four copies are one and the same object, by which the tracker knows a repeated picture.
  // Searching it again would find no movement and slow the expected speed before the next, larger
  // step.
  const shown = way.flatMap((dx) => Array<ReturnType<typeof frameAt>>(4).fill(frameAt(dx, 0)));
  const points = trackTemplate(shown, { x: 60, y: 60, w: 24, h: 30 });
  expect(Math.max(...points.map(({ x }, i) => Math.abs(x - 60 - way[Math.floor(i / 4)]!)))).toBeLessThan(2);
});

test('a target that is gone gets no confidence', () => {
  const gone = lumaFrame(brightnessOf(new Uint8ClampedArray(WIDTH * HEIGHT * 4), WIDTH, HEIGHT));
  const points = trackTemplate([frameAt(0, 0), frameAt(2, 0), gone], { x: 110, y: 60, w: 40, h: 50 });
  expect(points.map(({ confidence }) => confidence > 0.4)).toEqual([true, true, false]);
  // Equal values leave a length of 0 after the mean is taken away; the result must be zeros, not
  // NaN.
  expect([trackTemplate([], { x: 1, y: 1, w: 9, h: 9 }), [...unitNormalise(Float32Array.of(3, 3, 3))]]).toEqual([[], [0, 0, 0]]);
});

test('along a wall that is alike everywhere a target keeps its place, and beyond the frame it is lost', () => {
  const [width, height] = [120, 80];
  // A bright bar 19 columns wide with its middle at 50 + dx. All rows are alike, so only the
  // preference for near places keeps y at 40.
  const wall = (dx: number) => ({ width, height, data: Uint8Array.from({ length: width * height }, (_, i) => (i % width - dx > 40 && i % width - dx < 60 ? 220 : 20)) });
  const points = trackTemplate(Array.from({ length: 9 }, (_, i) => wall(10 * i)), { x: 50, y: 40, w: 40, h: 30 });
  expect(points.slice(0, 6).map(({ x, y }) => [Math.round(x), y])).toEqual([50, 60, 70, 80, 90, 100].map((x) => [x, 40]));
  // In the last picture the bar's middle would be at 130, beyond the width of 120, and what is
  // left is evenly dark.
  expect(points.at(-1)!.confidence).toBeLessThan(0.4);
});
