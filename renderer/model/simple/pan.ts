import type { AnimatedParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { evalPointParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { effectDefinition, findEffect, isUntouched, paramNumber, removeEffects, setParams } from '../effects/effects';
import { clampNumber } from './clampNumber';
import { NAMES } from './effects';

/** The width of a picture that fills the frame, as a multiple of the frame's. */
export const fillingWidth = (width: number, height: number, { frameWidth, frameHeight }: Sequence['settings']): number =>
  Math.max(1, width / height / (frameWidth / frameHeight));

/** Whether a clip's picture moves so that what happens stays in sight. */
export const isFollowingAction = (clip: Clip): boolean => findEffect(clip, 'motion', NAMES.follow) !== undefined;

/** The places, in fractions of the frame, of the picture's middle. */
function panOf(clip: Clip): AnimatedParam | undefined {
  const position = findEffect(clip, 'motion', NAMES.follow)?.params.position;
  return isAnimatedParam(position) ? position : undefined;
}

/** Moves the middle of the picture by `change` of its way from the middle of the frame. */
function changePan(clip: Clip, change: (way: number) => number): void {
  const pan = panOf(clip);
  if (!pan) return;
  pan.keyframes = pan.keyframes.map((key) => {
    const [x = 0.5, y = 0.5] = evalPointParam(key.value);
    return { ...key, value: [0.5 + change(x - 0.5), y] };
  });
}

/** Mirrors a pan with its picture, so that it still follows the action. */
export const mirrorPan = (clip: Clip): void => changePan(clip, (way) => -way);

/** Keeps a pan at the same parts of its picture when the frame's shape changes. Widths are {@link fillingWidth}s. */
export function reshapePan(clip: Clip, widthBefore: number, width: number): void {
  const zoom = paramNumber(findEffect(clip, 'motion', NAMES.follow), 'scale', 100) / 100;
  const most = Math.max(0, (width * zoom - 1) / 2);
  changePan(clip, (way) => clampNumber(way * width / widthBefore, -most, most));
}

/** Ends a pan, as for a picture that is seen whole. */
export function endPan(clip: Clip): void {
  const motion = findEffect(clip, 'motion', NAMES.follow);
  if (!motion) return;
  motion.name = effectDefinition('motion').name;
  setParams(motion, { position: [0.5, 0.5] });
  if (isUntouched(motion)) removeEffects(clip, ({ id }) => id === motion.id);
}
