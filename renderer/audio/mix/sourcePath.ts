import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { sourceRate } from '../../model/time/itemTime';
import { momentOf, sourceMoment } from '../../model/time/sourceMoment';
import { hasSpeedRamp } from '../../model/time/speedRamp';
import type { ClipSpan } from '../types';

/** How much faster the media runs than it was recorded, when its frames are interpreted at another rate. */
export function interpretedSpeed(item: ProjectItem | undefined, timebase: Rational): number {
  const recorded = item?.media?.video?.frameRate;
  if (!recorded) return 1;
  const played = sourceRate(item, timebase);
  return played.num * recorded.den / (played.den * recorded.num);
}

/** Seconds of the source that pass in a second of the clip. */
export const sourceSpeed = (clip: Clip, item: ProjectItem | undefined, timebase: Rational): number =>
  clip.speed.rate * interpretedSpeed(item, timebase);

/** Clips that are frozen don't change, so their ramps are worked out once. */
const ramps = new WeakMap<Clip, Float64Array>();

/** Where a clip's sound runs through its source. A frame hold stops the picture only. */
export function sourcePath(
  clip: Clip,
  item: ProjectItem | undefined,
  timebase: Rational,
  sampleRate: number,
): Pick<ClipSpan, 'sourceStartSeconds' | 'ramp'> {
  const running = clip.frameHold ? { ...clip, frameHold: undefined } : clip;
  const secondsAt = (frame: number) =>
    framesToSeconds(sourceMoment(running, momentOf(frame)).at, timebase) * interpretedSpeed(item, timebase);
  // The clip begins on the sample next to its frame. Read from there, two clips that were one still meet exactly.
  const firstSample = Math.round(framesToSeconds(clip.start, timebase) * sampleRate);
  const sourceStartSeconds = secondsAt(firstSample / sampleRate * timebase.num / timebase.den);
  if (!hasSpeedRamp(clip)) return { sourceStartSeconds };
  const ramp = ramps.get(clip) ?? Float64Array.from({ length: clip.duration + 1 }, (_, i) => secondsAt(clip.start + i));
  if (Object.isFrozen(clip)) ramps.set(clip, ramp);
  return { sourceStartSeconds, ramp };
}
