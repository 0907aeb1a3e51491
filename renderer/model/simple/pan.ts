import type { AnimatedParam } from '../../../src/core/model/animation';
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

/** A pan whose picture's middle has moved by `change` of its way from the middle of the frame. */
const movedPan = (pan: AnimatedParam, change: (way: number) => number): AnimatedParam => ({
  ...pan,
  keyframes: pan.keyframes.map((key) => {
    const [x = 0.5, y = 0.5] = evalPointParam(key.value);
    return { ...key, value: [0.5 + change(x - 0.5), y] };
  }),
});

/** Whether two pans lead the same way, but for what was lost in floating point. */
const isSamePan = (a: AnimatedParam, b: AnimatedParam): boolean => a.keyframes.length === b.keyframes.length
  && a.keyframes.every(({ value }, i) => Math.abs(evalPointParam(value)[0]! - evalPointParam(b.keyframes[i]!.value)[0]!) < 1e-6);

/** Mirrors a pan with its picture, so that it still follows the action. */
export function mirrorPan(clip: Clip): void {
  const { params = {} } = findEffect(clip, 'motion', NAMES.follow) ?? {};
  for (const id of ['position', FULL_PAN]) {
    const pan = params[id];
    if (isAnimatedParam(pan)) params[id] = movedPan(pan, (way) => -way);
  }
}

/**
 * Keeps a pan at the same parts of its picture when the frame's shape changes, as far as there is room for it. Widths are
 * {@link fillingWidth}s.
 */
export function reshapePan(clip: Clip, widthBefore: number, width: number): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  const { position, [FULL_PAN]: noted } = motion?.params ?? {};
  if (!motion || !isAnimatedParam(position)) return;
  const zoom = paramNumber(motion, 'scale', 100) / 100;
  const within = (full: AnimatedParam, frames: number) => {
    const most = Math.max(0, (frames * zoom - 1) / 2);
    return movedPan(full, (way) => clampNumber(way * frames, -most, most));
  };
  const isNoted = isAnimatedParam(noted) && isSamePan(within(noted, widthBefore), position);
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
