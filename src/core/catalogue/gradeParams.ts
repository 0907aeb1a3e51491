/*
 * Sets the controls of a grade node once, with default, range and step, for both the shader's
 * definition and the CPU's evaluation. Stored values are keyed by node and parameter id, so
 * renaming an id detaches values saved under the old one. The defaults leave a colour unchanged,
 * with the qualifier and window off. Switches are plain numbers that the formulas compare with
 * 0.5.
 */
import { t } from '../../../packages/app-core/i18n/translator';

/**
 * The type parameter keeps the id as a literal instead of widening it to `string`, which
 * `GradeParam` depends on.
 */
const row = <Id extends string>(id: Id, name: string, value: number, min: number, max: number, step = 1) =>
  ({ id, name, default: value, min, max, step });

/** What every grade node has: a correction, then the colours and the window that it is limited to. */
export const GRADE_PARAMS = [
  row('exposure', t('Exposure'), 0, -4, 4, 0.01),
  row('contrast', t('Contrast'), 0, -100, 100),
  row('pivot', t('Pivot'), 43.5, 0, 100, 0.5),
  row('saturation', t('Saturation'), 100, 0, 200),
  row('temperature', t('Temperature'), 0, -100, 100),
  row('tint', t('Tint'), 0, -100, 100),
  row('liftR', t('Lift red'), 0, -1, 1, 0.01),
  row('liftG', t('Lift green'), 0, -1, 1, 0.01),
  row('liftB', t('Lift blue'), 0, -1, 1, 0.01),
  row('gammaR', t('Gamma red'), 1, 0.2, 4, 0.01),
  row('gammaG', t('Gamma green'), 1, 0.2, 4, 0.01),
  row('gammaB', t('Gamma blue'), 1, 0.2, 4, 0.01),
  row('gainR', t('Gain red'), 1, 0, 4, 0.01),
  row('gainG', t('Gain green'), 1, 0, 4, 0.01),
  row('gainB', t('Gain blue'), 1, 0, 4, 0.01),
  row('qOn', t('Qualifier'), 0, 0, 1),
  row('qHue', t('Hue'), 0, 0, 360),
  row('qWidth', t('Hue width'), 360, 0, 360),
  row('qSatMin', t('Minimum saturation'), 0, 0, 100),
  row('qLumMin', t('Minimum luma'), 0, 0, 100),
  row('qLumMax', t('Maximum luma'), 100, 0, 100),
  row('qSoft', t('Softness'), 10, 0, 100),
  // 0 none, 1 an ellipse, 2 a gradient.
  row('wShape', t('Window'), 0, 0, 2),
  row('wX', t('Window centre X'), 0.5, -1, 2, 0.01),
  row('wY', t('Window centre Y'), 0.5, -1, 2, 0.01),
  row('wRx', t('Window width'), 0.3, 0.01, 2, 0.01),
  row('wRy', t('Window height'), 0.3, 0.01, 2, 0.01),
  row('wAngle', t('Window angle'), 0, -180, 180),
  row('wSoft', t('Window softness'), 20, 0, 100),
  row('wInvert', t('Invert window'), 0, 0, 1),
  row('mix', t('Key mix'), 100, 0, 100),
] as const;

/**
 * Derived from the list, so a misspelt name in the shader text or in `gradeColor` fails to
 * compile.
 */
export type GradeParam = (typeof GRADE_PARAMS)[number]['id'];

/** The id under which an instance stores a node's parameter. */
export const nodeParamKey = (nodeId: string, param: string): string => `${nodeId}_${param}`;

/** Every parameter of a new node. */
export const nodeDefaults = (nodeId: string): Record<string, number> =>
  Object.fromEntries(GRADE_PARAMS.map((param) => [nodeParamKey(nodeId, param.id), param.default]));
