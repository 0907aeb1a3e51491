/*
 * Counts how often each level occurs in red, green, blue and brightness, in one pass over the
 * pixels.
 */
import { lumaWeights } from '../../../../src/core/color/workingSpace';
import type { ScopeOptions } from '../../core/state/color';
import type { MeasuredPixels } from './lumaStats';
import { unitOf } from './lumaStats';

/** How many pixels have each level, from dark to bright. */
export interface Histogram {
  red: Uint32Array;
  green: Uint32Array;
  blue: Uint32Array;
  luma: Uint32Array;
  /** The largest count of all four. */
  max: number;
}

export function computeHistogram(pixels: MeasuredPixels, bins = 256, { colorspace }: Pick<ScopeOptions, 'colorspace'> = { colorspace: 'rec709' }): Histogram {
  const { data, width, height } = pixels;
  const unit = unitOf(pixels);
  const [kr, kg, kb] = lumaWeights(colorspace);
  const [red, green, blue, luma] = [0, 0, 0, 0].map(() => new Uint32Array(bins)) as [Uint32Array, Uint32Array, Uint32Array, Uint32Array];
  // Levels outside 0 to 1 are counted in the outermost bins. With 256 bins, 0.5 goes to bin 128
  // and 1.2, which would be 306, to bin 255.
  const count = (counts: Uint32Array, level: number) => { counts[Math.min(bins - 1, Math.max(0, Math.round(level * (bins - 1))))]! += 1; };
  for (let at = 0; at < width * height * 4; at += 4) {
    const [r, g, b] = [data[at]! * unit, data[at + 1]! * unit, data[at + 2]! * unit];
    count(red, r);
    count(green, g);
    count(blue, b);
    count(luma, kr * r + kg * g + kb * b);
  }
  // One maximum for all four, so that their curves can share a scale. It is 0 for a picture
  // without pixels.
  const max = [red, green, blue, luma].reduce((most, counts) => counts.reduce((a, b) => Math.max(a, b), most), 0);
  return { red, green, blue, luma, max };
}
