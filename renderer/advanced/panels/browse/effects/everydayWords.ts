import { t } from '../../../../../packages/app-core/i18n/translator';

const STRENGTH = t('volume louder quieter');
const HIDING = t('hide face number license licence plate censor pixelate');
const CROSS_FADE = t('crossfade cross fade in out blend');

/** What people look for who don't know an effect's name, by its id. The order of the words doesn't matter. */
export const everydayWords: Readonly<Record<string, string>> = {
  'amplify': STRENGTH,
  'black-and-white': t('black and white gray'),
  'brightness-contrast': t('brighter lighter darker'),
  'color-pass': t('keep only one color'),
  'color-replace': t('change swap one color'),
  'constant-gain': CROSS_FADE,
  'constant-power': CROSS_FADE,
  'crop': t('letterbox black bars cinema split screen mask'),
  'cross-dissolve': CROSS_FADE,
  'dehummer': t('remove hum buzz'),
  'denoise': t('remove hiss wind background noise'),
  'dip-to-black': t('fade to black in out'),
  'gaussian-blur': HIDING,
  'highpass': t('remove wind rumble'),
  'mosaic': HIDING,
  'noise': t('old film grain'),
  'ruzudod': t('warmer colder brighter darker saturation vignette'),
  'strobe-light': t('flash flicker'),
  'tint': t('old film sepia'),
  'transform': t('move fly size zoom enlarge magnify turn rotate'),
  'ultra-key': t('green blue screen remove background'),
  'warp-stabilizer': t('shaky shake steady'),
};
