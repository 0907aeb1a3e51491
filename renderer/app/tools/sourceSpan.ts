import type { Clip } from '../../../src/core/model/clip';
import type { Rational } from '../../../src/core/time/rational';
import { framesToSeconds } from '../../../src/core/time/rational';
import { sourceStart } from '../../model/time/clipSpeed';

/** The part of its file that a clip uses, in seconds. */
export function usedSpan(clip: Clip, timebase: Rational): { start: number; seconds: number } {
  const start = framesToSeconds(sourceStart(clip), timebase);
  return { start, seconds: framesToSeconds(clip.duration * clip.speed.rate, timebase) };
}

/**
 * Where the part between two seconds of its file lies in a clip, in whole frames from the clip's start, also outside
 * it. In a reversed clip its end comes first.
 */
export function playedFrames(clip: Clip, timebase: Rational, from: number, to: number): [from: number, to: number] {
  const { start, seconds } = usedSpan(clip, timebase);
  const frame = (passed: number) => Math.round(passed / clip.speed.rate * timebase.num / timebase.den);
  return clip.speed.reverse
    ? [frame(start + seconds - to), frame(start + seconds - from)]
    : [frame(from - start), frame(to - start)];
}
