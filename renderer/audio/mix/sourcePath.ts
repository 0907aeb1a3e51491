import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { curveOf } from '../../model/time/curve';
import { fileSpeed } from '../../model/time/itemTime';
import { hasSpeedRamp } from '../../model/time/speedRamp';
import type { ClipSpan } from '../types';

/** Seconds of the source that pass in a second of the clip. */
export const sourceSpeed = (clip: Clip, item: ProjectItem | undefined): number => clip.speed.rate * fileSpeed(item);

/** Tells the seconds of the source at a frame of the sequence, also between frames. */
function secondsOf(clip: Clip, item: ProjectItem | undefined, timebase: Rational): (frame: number) => number {
  const { at } = curveOf(clip);
  return (frame) => framesToSeconds(at(frame), timebase) * fileSpeed(item);
}

/** Clips that are frozen don't change, so their ramps are worked out once. */
const ramps = new WeakMap<Clip, Float64Array>();

function rampOf(clip: Clip, item: ProjectItem | undefined, timebase: Rational): Float64Array {
  const secondsAt = secondsOf(clip, item, timebase);
  const ramp = ramps.get(clip) ?? Float64Array.from({ length: clip.duration + 1 }, (_, i) => secondsAt(clip.start + i));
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
  const sourceStartSeconds = secondsOf(first, item, timebase)(firstSample / sampleRate * timebase.num / timebase.den);
  if (!hasSpeedRamp(first)) return { sourceStartSeconds };
  // Where two meet, both have the same moment.
  const ramp = run.flatMap((clip, i) => [...rampOf(clip, item, timebase).subarray(i > 0 ? 1 : 0)]);
  return { sourceStartSeconds, ramp: Float64Array.from(ramp) };
}
