import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { setSourceStart, sourceStart } from './curve';

const shiftMatte = (mask: Mask, seconds: number): Mask =>
  (mask.matte ? { ...mask, matte: { ...mask.matte, start: mask.matte.start + seconds } } : mask);

const shiftMattes = (effect: EffectInstance, seconds: number): EffectInstance =>
  (effect.masks?.some(({ matte }) => matte) ? { ...effect, masks: effect.masks.map((mask) => shiftMatte(mask, seconds)) } : effect);

/**
 * Lets a clip show the same in a file where that comes later: by so many frames of the clip's sequence, and seconds of the file.
 * Replaces what it changes, so that plain copies of drafts will do.
 */
export function shiftSource(clip: Clip, frames: number, seconds: number): void {
  setSourceStart(clip, sourceStart(clip) + frames);
  if (clip.frameHold) clip.frameHold = { ...clip.frameHold, frame: clip.frameHold.frame + frames };
  clip.effects = clip.effects.map((effect) => shiftMattes(effect, seconds));
}
