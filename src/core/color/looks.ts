/*
 * Holds a fixed set of colour looks and computes a colour under one of them. Each channel first
 * goes through lift, gamma and gain by itself; then the three meet in a luma, around which
 * saturation spreads or gathers them. The result is blended with the input by intensity.
 */
import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';
import { clamp01 } from './shaderMath';
import { LUMA_COEFFICIENTS } from './workingSpace';

export type Rgb = [red: number, green: number, blue: number];

export interface CreativeLook {
  /** Stored in projects. */
  id: string;
  name: string;
  lift: Rgb;
  gamma: Rgb;
  gain: Rgb;
  /** 1 changes nothing. */
  saturation: number;
}

const row = (id: string, name: string, lift: Rgb, gamma: Rgb, gain: Rgb, saturation: number): CreativeLook =>
  ({ id, name, lift, gamma, gain, saturation });

export const CREATIVE_LOOKS = lazyTable((): CreativeLook[] => [
  row('mv-blue-day-for-night', t('MV BLUE DAY FOR NIGHT'), [-0.02, 0, 0.06], [0.95, 1, 1.15], [0.8, 0.9, 1.15], 0.8),
  row('mv-bleach-bypass', t('MV BLEACH BYPASS'), [0.02, 0.02, 0.02], [1.1, 1.1, 1.1], [1.12, 1.1, 1.05], 0.55),
  row('mv-cross-process', t('MV CROSS PROCESS'), [0.04, 0, -0.02], [1, 1.05, 0.9], [1.1, 1, 0.85], 1.25),
  row('mv-gold', t('MV GOLD'), [0.03, 0.01, -0.03], [1.02, 1, 0.92], [1.15, 1.02, 0.8], 1.1),
  row('mv-matrix-green', t('MV MATRIX GREEN'), [-0.02, 0.03, -0.02], [0.95, 1.08, 0.95], [0.9, 1.15, 0.9], 0.95),
  row('mv-silverstone', t('MV SILVERSTONE'), [0, 0, 0.01], [1, 1, 1.02], [1, 1, 1.05], 0.25),
  row('fuji-f125-kodak-2395', t('Fuji F125 Kodak 2395'), [0.01, 0, 0.02], [1.05, 1, 0.98], [1.05, 1, 1.02], 1.05),
  row(
    'kodak-5218-kodak-2383', t('Kodak 5218 Kodak 2383'), [0.02, 0.01, 0], [1.08, 1.02, 0.96], [1.08, 1.02, 0.96], 1.12,
  ),
  row('monochrome-kodak-5205', t('Monochrome Kodak 5205'), [0, 0, 0], [1, 1, 1], [1, 1, 1], 0),
]);

/** The colour under the look, 0 to 1 each; intensity 1 is the full look, 0 the input. */
export function applyLook(look: CreativeLook, rgb: Readonly<Rgb>, intensity = 1): Rgb {
  const tone = (channel: 0 | 1 | 2) => {
    // Lift moves black fully and white not at all: 0.06 turns 0 into 0.06, 0.5 into 0.53 and
    // leaves 1.
    const lifted = rgb[channel] + look.lift[channel] * (1 - rgb[channel]);
    // A negative lift takes black below 0, and a negative base under a broken exponent would be
    // NaN, hence the floor before the power.
    return clamp01(Math.max(0, lifted) ** (1 / look.gamma[channel]) * look.gain[channel]);
  };
  const toned: Rgb = [tone(0), tone(1), tone(2)];
  // Looks are measured in Rec.709, whatever the sequence works in.
  const [red, green, blue] = LUMA_COEFFICIENTS.rec709;
  // Taken from the toned channels, not from the input, so saturation 0 leaves a grey of the toned
  // brightness.
  const luma = red * toned[0] + green * toned[1] + blue * toned[2];
  const mix = (channel: 0 | 1 | 2) => {
    const saturated = luma + (toned[channel] - luma) * look.saturation;
    // Saturation above 1 can push a channel out of range, so the clamp comes last.
    return clamp01(rgb[channel] + (saturated - rgb[channel]) * intensity);
  };
  return [mix(0), mix(1), mix(2)];
}
