import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames, rational } from '../../../src/core/time/rational';
import { playedSpan } from './curve';
import { fileSeconds, fileSpeed, sourceRate } from './itemTime';
import { shownSourceFrame } from './moment';
import { momentOf, sourceMoment } from './sourceMoment';

/** Source frames of a clip or several, counted like `Clip.inPoint`: the first, and the one after the last. */
export type SourceFrames = readonly [first: number, last: number];

/** From which a clip shows something, held or not. */
export function sourceFrames(clip: Clip): SourceFrames {
  const first = sourceMoment(clip, momentOf(clip.start));
  // Behind a quick ramp's end the clip plays on.
  const last = shownSourceFrame(sourceMoment(clip, momentOf(clip.start + clip.duration - 1)));
  return [Math.min(clip.inPoint, first.from, last), Math.max(clip.inPoint + Math.round(playedSpan(clip)), first.to, last + 1)];
}

/** Seconds that a file may begin earlier than it has to. For longer stretches, their own length. */
const LEAD = 8;

/** Where to cut an item's file, `before` a source frame or earlier, for all who show these frames: that frame, and its seconds in the file. */
export function fileCut(item: ProjectItem, [first, last]: SourceFrames, before: number, timebase: Rational): { frame: number; seconds: number } {
  const rate = sourceRate(item, timebase);
  const longest = Math.max((LEAD * timebase.num) / timebase.den, last - first);
  // After so many frames both rates begin a frame at the same moment: clips that begin with a whole frame go on doing so.
  const rhythm = rational(rate.num * timebase.den, rate.den * timebase.num).den;
  const frame = rhythm <= longest ? before - (before % rhythm) : before;
  return { frame, seconds: fileSeconds(item, convertFrames(frame, timebase, rate), timebase) };
}

/** By how many frames, with fractions, a clip's source lies earlier in a file that was cut there. */
export const cutShift = (item: ProjectItem, seconds: number, timebase: Rational): number =>
  (seconds * timebase.num) / (timebase.den * fileSpeed(item));
