import { markMessage } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { dropEffects, findEffect, isUntouched, newEffect } from './effects';
import { isAroundPicture, isFlip, isOnPicture, needsFrame, sourceRank } from './stages';

/** The names by which the simple editor knows its own effects again. They are stored in projects, and translated where they are shown. */
export const NAMES = {
  pip: markMessage('Picture in picture'),
  kenBurns: markMessage('Ken Burns'),
  follow: markMessage('Follow the action'),
  greenScreen: markMessage('Green screen'),
  adjust: markMessage('Adjust'),
  look: markMessage('Look'),
  ducking: markMessage('Ducking'),
  cleanup: markMessage('Clean up'),
  background: markMessage('Remove background'),
} as const;

/** The motion that framing and following the action set: the first that serves nothing else. */
export const ownMotion = (clip: Clip): EffectInstance | undefined => clip.effects.find(isOwnMotion);

/** Whether a motion frames the picture, and isn't one of those that the simple editor lays on top. */
export const isOwnMotion = ({ effectId, name }: EffectInstance): boolean =>
  effectId === 'motion' && name !== NAMES.pip && name !== NAMES.kenBurns;

/** Where an effect belongs in a clip's chain: first what is measured on the source picture, then what frames it. */
function rankOf(effect: EffectInstance): number {
  const { effectId, name } = effect;
  const rank = sourceRank(effect);
  if (rank !== undefined) return rank;
  if (effectId === 'ultra-key' && name === NAMES.greenScreen) return 3;
  if (isFlip(effect)) return 4;
  return isOwnMotion(effect) ? 5 : 6;
}

/** Whether an effect moves or mirrors all of the picture, and not only what the frame shows of it. */
export const takesPicture = (effect: EffectInstance): boolean => isFlip(effect) || isOwnMotion(effect);

/**
 * Puts a new effect at its place in the chain: background matte, stabiliser, crop, green screen, flips, framing, then
 * all others in the order in which they came. Flips and framing come behind what belongs to places of the picture, and take it along;
 * shadows fall from the picture as it is framed.
 */
export function placeEffect(clip: Clip, effect: EffectInstance): EffectInstance {
  // Behind a motion, a flip would bring the picture to the other side.
  const motionAt = isFlip(effect) ? clip.effects.findIndex(({ effectId }) => effectId === 'motion') : -1;
  const last = !takesPicture(effect) ? -1
    : clip.effects.findLastIndex((other, at) => (motionAt < 0 || at < motionAt) && isOnPicture(other) && !needsFrame(other, clip));
  const rank = rankOf(effect);
  const before = clip.effects.findIndex((other, at) => at > last && rankOf(other) > rank);
  const at = before < 0 ? clip.effects.length : before;
  const shadows = isOwnMotion(effect) ? clip.effects.slice(0, at).filter(isAroundPicture) : [];
  clip.effects.splice(at, 0, effect, ...shadows);
  for (const shadow of shadows) clip.effects.splice(clip.effects.indexOf(shadow), 1);
  return clip.effects[at - shadows.length]!;
}

/** The clip's effect of that kind and name, made when missing. */
export const effect = (clip: Clip, id: string, name?: string): EffectInstance =>
  findEffect(clip, id, name) ?? placeEffect(clip, newEffect(id, name));

/** Takes an effect off a clip when nothing is left that it does. */
export function removeUntouched(clip: Clip, instance: EffectInstance): void {
  if (isUntouched(instance)) dropEffects(clip, ({ id }) => id === instance.id);
}
