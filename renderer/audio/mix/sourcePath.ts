import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { fileSpeed } from '../../model/time/itemTime';
import { momentOf, sourceMoment } from '../../model/time/sourceMoment';
import { hasSpeedRamp } from '../../model/time/speedRamp';
import type { ClipSpan } from '../types';

/** Seconds of the source that pass in a second of the clip. */
export const sourceSpeed = (clip: Clip, item: ProjectItem | undefined): number => clip.speed.rate * fileSpeed(item);

/** Seconds of the source at a frame of the sequence, also between frames. A frame hold stops the picture only. */
const secondsAt = (clip: Clip, frame: number, item: ProjectItem | undefined, timebase: Rational): number =>
  framesToSeconds(sourceMoment({ ...clip, frameHold: undefined }, momentOf(frame)).at, timebase) * fileSpeed(item);

/** Clips that are frozen don't change, so their ramps are worked out once. */
const ramps = new WeakMap<Clip, Float64Array>();

function rampOf(clip: Clip, item: ProjectItem | undefined, timebase: Rational): Float64Array {
  const ramp = ramps.get(clip)
    ?? Float64Array.from({ length: clip.duration + 1 }, (_, i) => secondsAt(clip, clip.start + i, item, timebase));
  if (Object.isFrozen(clip)) ramps.set(clip, ramp);
  return ramp;
}

/** Where the sound of clips that go on as one runs through its source. */
export function sourcePath(
  run: readonly Clip[],
  item: ProjectItem | undefined,
  timebase: Rational,
  sampleRate: number,
): Pick<ClipSpan, 'sourceStartSeconds' | 'ramp'> {
  const first = run[0]!;
  // The clip begins on the sample next to its frame.
  const firstSample = Math.round(framesToSeconds(first.start, timebase) * sampleRate);
  const sourceStartSeconds = secondsAt(first, firstSample / sampleRate * timebase.num / timebase.den, item, timebase);
  if (!hasSpeedRamp(first)) return { sourceStartSeconds };
  // Where two meet, both have the same moment.
  const ramp = run.flatMap((clip, i) => [...rampOf(clip, item, timebase).subarray(i > 0 ? 1 : 0)]);
  return { sourceStartSeconds, ramp: Float64Array.from(ramp) };
}
