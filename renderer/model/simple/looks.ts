import { markMessage } from '../../../packages/app-core/i18n/translator';

/** A colour look: what it adds to the grade's parameters at full strength. */
export interface SimpleLook {
  id: string;
  /** English; translated where it is shown. */
  name: string;
  params: Readonly<Record<string, number | readonly number[]>>;
}

const look = (id: string, name: string, params: SimpleLook['params'] = {}): SimpleLook => ({ id, name, params });

export const LOOKS: readonly SimpleLook[] = [
  look('none', markMessage('None')),
  look('warm', markMessage('Warm'), { temperature: 28, tint: 4, vibrance: 8 }),
  look('cool', markMessage('Cool'), { temperature: -26, tint: -3 }),
  look('vivid', markMessage('Vivid'), { saturation: 38, vibrance: 30, contrast: 14 }),
  look('faded', markMessage('Faded film'), { fadedFilm: 45, contrast: -16, saturation: -18, temperature: 8 }),
  look('mono', markMessage('Mono'), { saturation: -100, contrast: 10 }),
  look('golden', markMessage('Golden hour'), { temperature: 40, tint: 10, saturation: 10, highlights: -12 }),
  look('teal', markMessage('Teal and orange'), { temperature: 12, tint: -14, vibrance: 24, contrast: 12, shadows: -8 }),
  look('noir', markMessage('Noir'), { saturation: -100, contrast: 38, blacks: -20, vignetteAmount: -1.6 }),
  look('vintage', markMessage('Vintage'), { fadedFilm: 35, temperature: 24, saturation: -28, vignetteAmount: -1.2 }),
  look('bright', markMessage('Bright and airy'), { exposure: 0.35, shadows: 25, contrast: -10, saturation: -6 }),
  look('moody', markMessage('Moody'), { exposure: -0.25, contrast: 18, saturation: -22, temperature: -10, vignetteAmount: -1 }),
  look('sunset', markMessage('Sunset'), { temperature: 45, tint: 14, saturation: 22, highlights: -10 }),
  look('arctic', markMessage('Arctic'), { temperature: -40, saturation: -25, exposure: 0.2, contrast: -6 }),
  look('film', markMessage('Film'), { contrast: 14, fadedFilm: 18, tint: -4, saturation: -8, temperature: 6 }),
  look('pastel', markMessage('Pastel'), { saturation: -35, exposure: 0.25, fadedFilm: 25, contrast: -18 }),
  look('punchy', markMessage('Punchy'), { contrast: 30, saturation: 30, vibrance: 15, blacks: -10 }),
  look('night', markMessage('Night'), { temperature: -35, exposure: -0.5, saturation: -30, contrast: 12 }),
  // The grade takes colour away after it warms: the tone has to come from the tints, which act later.
  look('sepia', markMessage('Sepia'), {
    saturation: -100, temperature: 55, tint: 10, contrast: 6, shadowTint: [0.14, 0.01, -0.14], highlightTint: [0.24, 0.02, -0.28],
  }),
  look('matte', markMessage('Matte'), { blacks: 30, contrast: -12, saturation: -10 }),
  look('cinema', markMessage('Cinema'), { contrast: 18, saturation: -12, tint: -8, temperature: 8, vignetteAmount: -0.8 }),
  look('summer', markMessage('Summer'), { temperature: 18, vibrance: 25, exposure: 0.15, saturation: 8 }),
  look('autumn', markMessage('Autumn'), { temperature: 32, tint: 8, saturation: 12, highlights: -12, shadows: 6 }),
  look('bw-contrast', markMessage('Black and white, strong'), { saturation: -100, contrast: 50, blacks: -15, whites: 10 }),
];
