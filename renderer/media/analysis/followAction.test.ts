/*
 * Checks on drawn pictures that the centre found for each one stays near what moves, whatever
 * detail or camera motion surrounds it, and that a pan led by such centres is slow and bounded.
 * Neighbouring pictures go through activityOf in pairs, then all results together through
 * actionCentres, while smoothPan is fed plain numbers.
 */
import { expect, test } from 'vitest';
import { actionCentres, activityOf, smoothPan } from './followAction';
import { STILL } from './motion';
import type { MotionFrame } from './pictures';
import { brightnessOf, motionFrame } from './pictures';
import { filmed } from './testScene';

const [WIDTH, HEIGHT] = [240, 100];
/** The width that a frame shows. */
const VISIBLE = 0.32;

/** A bright ball in front of a fence that begins somewhere and reaches to the right edge. */
function scene(ball?: number, fence = 0): MotionFrame {
  // WIDTH is a multiple of 6, so the stripes stand upright, three pixels bright and three dark.
  const data = Float32Array.from({ length: WIDTH * HEIGHT }, (_, i) => (i > WIDTH * 70 && i % WIDTH >= fence && i % 6 < 3 ? 110 : 60));
  for (let y = 20; ball !== undefined && y < 50; y++) data.fill(230, y * WIDTH + ball - 12, y * WIDTH + ball + 12);
  return motionFrame({ width: WIDTH, height: HEIGHT, data });
}

/**
 * The first picture has none before it and is compared with itself, so nothing counts as changed
 * there.
 */
const centresOf = (frames: readonly MotionFrame[]) =>
  actionCentres(frames.map((frame, i) => activityOf(frame, frames[i - 1] ?? frame)), VISIBLE);

test.each([0, 120, 160])('what moves is found in front of a background full of detail, also where that begins at %i', (fence) => {
  // Rests at 40 up to picture 10, moves to 160 by picture 50, then rests again.
  const balls = Array.from({ length: 60 }, (_, t) => 40 + 3 * Math.max(0, Math.min(40, t - 10)));
  for (const [t, centre] of centresOf(balls.map((ball) => scene(ball, fence))).entries()) {
    expect(Math.abs(centre - balls[t]! / WIDTH)).toBeLessThan(0.12);
  }
});

test.each([0, 3, -3])('who moves is found by a hand-held camera that pans by %i pixels a picture', (pan) => {
  const centres = centresOf(Array.from({ length: 30 }, (_, t) => {
    const picture = brightnessOf(filmed(WIDTH, HEIGHT, { ...STILL, dx: pan * t + 2 * Math.sin(2 * t), dy: 2 * Math.cos(3 * t) }), WIDTH, HEIGHT);
    // Drawn over the finished picture, so the figure stays near column 200 while the background
    // slides behind it.
    for (let y = 50; y < 90; y++) picture.data.fill(y % 8 < 4 ? 150 : 90, y * WIDTH + 190 + t % 3, y * WIDTH + 210 + t % 3);
    return motionFrame(picture);
  }));
  for (const centre of centres) expect(Math.abs(centre - 200 / WIDTH)).toBeLessThan(0.1);
});

test('where nothing is going on, the middle is looked at', () => {
  const plain = { width: WIDTH, height: HEIGHT, data: new Float32Array(WIDTH * HEIGHT) };
  // One digit allows a distance of less than 0.05.
  for (const centre of centresOf([plain, plain, scene(), scene()])) expect(centre).toBeCloseTo(0.5, 1);
  expect(centresOf([])).toEqual([]);
});

test('the pan follows calmly and keeps within the picture', () => {
  const centres = [...Array.from({ length: 30 }, () => 0.1), ...Array.from({ length: 120 }, () => 0.95)];
  const path = smoothPan(centres, 0.6, 15);
  // The frame's middle can't go below 0.6 / 2, so 0.1 is raised to 0.3.
  expect(path[0]).toBe(0.3);
  expect(Math.max(...path.map((place, i) => Math.abs(place - (path[i - 1] ?? place))))).toBeLessThan(0.05);
  expect(path.at(-1)).toBeGreaterThan(0.55);
  for (const place of path) expect(Math.abs(place - 0.5)).toBeLessThanOrEqual(0.2);
  expect(smoothPan([0.5, 0.5, 0.5], 0.75)).toEqual([0.5, 0.5, 0.5]);
  // A picture that is hardly wider than its frame.
  expect(smoothPan(centres, 0.76, 15).at(-1)).toBeCloseTo(0.62);
});
