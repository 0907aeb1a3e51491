import { lumaWeights } from '../../../../src/core/color/workingSpace';

type Triple = [number, number, number];

/** Brightness, 0 to 1, and what blue and red differ from it, -0.5 to 0.5 each. */
export function rgbToYCbCr(red: number, green: number, blue: number, colorspace = 'rec709'): Triple {
  const [kr, kg, kb] = lumaWeights(colorspace);
  const luma = kr * red + kg * green + kb * blue;
  return [luma, (blue - luma) / (2 * (1 - kb)), (red - luma) / (2 * (1 - kr))];
}
