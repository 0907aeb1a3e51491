import type { Rgb } from '../../../../../src/core/color/looks';
import { rgbToHsl } from '../../../../../src/core/color/shaderMath';
import type { EffectInstance } from '../../../../../src/core/model/effects';
import { readRuzudodParam } from '../gradeValue';

const BOUNDS = ['keyHueLow', 'keyHueHigh', 'keySatLow', 'keySatHigh', 'keyLumaLow', 'keyLumaHigh'] as const;

/** The colours that a secondary correction is limited to: hues in degrees, through 0° where the low bound is above the high one. */
export type HslKey = Record<(typeof BOUNDS)[number], number>;

/** An angle brought into one turn, from 0 up to 360 degrees. */
export const wrapHue = (degrees: number): number => ((degrees % 360) + 360) % 360;

const percent = (value: number) => Math.min(100, Math.max(0, value));

function partsOf(color: Rgb): { hue: number; saturation: number; lightness: number } {
  const [hue, saturation, lightness] = rgbToHsl(...color);
  return { hue: hue * 360, saturation: saturation * 100, lightness: lightness * 100 };
}

export const hslKeyParams = (grade: Pick<EffectInstance, 'params'>, time = 0): HslKey =>
  Object.fromEntries(BOUNDS.map((id) => [id, readRuzudodParam<number>(grade, id, time)])) as HslKey;

/** A key around one colour. */
export function hslKeyFromPixel(color: Rgb): HslKey {
  const { hue, saturation, lightness } = partsOf(color);
  return {
    keyHueLow: wrapHue(hue - 20), keyHueHigh: wrapHue(hue + 20),
    keySatLow: percent(saturation - 25), keySatHigh: percent(saturation + 25),
    keyLumaLow: percent(lightness - 25), keyLumaHigh: percent(lightness + 25),
  };
}

/** How far the bounds go past a colour that is taken in. */
const MARGIN = { hue: 2, share: 5 };

/** The nearer bound goes a little past a hue that lies outside. Where the two meet, every hue is inside. */
function widenedHues({ keyHueLow: low, keyHueHigh: high }: HslKey, hue: number): Partial<HslKey> {
  if (high - low >= 360 || wrapHue(hue - low) <= wrapHue(high - low)) return {};
  const [below, above] = [wrapHue(low - hue), wrapHue(hue - high)];
  if (Math.min(below, above) + MARGIN.hue >= below + above) return { keyHueLow: 0, keyHueHigh: 360 };
  return below <= above ? { keyHueLow: wrapHue(hue - MARGIN.hue) } : { keyHueHigh: wrapHue(hue + MARGIN.hue) };
}

/** Takes a colour into the key, or out of it by the nearer bound of its saturation. */
export function adjustHslKey(key: HslKey, color: Rgb, mode: 'add' | 'subtract'): HslKey {
  const { hue, saturation, lightness } = partsOf(color);
  if (mode === 'subtract') {
    const isNearLow = Math.abs(saturation - key.keySatLow) <= Math.abs(key.keySatHigh - saturation);
    return { ...key, ...isNearLow ? { keySatLow: percent(saturation + MARGIN.share) } : { keySatHigh: percent(saturation - MARGIN.share) } };
  }
  return {
    ...key,
    ...widenedHues(key, hue),
    keySatLow: Math.min(key.keySatLow, percent(saturation - MARGIN.share)),
    keySatHigh: Math.max(key.keySatHigh, percent(saturation + MARGIN.share)),
    keyLumaLow: Math.min(key.keyLumaLow, percent(lightness - MARGIN.share)),
    keyLumaHigh: Math.max(key.keyLumaHigh, percent(lightness + MARGIN.share)),
  };
}
