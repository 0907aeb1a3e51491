import { lumaWeights } from '../../../../src/core/color/workingSpace';

/** A picture that is measured: red, green, blue and alpha of each pixel, rows from the top, as bytes or as 0 to 1. */
export interface MeasuredPixels {
  data: Uint8ClampedArray | Uint8Array | Float32Array;
  width: number;
  height: number;
}

/** How bright a frame is, 0 to 1 each. */
export interface LumaStats {
  minLuma: number;
  maxLuma: number;
  avgLuma: number;
  /** Shares of the pixels that are as dark or as bright as can be. */
  clippedLow: number;
  clippedHigh: number;
}

/** What a component is multiplied by to lie between 0 and 1. */
export const unitOf = ({ data }: Pick<MeasuredPixels, 'data'>): number => (data instanceof Float32Array ? 1 : 1 / 255);

export function lumaStats(pixels: MeasuredPixels, colorspace = 'rec709'): LumaStats {
  const { data, width, height } = pixels;
  const [red, green, blue] = lumaWeights(colorspace).map((weight) => weight * unitOf(pixels)) as [number, number, number];
  const count = width * height;
  let [least, most, sum, low, high] = [1, 0, 0, 0, 0];
  for (let at = 0; at < count * 4; at += 4) {
    const luma = red * data[at]! + green * data[at + 1]! + blue * data[at + 2]!;
    if (luma < least) least = luma;
    if (luma > most) most = luma;
    sum += luma;
    if (luma <= 0.001) low++;
    if (luma >= 0.999) high++;
  }
  const share = 1 / Math.max(1, count);
  return { minLuma: least, maxLuma: most, avgLuma: sum * share, clippedLow: low * share, clippedHigh: high * share };
}
