/** The grade's parameters by section of its panel, without the sections' own switches. */
const SECTIONS = {
  basic: [
    'inputLUT', 'inputLUTFile', 'hdrEnabled', 'hdrWhite', 'temperature', 'tint', 'exposure', 'contrast', 'highlights',
    'shadows', 'whites', 'blacks', 'saturation',
  ],
  creative: [
    'look', 'lookFile', 'lookIntensity', 'fadedFilm', 'creativeSharpen', 'vibrance', 'creativeSaturation', 'shadowTint',
    'highlightTint', 'tintBalance',
  ],
  curves: [
    'rgbCurve', 'redCurve', 'greenCurve', 'blueCurve', 'hueVsSat', 'hueVsHue', 'hueVsLuma', 'lumaVsSat', 'satVsSat',
  ],
  wheels: ['shadowsWheel', 'midtonesWheel', 'highlightsWheel', 'shadowsLuma', 'midtonesLuma', 'highlightsLuma'],
  hsl: [
    'keyHueLow', 'keyHueHigh', 'keyHueSoftLow', 'keyHueSoftHigh', 'keySatLow', 'keySatHigh', 'keySatSoftLow',
    'keySatSoftHigh', 'keyLumaLow', 'keyLumaHigh', 'keyLumaSoftLow', 'keyLumaSoftHigh', 'maskView', 'keyDenoise',
    'keyBlur', 'hslCorrection', 'hslWheelMode', 'hslTemperature', 'hslTint', 'hslContrast', 'hslSharpen',
    'hslSaturation',
  ],
  vignette: ['vignetteAmount', 'vignetteMidpoint', 'vignetteRoundness', 'vignetteFeather'],
} as const;

/**
 * The section names come from the keys of the table, so a new section widens this type by itself.
 */
export type GradeSection = keyof typeof SECTIONS;

/**
 * Gives undefined for a name that is no section, so callers have to expect that.
 */
export function ruzudodSectionParams(section: string): readonly string[] | undefined {
  // An own key is asked for because a plain lookup would also find inherited names: "toString"
  // would give a function. The check is also what makes the cast hold.
  return Object.hasOwn(SECTIONS, section) ? SECTIONS[section as GradeSection] : undefined;
}

/**
 * These seven ids stand in `basic` too. The list is written out apart from it, so an id renamed
 * there has to be renamed here.
 */
export const RUZUDOD_TONE_PARAMS: readonly string[] = [
  'exposure', 'contrast', 'highlights', 'shadows', 'whites', 'blacks', 'saturation',
];
