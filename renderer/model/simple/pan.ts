import type { ParamValue, StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { evalPointParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { effectDefinition, findEffect, isUntouched, paramNumber, removeEffects, setParams } from '../effects/effects';
import { clampNumber } from './clampNumber';
import { NAMES } from './effects';

/** Notes a pan in widths of its picture, for a frame that has room for more of it again. */
const FULL_PAN = 'movriPan';

/** The width of a picture that fills the frame, as a multiple of the frame's. */
export const fillingWidth = (width: number, height: number, { frameWidth, frameHeight }: Sequence['settings']): number =>
  Math.max(1, width / height / (frameWidth / frameHeight));

/** Whether a clip's picture moves so that what happens stays in sight. */
export const isFollowingAction = (clip: Clip): boolean => findEffect(clip, 'motion', NAMES.follow) !== undefined;

/** A pan, or the one place of a frame that was frozen in it, with the picture's middle moved by `change` of its way from the frame's. */
function movedPan(pan: StoredParam, change: (way: number) => number): StoredParam {
  const moved = (place: ParamValue) => {
    const [x = 0.5, y = 0.5] = evalPointParam(place);
    return [0.5 + change(x - 0.5), y];
  };
  if (!isAnimatedParam(pan)) return moved(pan);
  return { ...pan, value: moved(pan.value), keyframes: pan.keyframes.map((key) => ({ ...key, value: moved(key.value) })) };
}

const placesOf = (pan: StoredParam): number[] =>
  (isAnimatedParam(pan) ? [pan.value, ...pan.keyframes.map(({ value }) => value)] : [pan]).map((place) => evalPointParam(place)[0]!);

/** Whether two pans lead the same way, but for what was lost in floating point. */
function isSamePan(a: StoredParam, b: StoredParam): boolean {
  const [places, others] = [placesOf(a), placesOf(b)];
  return places.length === others.length && places.every((x, i) => Math.abs(x - others[i]!) < 1e-6);
}

/** Mirrors a pan with its picture, so that it still follows the action. */
export function mirrorPan(clip: Clip): void {
  const { params = {} } = findEffect(clip, 'motion', NAMES.follow) ?? {};
  for (const id of ['position', FULL_PAN]) {
    const pan = params[id];
    if (pan !== undefined) params[id] = movedPan(pan, (way) => -way);
  }
}

/**
 * Keeps a pan at the same parts of its picture when the frame's shape changes, as far as there is room for it. Widths are
 * {@link fillingWidth}s.
 */
export function reshapePan(clip: Clip, widthBefore: number, width: number): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  const { position, [FULL_PAN]: noted } = motion?.params ?? {};
  if (!motion || position === undefined) return;
  const zoom = paramNumber(motion, 'scale', 100) / 100;
  const within = (full: StoredParam, frames: number) => {
    const most = Math.max(0, (frames * zoom - 1) / 2);
    return movedPan(full, (way) => clampNumber(way * frames, -most, most));
  };
  const isNoted = noted !== undefined && isSamePan(within(noted, widthBefore), position);
  const full = isNoted ? noted : movedPan(position, (way) => way / widthBefore);
  setParams(motion, { position: within(full, width), [FULL_PAN]: full });
}

/** Ends a pan, as for a picture that is seen whole. */
export function endPan(clip: Clip): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  if (!motion) return;
  motion.name = effectDefinition('motion').name;
  setParams(motion, { position: [0.5, 0.5] });
  delete motion.params[FULL_PAN];
  if (isUntouched(motion)) removeEffects(clip, ({ id }) => id === motion.id);
}
