import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import { NAMES } from '../simple/effects';

/** Whether an effect, or one of its masks, was measured on the clip's pictures: its keyframes belong to them. */
export const isMeasured = ({ effectId, name }: EffectInstance, mask?: Mask): boolean =>
  (mask ? mask.tracked === true : effectId === 'warp-stabilizer' || name === NAMES.follow);

/**
 * Keeps what was measured on a clip's pictures with them when they come so many frames earlier in the clip. Replaces what it
 * changes, so that plain copies of drafts will do.
 */
export function followPictures(clip: Clip, frames: number): void {
  const isAny = (effect: EffectInstance) => isMeasured(effect) || effect.masks?.some((mask) => isMeasured(effect, mask));
  if (frames === 0 || !clip.effects.some(isAny)) return;
  const earlier = <Key extends Keyframe>(keyframes: readonly Key[] = []): Key[] => keyframes.map((key) => ({ ...key, time: key.time - frames }));
  const moved = ({ params }: EffectInstance) => Object.fromEntries(Object.entries(params).map(([id, stored]) => (
    [id, isAnimatedParam(stored) ? { ...stored, keyframes: earlier(stored.keyframes) } : stored])));
  clip.effects = clip.effects.map((effect) => (isAny(effect) ? {
    ...effect, ...isMeasured(effect) && { params: moved(effect) },
    ...effect.masks && { masks: effect.masks.map((mask) => (isMeasured(effect, mask) ? { ...mask, keyframes: { offset: earlier(mask.keyframes?.offset) } } : mask)) },
  } : effect));
}
