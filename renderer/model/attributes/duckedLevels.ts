import type { Keyframe } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { removeEffect } from '../effects/effects';
import { ownVolume } from '../effects/fades';
import { NAMES } from '../effects/placeEffect';
import { isDucking, setDucking } from '../simple/ducking';
import { loudestLevel } from '../simple/volume';
import { clipLevel, setClipLevel, stillValue } from './clipLevel';

/** Whether a clip's levels come from ducking, and not from a person's hand. The effect that holds them remembers it. */
export const isDucked = (clip: Pick<Clip, 'effects'>): boolean => ownVolume(clip)?.params.movriDucked === true;

/** The level that a clip has while nobody else is heard. */
export const levelUnducked = (clip: Clip): number => (isDucked(clip) ? stillValue(clipLevel(clip)) : loudestLevel(clip));

/** Gives a clip these levels, under its fades, in place of any that moved before; without keyframes its own level alone. */
export function setDuckedLevels(sequence: Sequence, clip: Clip, keyframes: Keyframe<number>[]): void {
  const own = levelUnducked(clip);
  const isLowered = keyframes.length > 0;
  setClipLevel(sequence, clip, isLowered ? { animated: true, value: own, keyframes } : own);
  ownVolume(clip)!.params.movriDucked = isLowered;
  // Music that the simple editor lowers would go down twice.
  if (isDucking(clip)) setDucking(clip, false);
  removeEffect(clip, 'volume', NAMES.ducking);
}
