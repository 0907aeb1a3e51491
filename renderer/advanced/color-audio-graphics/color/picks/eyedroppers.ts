/*
 * Turns a click on a pixel in the monitors into settings of a grade. `armEyedropper` starts the
 * picker for one dropper and one target; when a colour arrives, `pick` checks that the target is
 * still current, has the dropper work out its settings and writes them in a single edit. The
 * droppers differ in how they derive these settings, and `MEASURED_BY` names the picture that the
 * monitors show while one of them waits.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import type { CurvePoints } from '../../../../../src/core/color/curves';
import type { Rgb } from '../../../../../src/core/color/looks';
import { lumaWeights } from '../../../../../src/core/color/workingSpace';
import type { ParamValue } from '../../../../../src/core/model/animation';
import type { EffectInstance } from '../../../../../src/core/model/effects';
import { writeParam } from '../../../../model/attributes/writeParam';
import type { PickerRequest, RuzudodTarget } from '../../../core/state/color';
import { toast } from '../../../core/store/notices';
import { startPicker } from '../../../core/store/windows';
import { readRuzudodParam } from '../gradeValue';
import type { Measuring } from '../received';
import { isRuzudodTargetCurrent, updateRuzudod } from '../target';
import { pickCurvePoint } from './curvePoint';
import { adjustHslKey, hslKeyFromPixel, hslKeyParams } from './hslKey';
import { whiteBalanceFromPixel } from './whiteBalance';

/** What a click with an eyedropper sets. */
export interface Eyedropper extends Pick<PickerRequest, 'id' | 'mode' | 'hint'> {
  undo: string;
  /**
   * Values by param id. The grade is passed in because some droppers build on what it holds at
   * `time`.
   */
  settings(grade: EffectInstance, color: Rgb, time: number): Record<string, ParamValue>;
  /** What the person is told afterwards. */
  told?(color: Rgb): string;
}

/** The picture that the monitors show while it waits: the one that its setting receives. */
export const MEASURED_BY: Record<PickerRequest['id'], Measuring> = { wb: 'balance', 'hsl-key': 'key', 'curves-white': 'curves', 'curves-black': 'curves' };

/**
 * `set` starts a new key from the colour alone; `add` and `subtract` change the key that the grade
 * has at this time.
 */
const keyDropper = (mode: NonNullable<PickerRequest['mode']>, hint: string): Eyedropper => ({
  id: 'hsl-key', mode, hint, undo: t('HSL Key'),
  settings(grade, color, time) {
    const key = mode === 'set' ? hslKeyFromPixel(color) : adjustHslKey(hslKeyParams(grade, time), color, mode);
    // Bounds are stored as whole numbers: a saturation of 33.3 gives 8.3 to 58.3, stored as 8 and
    // 58. The section is switched on as well, or the pick would have no visible effect.
    return { hslEnabled: true, ...Object.fromEntries(Object.entries(key).map(([id, bound]) => [id, Math.round(bound)])) };
  },
});

const curveDropper = (end: 'white' | 'black', hint: string, undo: string): Eyedropper => ({
  id: `curves-${end}`, hint, undo,
  settings(grade, color, time) {
    // The channels' weighted sum is the position on the curve at which the new point is set.
    const luma = lumaWeights().reduce((sum, weight, channel) => sum + weight * color[channel]!, 0);
    // Starts from the present curve, so a white point keeps a black one that was picked before.
    return { curvesEnabled: true, rgbCurve: pickCurvePoint(readRuzudodParam<CurvePoints & number[]>(grade, 'rgbCurve', time), luma, end) };
  },
});

export const EYEDROPPERS = {
  balance: {
    id: 'wb', hint: t('Click a neutral grey or white pixel in the monitor'), undo: t('WB Selector'),
    settings: (_, color) => ({ basicEnabled: true, ...whiteBalanceFromPixel(color) }),
    told: (color) => t('White balance set: temperature {temperature}, tint {tint}.', whiteBalanceFromPixel(color)),
  },
  white: curveDropper('white', t('Click the pixel that should read as white'), t('Curves White Point')),
  black: curveDropper('black', t('Click the pixel that should read as black'), t('Curves Black Point')),
  setKey: keyDropper('set', t('Click the colour to key in the monitor')),
  addToKey: keyDropper('add', t('Click a colour to add to the key')),
  subtractFromKey: keyDropper('subtract', t('Click a colour to remove from the key')),
} satisfies Record<string, Eyedropper>;

function pick({ undo, settings, told }: Eyedropper, target: RuzudodTarget, color: Rgb): void {
  // Time passes between arming and clicking, and the target may have changed meanwhile. Then
  // nothing is written.
  if (!isRuzudodTargetCurrent(target)) {
    toast('warning', t('The colour target changed. Select it and start the picker again.'));
    return;
  }
  updateRuzudod(target, undo, (grade, time) => {
    // All settings are worked out before the first is written, so none of them is derived from a
    // half-changed grade.
    for (const [id, value] of Object.entries(settings(grade, color, time))) writeParam(grade, id, value, time);
  });
  if (told) toast('success', told(color));
}

export const armEyedropper = (dropper: Eyedropper, target: RuzudodTarget): void =>
  startPicker({ id: dropper.id, mode: dropper.mode, hint: dropper.hint, target, onPick: (color) => pick(dropper, target, color) });
