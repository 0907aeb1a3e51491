import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import { defaultCurve } from '../../color/curves';
import { CREATIVE_LOOKS } from '../../color/looks';
import { wheelParam } from '../../color/wheelParam';
import type { EffectDef } from '../../model/effects';
import type { ParamDef } from '../../model/params';
import { boolParam, enumParam, numberParam, percentParam } from '../../model/params';
import { videoEffectDef } from '../define';
import { RUZUDOD_GRADE } from './ruzudodGrade';

/**
 * The id does double duty: it names the parameter and picks the starting shape from
 * `defaultCurve`, so a new curve needs an id for which that function gives a neutral line. The
 * spread gives each definition an array of its own, so adding or removing points in one default
 * leaves the list that `defaultCurve` returned as it was. For the hue and saturation curves
 * neutral means 0.5 throughout, since the grade subtracts 0.5 from each reading. Their order in
 * the list below is not the numbering of `HUE_CURVE`, where 0 shifts the hue and 1 scales
 * saturation by hue.
 */
const curveParam = (id: string, name: string, group: string): ParamDef =>
  ({ id, name, type: 'curve', default: [...defaultCurve(id)], group });

/**
 * Holds the file that goes with an enum's 'custom' option: `inputLUTFile` beside `inputLUT`,
 * `lookFile` beside `look`. It is not keyframable because a file reference has no values in
 * between to animate through, and the enums beside it are fixed over time for the same reason. The
 * grade text names neither file parameter; it tests only the enum and then samples through `LUT3D`
 * or `LOOK3D`.
 */
const fileParam = (id: string, name: string, group: string): ParamDef =>
  ({ id, name, type: 'file', default: '', group, keyframable: false });

/**
 * Defaults are chosen to change nothing, so sections can start enabled: a saturation of 100 is a
 * mix factor of 1, an exposure of 0 multiplies by 1. HDR starts off, yet 203 nits is neutral too,
 * as 203 / 203 = 1, while 406 would halve the colour. Ranges are tied to the formulas: a
 * temperature of 100 gives a warmth of 0.35, so red times 1.35 and blue times 0.65, and an
 * exposure of 5 multiplies by 32. Several labels repeat, such as Saturation and Temperature, so
 * only the id tells those controls apart.
 */
export const RUZUDOD_PARAMS: readonly ParamDef[] = [
  boolParam('basicEnabled', t('Basic Correction'), true, { group: t('Basic Correction') }),
  enumParam('inputLUT', t('Input LUT'), 'none', [
    { value: 'none', label: t('None') }, { value: 'alexa-logc-rec709', label: t('ARRI LogC to Rec.709') },
    { value: 'slog3-rec709', label: t('Sony S-Log3 to Rec.709') },
    { value: 'vlog-rec709', label: t('Panasonic V-Log to Rec.709') },
    { value: 'clog-rec709', label: t('Canon C-Log to Rec.709') },
    { value: 'rec709-to-linear', label: t('Rec.709 to Linear') }, { value: 'custom', label: t('Browse…') },
  ], { group: t('Basic Correction'), keyframable: false }),
  fileParam('inputLUTFile', t('Input LUT File'), t('Basic Correction')),
  boolParam('hdrEnabled', t('HDR White'), false, { group: t('Basic Correction') }),
  numberParam('hdrWhite', t('HDR White (nits)'), 203, 100, 10000, { group: t('Basic Correction') }),
  numberParam('temperature', t('Temperature'), 0, -100, 100, { group: t('White Balance') }),
  numberParam('tint', t('Tint'), 0, -100, 100, { group: t('White Balance') }),
  numberParam('exposure', t('Exposure'), 0, -5, 5, { step: 0.01, group: t('Tone') }),
  numberParam('contrast', t('Contrast'), 0, -100, 100, { group: t('Tone') }),
  numberParam('highlights', t('Highlights'), 0, -100, 100, { group: t('Tone') }),
  numberParam('shadows', t('Shadows'), 0, -100, 100, { group: t('Tone') }),
  numberParam('whites', t('Whites'), 0, -100, 100, { group: t('Tone') }),
  numberParam('blacks', t('Blacks'), 0, -100, 100, { group: t('Tone') }),
  percentParam('saturation', t('Saturation'), 100, 0, 200, { group: t('Basic Correction') }),
  boolParam('creativeEnabled', t('Creative'), true, { group: t('Creative') }),
  enumParam('look', t('Look'), 'none', [
    { value: 'none', label: t('None') },
    ...CREATIVE_LOOKS.map((look) => ({ value: look.id, label: look.name })),
    { value: 'custom', label: t('Browse…') },
  ], { group: t('Creative'), keyframable: false }),
  fileParam('lookFile', t('Look File'), t('Creative')),
  percentParam('lookIntensity', t('Intensity'), 100, 0, 200, { group: t('Creative') }),
  percentParam('fadedFilm', t('Faded Film'), 0, 0, 100, { group: t('Adjustments') }),
  percentParam('creativeSharpen', t('Sharpen'), 0, -100, 100, { group: t('Adjustments') }),
  percentParam('vibrance', t('Vibrance'), 0, -100, 100, { group: t('Adjustments') }),
  percentParam('creativeSaturation', t('Saturation'), 100, 0, 200, { group: t('Adjustments') }),
  wheelParam('shadowTint', t('Shadow Tint')),
  wheelParam('highlightTint', t('Highlight Tint')),
  numberParam('tintBalance', t('Tint Balance'), 0, -100, 100, { group: t('Creative') }),
  boolParam('curvesEnabled', t('Curves'), true, { group: t('Curves') }),
  curveParam('rgbCurve', t('RGB Curves: Master'), t('RGB Curves')),
  curveParam('redCurve', t('RGB Curves: Red'), t('RGB Curves')),
  curveParam('greenCurve', t('RGB Curves: Green'), t('RGB Curves')),
  curveParam('blueCurve', t('RGB Curves: Blue'), t('RGB Curves')),
  curveParam('hueVsSat', t('Hue vs Sat'), t('Hue Saturation Curves')),
  curveParam('hueVsHue', t('Hue vs Hue'), t('Hue Saturation Curves')),
  curveParam('hueVsLuma', t('Hue vs Luma'), t('Hue Saturation Curves')),
  curveParam('lumaVsSat', t('Luma vs Sat'), t('Hue Saturation Curves')),
  curveParam('satVsSat', t('Sat vs Sat'), t('Hue Saturation Curves')),
  boolParam('wheelsEnabled', t('Color Wheels & Match'), true, { group: t('Color Wheels') }),
  wheelParam('shadowsWheel', t('Shadows')),
  wheelParam('midtonesWheel', t('Midtones')),
  wheelParam('highlightsWheel', t('Highlights')),
  numberParam('shadowsLuma', t('Shadows Luma'), 0, -100, 100, { group: t('Color Wheels') }),
  numberParam('midtonesLuma', t('Midtones Luma'), 0, -100, 100, { group: t('Color Wheels') }),
  numberParam('highlightsLuma', t('Highlights Luma'), 0, -100, 100, { group: t('Color Wheels') }),
  boolParam('hslEnabled', t('HSL Secondary'), true, { group: t('HSL Secondary') }),
  numberParam('keyHueLow', t('H Range Low'), 0, 0, 360, { group: t('Key') }),
  numberParam('keyHueHigh', t('H Range High'), 360, 0, 360, { group: t('Key') }),
  numberParam('keyHueSoftLow', t('H Softness Low'), 10, 0, 180, { group: t('Key') }),
  numberParam('keyHueSoftHigh', t('H Softness High'), 10, 0, 180, { group: t('Key') }),
  percentParam('keySatLow', t('S Range Low'), 0, 0, 100, { group: t('Key') }),
  percentParam('keySatHigh', t('S Range High'), 100, 0, 100, { group: t('Key') }),
  percentParam('keySatSoftLow', t('S Softness Low'), 10, 0, 100, { group: t('Key') }),
  percentParam('keySatSoftHigh', t('S Softness High'), 10, 0, 100, { group: t('Key') }),
  percentParam('keyLumaLow', t('L Range Low'), 0, 0, 100, { group: t('Key') }),
  percentParam('keyLumaHigh', t('L Range High'), 100, 0, 100, { group: t('Key') }),
  percentParam('keyLumaSoftLow', t('L Softness Low'), 10, 0, 100, { group: t('Key') }),
  percentParam('keyLumaSoftHigh', t('L Softness High'), 10, 0, 100, { group: t('Key') }),
  enumParam('maskView', t('Mask View'), 'off', [
    { value: 'off', label: t('Off') }, { value: 'color-gray', label: t('Color/Gray') },
    { value: 'color-black', label: t('Color/Black') }, { value: 'white-black', label: t('White/Black') },
  ], { group: t('Key'), keyframable: false }),
  percentParam('keyDenoise', t('Denoise'), 0, 0, 100, { group: t('Refine') }),
  percentParam('keyBlur', t('Blur'), 0, 0, 100, { group: t('Refine') }),
  wheelParam('hslCorrection', t('Correction')),
  enumParam('hslWheelMode', t('Correction Mode'), 'midtone', [
    { value: 'midtone', label: t('Mid-tone') }, { value: '3-way', label: t('3-Way') },
  ], { group: t('Correction'), keyframable: false }),
  numberParam('hslTemperature', t('Temperature'), 0, -100, 100, { group: t('Correction') }),
  numberParam('hslTint', t('Tint'), 0, -100, 100, { group: t('Correction') }),
  numberParam('hslContrast', t('Contrast'), 0, -100, 100, { group: t('Correction') }),
  numberParam('hslSharpen', t('Sharpen'), 0, -100, 100, { group: t('Correction') }),
  percentParam('hslSaturation', t('Saturation'), 100, 0, 200, { group: t('Correction') }),
  boolParam('vignetteEnabled', t('Vignette'), true, { group: t('Vignette') }),
  numberParam('vignetteAmount', t('Amount'), 0, -5, 5, { step: 0.01, group: t('Vignette') }),
  percentParam('vignetteMidpoint', t('Midpoint'), 50, 0, 100, { group: t('Vignette') }),
  numberParam('vignetteRoundness', t('Roundness'), 0, -100, 100, { group: t('Vignette') }),
  percentParam('vignetteFeather', t('Feather'), 50, 0, 100, { group: t('Vignette') }),
];

/** The main colour grade. */
export const RUZUDOD_EFFECT: EffectDef = videoEffectDef({
  id: 'ruzudod',
  name: t('Ruzudod Color'),
  category: markMessage('Color Correction'),
  params: RUZUDOD_PARAMS,
  glsl: RUZUDOD_GRADE,
});
