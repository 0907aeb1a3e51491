/*
 * Keeps the blend modes in one table, from which both the type of valid ids and their ordered list
 * are derived.
 */
import { t } from '../../../packages/app-core/i18n/translator';

/** The blend modes and their labels. A mode's place in this order is the number that the blend shader receives. */
export const BLEND_MODE_LABELS = {
  normal: t('Normal'),
  dissolve: t('Dissolve'),
  darken: t('Darken'),
  multiply: t('Multiply'),
  'color-burn': t('Color Burn'),
  'linear-burn': t('Linear Burn'),
  'darker-color': t('Darker Color'),
  lighten: t('Lighten'),
  screen: t('Screen'),
  'color-dodge': t('Color Dodge'),
  'linear-dodge': t('Linear Dodge (Add)'),
  'lighter-color': t('Lighter Color'),
  overlay: t('Overlay'),
  'soft-light': t('Soft Light'),
  'hard-light': t('Hard Light'),
  'vivid-light': t('Vivid Light'),
  'linear-light': t('Linear Light'),
  'pin-light': t('Pin Light'),
  'hard-mix': t('Hard Mix'),
  difference: t('Difference'),
  exclusion: t('Exclusion'),
  subtract: t('Subtract'),
  divide: t('Divide'),
  hue: t('Hue'),
  saturation: t('Saturation'),
  color: t('Color'),
  luminosity: t('Luminosity'),
};

/**
 * Follows the table's keys, so a misspelt id doesn't compile.
 */
export type BlendMode = keyof typeof BLEND_MODE_LABELS;

/**
 * Object.keys returns such names in the order written: normal is 0, dissolve 1. A key that looks
 * like a whole number would jump to the front.
 */
export const BLEND_MODES = Object.keys(BLEND_MODE_LABELS) as readonly BlendMode[];
