import type { ScopeOptions } from '../../core/state/color';
import { defaultScopeOptions } from '../../core/state/color';
import { rgbToYCbCr } from './colors';
import type { MeasuredPixels } from './lumaStats';
import type { ScopeImage } from './scopeImage';
import { eachSample, intensityAt, newScopeImage, plotScopePoint, rowsOf } from './scopeImage';

interface Size {
  width: number;
  height: number;
}

type Ink = Readonly<[number, number, number]>;

const SAMPLES = 240_000;
const BRIGHTEST = 30;

const RGB: readonly Ink[] = [[255, 40, 40], [40, 255, 40], [40, 40, 255]];
const LUMA: Ink = [220, 220, 220];
const CHROMA: Ink = [80, 220, 120];

export type WaveformMode = 'rgb' | 'luma' | 'yc' | 'yc-no-chroma';

/** Levels over the columns in which they are found. */
export function renderWaveform(
  pixels: MeasuredPixels, mode: WaveformMode, { width, height }: Size, options: ScopeOptions = defaultScopeOptions(),
): ScopeImage {
  const image = newScopeImage(width, height);
  const intensity = intensityAt(options.brightness, BRIGHTEST);
  const row = rowsOf(height, options);
  eachSample(pixels, SAMPLES, (red, green, blue, x) => {
    const column = Math.floor(x * width / pixels.width);
    if (mode === 'rgb') {
      plotScopePoint(image, column, row(red), RGB[0]!, intensity);
      plotScopePoint(image, column, row(green), RGB[1]!, intensity);
      plotScopePoint(image, column, row(blue), RGB[2]!, intensity);
      return;
    }
    const [luma, cb, cr] = rgbToYCbCr(red, green, blue, options.colorspace);
    plotScopePoint(image, column, row(luma), LUMA, intensity);
    if (mode !== 'yc') return;
    const chroma = Math.hypot(cb, cr);
    for (const level of [luma + chroma, luma - chroma]) plotScopePoint(image, column, row(level), CHROMA, 0.6 * intensity);
  });
  return image;
}

const PARADES: Record<ParadeMode, readonly Ink[]> = {
  rgb: [[255, 50, 50], [50, 255, 50], [80, 120, 255]], yuv: [[220, 220, 220], [120, 160, 255], [255, 140, 120]],
};

export type ParadeMode = 'rgb' | 'yuv';

/** The levels of three components, each over the whole frame, side by side. */
export function renderParade(
  pixels: MeasuredPixels, mode: ParadeMode, { width, height }: Size, options: ScopeOptions = defaultScopeOptions(),
): ScopeImage {
  const image = newScopeImage(width, height);
  const intensity = intensityAt(options.brightness, BRIGHTEST);
  const row = rowsOf(height, options);
  const third = Math.floor(width / 3);
  eachSample(pixels, SAMPLES, (red, green, blue, x) => {
    const column = Math.floor(x * third / pixels.width);
    const values = [red, green, blue];
    if (mode === 'yuv') {
      const [luma, cb, cr] = rgbToYCbCr(red, green, blue, options.colorspace);
      // Grey lies at mid height.
      values.splice(0, 3, luma, cb + 0.5, cr + 0.5);
    }
    for (let k = 0; k < 3; k++) {
      plotScopePoint(image, k * third + column, row(values[k]!), PARADES[mode][k]!, intensity);
    }
  });
  return image;
}
