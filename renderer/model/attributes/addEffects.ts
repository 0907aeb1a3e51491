import { effectById } from '../../../src/core/catalogue/effectRegistry';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalNumberParam } from '../../../src/core/model/keyframes';
import { blurAsBefore, isBlur } from '../effects/blurring';
import { isOwnMotion } from '../effects/placeEffect';
import { isCarriable, isOnPicture, needsFrame } from '../effects/stages';
import { frameUnder, motionOf } from '../frameGraph/layout';
import type { Placement } from '../frameGraph/placement';
import { enlargement, FILLING, fillsFrame, placeInPicture } from '../frameGraph/placement';
import type { EditContext } from '../timeline/edit';

/** The least size of a picture on which places can still be told from each other. */
const SMALLEST = 0.01;

/** Categories whose effects change each pixel by itself, but for those that belong to places. */
const COLOURS: ReadonlySet<string | undefined> = new Set(['Fixed', 'Color Correction', 'Adjust', 'Image Control', 'Channel', 'Utility']);

/** Whether an effect does the same before and after a picture is moved: a blur once it is as strong. Some grades darken the frame's corners. */
const isIndifferent = (effect: EffectInstance): boolean => effect.effectId !== 'motion' && !isOnPicture(effect) && ((isBlur(effect) && isCarriable(effect))
  || (COLOURS.has(effectById(effect.effectId)?.category) && evalNumberParam(effect.params.vignetteAmount, 0) === 0));

/**
 * Lets an effect that belongs to places of the picture act before the clip's motions, which then take along what it does. Where another such
 * effect stands behind them already, all keep their order.
 */
export function goBeforeMotions(clip: Clip, { id }: EffectInstance): void {
  const { effects } = clip;
  const at = effects.findIndex((effect) => effect.id === id);
  const staysBehind = needsFrame(effects[at]!, clip);
  const last = effects.findLastIndex((other, i) => i < at && (isOnPicture(other) || (staysBehind && isOwnMotion(other))));
  const motionAt = effects.findIndex((other, i) => i > last && i < at && other.effectId === 'motion');
  if (motionAt < 0) return;
  const [motion, ...between] = effects.slice(motionAt, at);
  // What followed the motion still acts before the effect: a red circle on a grey, blurred picture stays red and sharp.
  const minding = between.findIndex((other) => !isIndifferent(other));
  const behind = minding < 0 ? [] : between.splice(minding);
  const [across, down] = motionOf(motion!, clip.duration / 2).scale;
  const enlarged = Math.max(SMALLEST, Math.sqrt(Math.abs(across * down)));
  for (const other of between) blurAsBefore(other, 1 / enlarged, 1, 1);
  effects.splice(motionAt, at - motionAt + 1, ...between, effects[at]!, motion!, ...behind);
}

/** Puts effects on a clip, in their order. */
export function addEffects(clip: Clip, effects: readonly EffectInstance[]): void {
  const motionAt = effects.findIndex(({ effectId }) => effectId === 'motion');
  for (const [i, effect] of effects.entries()) {
    clip.effects.push(effect);
    if (isOnPicture(effect) && (motionAt < 0 || i < motionAt)) goBeforeMotions(clip, effect);
  }
}

/** A mask's points under a picture that lies so in the frame, for those that it has in the frame. Boxes keep their size, and lie as the picture does. */
function pointsUnder(placement: Placement, { kind, points }: Mask): Mask['points'] {
  if (fillsFrame(placement)) return points;
  const [[left, top] = [0, 0], [right, bottom] = [left, top]] = points;
  if (kind === 'bezier') return points.map((point) => placeInPicture(placement, point));
  const [x, y] = placeInPicture(placement, [(left + right) / 2, (top + bottom) / 2]);
  const [across, down] = [placement.x, placement.y].map((row) => Math.hypot(row[0] * (right - left), row[1] * (bottom - top)) / 2) as [number, number];
  return [[x - across, y - down], [x + across, y + down]];
}

/** Limits an effect by one more mask, whose points are those in the frame as it is seen at a time from the clip's start. */
export function addMask(context: EditContext, clip: Clip, effect: EffectInstance, mask: Mask, time: number): void {
  const lying = () => {
    const placement = frameUnder({ ...context, clip }, effect, time);
    return enlargement(placement) < SMALLEST ? FILLING : placement;
  };
  const isCarried = () => isOnPicture(effect) && isCarriable(effect);
  const [before, wasCarried] = [lying(), isCarried()];
  effect.masks = [...effect.masks ?? [], mask];
  if (!wasCarried && isCarried()) {
    goBeforeMotions(clip, effect);
    const enlarged = enlargement(before) / enlargement(lying());
    if (Math.abs(enlarged - 1) > 1e-6) blurAsBefore(effect, enlarged, 1, 1);
  }
  mask.points = pointsUnder(lying(), mask);
}
