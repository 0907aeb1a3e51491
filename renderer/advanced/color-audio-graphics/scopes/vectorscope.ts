import { t } from '../../../../packages/app-core/i18n/translator';
import { rgbToHsl } from '../../../../src/core/color/shaderMath';
import type { ScopeOptions } from '../../core/state/color';
import { defaultScopeOptions } from '../../core/state/color';
import { rgbToYCbCr } from './colors';
import type { MeasuredPixels } from './lumaStats';
import type { ScopeImage } from './scopeImage';
import { eachSample, intensityAt, newScopeImage, plotScopePoint } from './scopeImage';

/** The 75 % colour bars. */
const COLOR_BAR_TARGETS = [
  { name: 'R', color: [0.75, 0, 0] }, { name: t('Mg'), color: [0.75, 0, 0.75] }, { name: 'B', color: [0, 0, 0.75] },
  { name: t('Cy'), color: [0, 0.75, 0.75] }, { name: 'G', color: [0, 0.75, 0] }, { name: t('Yl'), color: [0.75, 0.75, 0] },
] as const;

/** The share of the picture that a whole unit of colour takes. */
const REACH = 0.9;

const placeOf = (cb: number, cr: number, size: number, zoom = 1) => ({ x: size / 2 + cb * size * REACH * zoom, y: size / 2 - cr * size * REACH * zoom });

/** Where colour bars lie on an unmagnified vectorscope. */
export const vectorscopeTargets = (size: number, colorspace = 'rec709') => COLOR_BAR_TARGETS.map(({ name, color: [red, green, blue] }) => {
  const [, cb, cr] = rgbToYCbCr(red, green, blue, colorspace);
  return { name, ...placeOf(cb, cr, size) };
});

const INK = [90, 230, 140] as const;
const SAMPLES = 160_000;
const BRIGHTEST = 24;

export type VectorscopeMode = 'yuv' | 'hls';

/** Colours by their hue around the middle, the stronger the farther out. */
export function renderVectorscope(pixels: MeasuredPixels, mode: VectorscopeMode, size: number, options: ScopeOptions = defaultScopeOptions()): ScopeImage {
  const image = newScopeImage(size, size);
  const { colorspace, zoom } = options;
  const intensity = intensityAt(options.brightness, BRIGHTEST);
  eachSample(pixels, SAMPLES, (red, green, blue) => {
    let place: { x: number; y: number };
    if (mode === 'yuv') {
      const [, cb, cr] = rgbToYCbCr(red, green, blue, colorspace);
      place = placeOf(cb, cr, size, zoom);
    } else {
      const [hue, saturation] = rgbToHsl(red, green, blue);
      place = placeOf(Math.cos(hue * 2 * Math.PI) * saturation / 2, Math.sin(hue * 2 * Math.PI) * saturation / 2, size, zoom);
    }
    plotScopePoint(image, place.x, place.y, INK, intensity);
  });
  return image;
}
