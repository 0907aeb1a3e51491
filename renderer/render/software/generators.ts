/*
 * Makes the pictures of sources that have no media: plain fills, colour bars and a countdown. The
 * last function chooses by the generator's name and returns undefined for names it doesn't draw,
 * leaving those to the caller. Patterns are computed pixel by pixel from places between 0 and 1,
 * and the countdown's digit is then painted over its finished background.
 */
import { hexToRgb } from '../../../src/core/color/hexColor';
import { fraction } from '../../../src/core/color/shaderMath';
import type { FrameSource } from '../../../src/core/model/frameGraph';
import { BARS, LEADER_CROSS, SEVEN_SEGMENT_DIGITS } from '../generatorTables';
import type { Raster } from './raster';
import { makeRaster, mapPixels } from './raster';

export const barsRaster = (width: number, height: number): Raster =>
  mapPixels(makeRaster(width, height), (_r, _g, _b, _a, u, v) => {
    // Takes the first band that ends below this place, so the bands must be sorted by `until` and
    // the last must reach past every `v`.
    const band = BARS.find(({ until }) => v < until)!;
    // Seven equal patches to a band: the middle, 0.5, falls in number 3, counted from 0.
    const [red, green, blue] = band.patches[Math.floor(u * 7)]!;
    return [red, green, blue, 1];
  });

/** Draws a digit in white, `size` pixels high, around a place in pixels. */
export function drawDigit({ width, height, data }: Raster, digit: number, cx: number, cy: number, size: number): void {
  const thick = Math.max(2, 0.12 * size);
  const [left, right] = [cx - 0.3 * size, cx + 0.3 * size];
  const [top, bottom] = [cy - size / 2, cy + size / 2];
  // The order must match the flags in the digit table: top, upper right, lower right, bottom,
  // lower left, upper left, middle.
  const boxes = [
    [left, top, right, top + thick],
    [right - thick, top, right, cy],
    [right - thick, cy, right, bottom],
    [left, bottom - thick, right, bottom],
    [left, cy, left + thick, bottom],
    [left, top, left + thick, cy],
    [left, cy - thick / 2, right, cy + thick / 2],
  ];
  // Digits outside 0 to 9 are held at the ends, so a countdown past its eighth second stays at 0.
  const lit = SEVEN_SEGMENT_DIGITS[Math.min(9, Math.max(0, digit))]!;
  for (const box of boxes.filter((_, segment) => lit[segment])) {
    const [x0, y0, x1, y1] = box.map(Math.round) as [number, number, number, number];
    for (let y = Math.max(0, y0); y < Math.min(height, y1); y++) {
      const row = y * width;
      // Fills all four channels with 1, which is opaque white. A box beyond either side gives an
      // empty span and draws nothing.
      data.fill(1, (row + Math.max(0, x0)) * 4, (row + Math.max(0, Math.min(width, x1))) * 4);
    }
  }
}

/** Counts down from 8, a second for each digit, while a hand goes round. */
export function countingLeaderRaster(width: number, height: number, frame: number, fps: number): Raster {
  const seconds = frame / fps;
  const shorter = Math.min(width, height);
  const radius = 0.45 * shorter;
  // Lines are drawn for a picture of 1024 pixels and grow with larger ones.
  const line = Math.max(1, Math.max(width, height) / 1024);
  const raster = mapPixels(makeRaster(width, height), (_r, _g, _b, _a, u, v) => {
    // Pixels from the centre rather than parts of the sides, so that the circle stays round in a
    // wide picture.
    const [x, y] = [(u - 0.5) * width, (v - 0.5) * height];
    const apart = Math.hypot(x, y);
    const isLine = Math.abs(apart - radius) < 2 * line || Math.min(Math.abs(x), Math.abs(y)) < LEADER_CROSS * line;
    // The added 1.25 puts the start at the top, and rows counted downwards make the hand go
    // clockwise: a quarter of a second in, the sector from top to right is swept.
    const isSwept = fraction(Math.atan2(y, x) / (2 * Math.PI) + 1.25) < fraction(seconds);
    // Lines win over the hand, and the hand shows only inside the circle.
    const grey = isLine ? 1 : apart >= radius ? 0.1 : isSwept ? 0.7 : 0.2;
    return [grey, grey, grey, 1];
  });
  drawDigit(raster, 8 - Math.floor(seconds), width / 2, height / 2, 0.22 * shorter);
  return raster;
}

/** The picture of a synthetic source. Nothing for others, titles among them. */
export function generatorRaster(
  { generator, color }: Pick<FrameSource, 'generator' | 'color'>, width: number, height: number, frame: number, fps: number,
): Raster | undefined {
  switch (generator) {
    case 'black': return makeRaster(width, height, [0, 0, 0, 1]);
    case 'transparent': return makeRaster(width, height);
    case 'color-matte': return makeRaster(width, height, [...hexToRgb(color ?? '#808080'), 1]);
    case 'bars-and-tone': return barsRaster(width, height);
    case 'counting-leader': return countingLeaderRaster(width, height, frame, fps);
    default: return undefined;
  }
}
