/*
 * Checks the arithmetic behind the eyedroppers and the automatic tone on plain numbers, without a
 * store or a page. The inputs are chosen so that each slider, key bound or curve point can be
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import { IDENTITY_CURVE } from '../../../../../src/core/color/curves';
import type { Rgb } from '../../../../../src/core/color/looks';
import { autoToneFromStats } from '../autoToneFromStats';
import { pickCurvePoint } from './curvePoint';
import { adjustHslKey, hslKeyFromPixel } from './hslKey';
import { whiteBalanceFromPixel } from './whiteBalance';

test.each<[what: string, color: Rgb]>([
  ['warm', [0.6, 0.5, 0.4]], ['cold', [0.42, 0.5, 0.58]], ['green', [0.5, 0.55, 0.5]], ['magenta', [0.5, 0.46, 0.51]],
])('one click turns a %s grey into a true one', (_, color) => {
  const { temperature, tint } = whiteBalanceFromPixel(color);
  // Applies the result as a grade would. Warm grey gives temperature -57 and tint -33, which bring
  // 0.6, 0.5 and 0.4 all to about 0.48.
  const [red, green, blue] = [color[0] * (1 + 0.0035 * temperature), color[1] * (1 + 0.0012 * tint), color[2] * (1 - 0.0035 * temperature)];
  expect(Math.max(red, green, blue) - Math.min(red, green, blue)).toBeLessThan(0.004);
});

test('what the sliders can’t reach is balanced as far as they go, and black not at all', () => {
  // Temperature would need about -234 and stops at -100. That leaves red at 0.65 and blue at
  // 0.135, and a tint of -16 takes green to their mean, about 0.39.
  expect(whiteBalanceFromPixel([1, 0.4, 0.1])).toEqual({ temperature: -100, tint: -16 });
  expect(whiteBalanceFromPixel([0.2, 0.8, 0.2])).toEqual({ temperature: 0, tint: -100 });
  expect(whiteBalanceFromPixel([0, 0, 0])).toEqual({ temperature: 0, tint: 0 });
});

const key = (keyHueLow: number, keyHueHigh: number) => ({ keyHueLow, keyHueHigh, keySatLow: 40, keySatHigh: 60, keyLumaLow: 40, keyLumaHigh: 60 });
/** Of a hue in degrees, half saturated, half bright. */
const colorOf = (hue: number): Rgb => [0, 8, 4].map((turn) => {
  // The usual way from HSL to RGB, with saturation and lightness fixed at a half: channels run
  // from 0.25 to 0.75, and hue 0 gives 0.75, 0.25, 0.25.
  const k = (turn + hue / 30) % 12;
  return 0.5 - 0.25 * Math.max(-1, Math.min(k - 3, 9 - k, 1));
}) as Rgb;
const hues = ({ keyHueLow, keyHueHigh }: { keyHueLow: number; keyHueHigh: number }) => [Math.round(keyHueLow), Math.round(keyHueHigh)];

test('a key around a colour may run through red', () => {
  // 10 - 20 wraps to 350, so the low bound lies above the high one and the key runs through 0°.
  expect(hues(hslKeyFromPixel(colorOf(10)))).toEqual([350, 30]);
  expect(hslKeyFromPixel([0.5, 0.5, 0.5])).toMatchObject({ keySatLow: 0, keySatHigh: 25, keyLumaLow: 25, keyLumaHigh: 75 });
});

// The nearer bound moves 2° past the hue: 10 lies 10° below 20, so the low bound becomes 8. In the
// last gap, from 8 to 12, hue 10 is 2° from both ends; the margin closes the gap and the key
// becomes the whole circle.
test.each([
  ['inside', [20, 60], 30, [20, 60]],
  ['below', [20, 60], 10, [8, 60]],
  ['above', [20, 60], 80, [20, 82]],
  ['below, through 0°', [20, 60], 350, [348, 60]],
  ['in the whole circle', [0, 360], 200, [0, 360]],
  ['in the last gap', [12, 8], 10, [0, 360]],
])('a colour that lies %s of a key is inside afterwards', (_, before, hue, after) => {
  expect(hues(adjustHslKey(key(before[0]!, before[1]!), colorOf(hue), 'add'))).toEqual(after);
});

test('a colour leaves the key by the nearer bound of its saturation', () => {
  // Saturation 45 is 5 from the low bound and 15 from the high one, so the low bound moves to 45 +
  // 5. The second colour, at 54, is nearer to 60 and brings the high bound down to 49.
  const pale: Rgb = [0.725, 0.275, 0.275];
  const changed = adjustHslKey(key(0, 90), pale, 'subtract');
  expect(changed).toMatchObject({ ...key(0, 90), keySatLow: expect.closeTo(50, 3) as number });
  expect(adjustHslKey(key(0, 90), [0.77, 0.23, 0.23], 'subtract')).toMatchObject({ keySatLow: 40, keySatHigh: expect.closeTo(49, 3) as number });
});

// Points beyond the pick go, and so do those already at the picked end's value: in the third case
// (0.5, 1) would otherwise keep everything from 0.5 on white.
test.each([
  [[0, 0, 0.5, 0.6, 0.9, 0.8, 1, 1], 0.8, 'white', [0, 0, 0.5, 0.6, 0.8, 1]],
  [[0, 0, 0.5, 0.6, 1, 1], 0.2, 'black', [0.2, 0, 0.5, 0.6, 1, 1]],
  [[0, 0, 0.5, 1], 0.8, 'white', [0, 0, 0.8, 1]],
  [[0.5, 0, 1, 1], 0.2, 'black', [0.2, 0, 1, 1]],
  [[0, 0, 1, 1], 0, 'white', [0, 1]],
  [[0, 0, 1, 1], 1, 'black', [1, 0]],
] as const)('of the curve %j the brightness %d becomes %s', (curve, luma, end, expected) => {
  expect(pickCurvePoint(curve, luma, end)).toEqual(expected);
});

test('a white and a black point stretch what lies between them evenly, whichever was picked first', () => {
  // Two points are enough: the second pick finds the first one as the other end of the curve and
  // adds no corner at (0, 0) or (1, 1).
  const straight = [0.375, 0, 0.625, 1];
  expect(pickCurvePoint(pickCurvePoint(IDENTITY_CURVE, 0.375, 'black'), 0.625, 'white')).toEqual(straight);
  expect(pickCurvePoint(pickCurvePoint(IDENTITY_CURVE, 0.625, 'white'), 0.375, 'black')).toEqual(straight);
});

test('Auto Tone stretches what a frame lacks', () => {
  const stats = { clippedLow: 0, clippedHigh: 0 };
  expect(autoToneFromStats({ ...stats, minLuma: 0.45, maxLuma: 0.45, avgLuma: 0.45 })).toEqual({ exposure: 0, contrast: 60, whites: 55, blacks: -45, saturation: 100 });
  // The average is half of the 0.45 that needs no exposure above, and comes out as exposure 1.
  expect(autoToneFromStats({ ...stats, minLuma: 0, maxLuma: 1, avgLuma: 0.225 })).toEqual({ exposure: 1, contrast: 0, whites: 0, blacks: 0, saturation: 100 });
});
