/*
 * Checks the stabiliser against movements that are known beforehand. Some tests render a
 * landscape, turn it into motion frames and compare the motion found with the one asked for.
 * Others hand steadyPath an invented camera path and judge the result by its jerk and by where the
 * frame's corners land. The last test runs both halves together through analyseShake.
 */
import { expect, test } from 'vitest';
import { motionBetween } from './cameraMotion';
import type { Motion } from './motion';
import { STILL } from './motion';
import { brightnessOf, lumaFrame, motionFrame } from './pictures';
import { analyseShake, correctionAt, defaultStabiliseOptions, steadyPath } from './stabilise';
import { filmed } from './testScene';

const [WIDTH, HEIGHT] = [320, 180];
/**
 * Grain of up to 5 levels either way stays with the pixel, not with the landscape. Shots with the
 * same seed would share it and so speak for a camera at rest; different seeds prevent that.
 */
const shot = (motion: Partial<Motion>, seed = 0) =>
  motionFrame(brightnessOf(filmed(WIDTH, HEIGHT, { ...STILL, ...motion }, 10, seed), WIDTH, HEIGHT));

test('brightness counts green most', () => {
  // A white and a pure green pixel: 182 of 255 means that green alone makes up about 0.71 of the
  // brightness.
  expect([...lumaFrame(brightnessOf([255, 255, 255, 255, 0, 255, 0, 255], 2, 1)).data]).toEqual([255, 182]);
});

test.each<Partial<Motion>>([
  {}, { dx: 0.3, dy: -0.4 }, { dx: 20.2, dy: 11 }, { dx: 1, dy: 2, rotation: 0.02 }, { dx: -3, rotation: -0.01, scale: 1.01 },
])('the camera’s motion %j is found through noise', (motion) => {
  const found = motionBetween(shot({}, 1), shot(motion, 2), 'position-scale-rotation');
  const { dx, dy, rotation, scale } = { ...STILL, ...motion };
  expect(Math.hypot(found.dx - dx, found.dy - dy)).toBeLessThan(0.06);
  // At the picture's edge a tenth of a pixel.
  expect(Math.abs(found.rotation - rotation) + Math.abs(found.scale - scale)).toBeLessThan(6e-4);
});

test('a cut, an empty picture and what moves alone are no movement of the camera', () => {
  // The landscape moves by more than the picture's 320 by 180 pixels, so the two shots have no
  // part of it in common.
  const other = shot({ dx: 700, dy: -600 });
  const empty = motionFrame(brightnessOf(new Uint8ClampedArray(WIDTH * HEIGHT * 4), WIDTH, HEIGHT));
  expect(motionBetween(shot({}), other, 'position-scale-rotation')).toEqual(STILL);
  expect(motionBetween(empty, empty, 'position-scale-rotation')).toEqual(STILL);
  const passing = shot({}, 2);
  // A bright square of 80 by 80 pixels, a ninth of the picture, stands in the second shot alone.
  // The rest, which hasn't moved, must decide.
  for (let y = 60; y < 140; y++) passing.data.fill(240, y * WIDTH + 100, y * WIDTH + 180);
  const found = motionBetween(shot({}, 1), passing, 'position-scale-rotation');
  expect(Math.hypot(found.dx, found.dy)).toBeLessThan(0.1);
});

test('a flickering film moves as a steady one does', () => {
  const bright = brightnessOf(filmed(WIDTH, HEIGHT, { ...STILL, dx: 3, dy: -2 }, 10, 2), WIDTH, HEIGHT);
  const found = motionBetween(shot({}, 1), motionFrame({ ...bright, data: bright.data.map((value) => 1.05 * value + 20) }), 'position-scale-rotation');
  expect(Math.hypot(found.dx - 3, found.dy + 2)).toBeLessThan(0.06);
  expect(Math.abs(found.rotation) + Math.abs(found.scale - 1)).toBeLessThan(6e-4);
});

test('a landscape moves with its horizon, also where that crosses the middle of the picture', () => {
  const seen = (dy: number) => {
    const land = brightnessOf(filmed(WIDTH, HEIGHT, { ...STILL, dy }), WIDTH, HEIGHT);
    // The edge between bright sky and dark land lies at row 88 for -2 and at row 92 for 2, hence
    // the 4 expected below.
    return motionFrame({ ...land, data: land.data.map((value, i) => (i < (HEIGHT / 2 + dy) * WIDTH ? 230 + value / 10 : value / 2)) });
  };
  expect(motionBetween(seen(-2), seen(2), 'position-scale-rotation').dy).toBeCloseTo(4, 0);
});

/** A shot from an unsteady hand that pans by `speed` pixels a picture in its second half. */
const handheld = (length: number, speed: number): Motion[] => Array.from({ length }, (_, t) => ({
  dx: speed * Math.max(0, t - length / 2) + 2 * Math.sin(t * 1.3) + Math.sin(t * 2.9), dy: 2 * Math.cos(t * 1.7), rotation: 0.004 * Math.sin(t * 1.1), scale: 1,
}));

/** How much the speed of a path changes on average, in pixels a picture. */
function jerk(path: readonly Motion[]): number {
  // Second difference of three neighbouring places: a dx of 0, 1, 3 gives 3 - 2 + 0 = 1, an even
  // pan gives 0. With fewer than three places the mean would be 0 / 0.
  const changes = path.slice(2).map(({ dx, dy }, i) => Math.hypot(dx - 2 * path[i + 1]!.dx + path[i]!.dx, dy - 2 * path[i + 1]!.dy + path[i]!.dy));
  return changes.reduce((sum, change) => sum + change, 0) / changes.length;
}

const size = { width: WIDTH, height: HEIGHT };

test.each([
  ['held in one place', 0, 0.1], ['in a slow pan', 0.5, 0.1], ['in a pan too fast to hold still', 9, 0.35],
])('a shot %s runs smoothly and never shows an edge', (_, speed, left) => {
  const path = handheld(240, speed);
  const analysis = steadyPath(path, size, defaultStabiliseOptions);
  const steadied = path.map(({ dx, dy, ...place }, t) => ({ ...place, dx: dx + analysis.corrections[t]!.dx, dy: dy + analysis.corrections[t]!.dy }));
  // Growth by a tenth leaves 16 pixels to either side. The fast pan's smooth path strays further
  // than that and is drawn closer to the camera's, so that case may keep more of its jerk.
  expect(jerk(steadied)).toBeLessThan(left * jerk(path));
  expect(analysis.autoScale).toBeLessThanOrEqual(1.1);
  for (const t of path.keys()) {
    const { offsetX, offsetY, rotation, scale } = correctionAt(analysis, t);
    for (const [x, y] of [[-1, -1], [1, -1], [1, 1], [-1, 1]] as const) {
      // The frame's corner, seen from the moved picture's middle.
      const [fromX, fromY] = [(x / 2 - offsetX) * WIDTH, (y / 2 - offsetY) * HEIGHT];
      // Undoes the correction to find the picture point that shows at this corner. Shifted by 16
      // pixels and grown by 1.1, the corner at -160 shows -176 / 1.1 = -160, just on the edge.
      const [cos, sin] = [Math.cos(rotation) / scale, Math.sin(rotation) / scale];
      expect(Math.abs(cos * fromX + sin * fromY)).toBeLessThan(WIDTH / 2 + 0.01);
      expect(Math.abs(cos * fromY - sin * fromX)).toBeLessThan(HEIGHT / 2 + 0.01);
    }
  }
});

test('without growth the picture keeps its size, and places outside the run take the nearest', () => {
  for (const framing of ['stabilize-only', 'stabilize-crop'] as const) {
    expect(steadyPath(handheld(30, 3), size, { ...defaultStabiliseOptions, framing }).autoScale).toBe(1);
  }
  expect(analyseShake([shot({})])).toEqual({ corrections: [STILL], autoScale: 1, maxShift: 0, ...size });
  const analysis = steadyPath(handheld(10, 0), size, { ...defaultStabiliseOptions, method: 'position' });
  // 7.6 is rounded to 8, and -3 is held at the first picture.
  expect([correctionAt(analysis, 7.6), correctionAt(analysis, -3)]).toEqual([correctionAt(analysis, 8), correctionAt(analysis, 0)]);
  expect(analysis.corrections.every(({ rotation, scale }) => rotation === 0 && scale === 1)).toBe(true);
});

test('frames shaken by known offsets are moved back', () => {
  const offsets = Array.from({ length: 24 }, (_, t) => ({ dx: 4 * Math.sin(t * 2.1), dy: 3 * Math.cos(t * 1.7) }));
  const { corrections } = analyseShake(offsets.map((offset, t) => shot(offset, t)));
  // A constant distance between the measured path and these offsets drops out of jerk, so only
  // their course has to agree.
  const still = corrections.map(({ dx, dy }, t) => ({ ...STILL, dx: dx + offsets[t]!.dx, dy: dy + offsets[t]!.dy }));
  expect(jerk(still)).toBeLessThan(0.15 * jerk(offsets.map((offset) => ({ ...STILL, ...offset }))));
});
