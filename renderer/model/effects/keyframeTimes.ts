import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { isAnimatedParam, stretchedKey } from '../../../src/core/model/keyframes';
import { TIME_REMAPPING } from '../time/speedRamp';
import { forReading } from '../timeline/reading';
import { isMeasured } from './measured';
import { NAMES } from './placeEffect';

/** Changes the keyframes of a clip's effects and their masks. `which` leaves out effects or masks. */
function changeKeyframes(clip: Clip, change: (key: Keyframe) => Keyframe, which: (effect: EffectInstance, mask?: Mask) => boolean): void {
  // Looked for in the clip as it reads: a grade has some eighty parameters, and a new list may hold drafts of old effects.
  for (const [i, now] of forReading(clip).effects.entries()) {
    // A speed ramp counts source frames.
    if (now.effectId === TIME_REMAPPING) continue;
    for (const [id, stored] of which(now) ? Object.entries(now.params) : []) {
      if (!isAnimatedParam(stored) || !stored.keyframes?.length) continue;
      clip.effects[i]!.params[id] = { ...stored, keyframes: stored.keyframes.map(change) };
    }
    for (const [k, mask] of (now.masks ?? []).entries()) {
      const offset = mask.keyframes?.offset;
      if (!offset?.length || !which(now, mask)) continue;
      clip.effects[i]!.masks![k]!.keyframes = { offset: offset.map(change) as Keyframe<number[]>[] };
    }
  }
}

/**
 * Whether it was animated on the clip's picture or sound. The rest belongs to the clip's start wherever that lies, or was measured:
 * `followPictures` and `followSource` see to that.
 */
const isAnimatedOnPicture = (effect: EffectInstance, mask?: Mask): boolean =>
  effect.name !== NAMES.pip && effect.name !== NAMES.kenBurns && !isMeasured(effect, mask);

/** Keeps keyframes at their pictures when the clip begins `frames` later. `which`: those that a person set there, unless told. */
export function shiftKeyframes(clip: Clip, frames: number, which: typeof isAnimatedOnPicture = isAnimatedOnPicture): void {
  if (frames === 0) return;
  changeKeyframes(clip, (key) => ({ ...key, time: key.time - frames }), which);
}

/** Keeps keyframes at their pictures when these come at `factor` times their time. `which`: those that a person set there, unless told. */
export function stretchKeyframes(clip: Clip, factor: number, which: typeof isAnimatedOnPicture = isAnimatedOnPicture): void {
  if (factor === 1) return;
  changeKeyframes(clip, (key) => stretchedKey(key, factor), which);
}

/** Whether a person animated it, or the clip's own length did: not what was measured on its pictures, nor what makes room for others' speech. */
const isAnimatedByHand = (effect: EffectInstance, mask?: Mask): boolean =>
  !isMeasured(effect, mask) && effect.name !== NAMES.ducking && effect.params.movriDucked !== true;

/**
 * Lets what moves in a clip take as much of it as before when that becomes `factor` times as long: a fade-out ends with it.
 * Replaces the effects, so that a plain copy of a draft will do.
 */
export function stretchAnimation(clip: Clip, factor: number): void {
  if (factor === 1) return;
  clip.effects = deepCopy(clip.effects);
  stretchKeyframes(clip, factor, isAnimatedByHand);
}
