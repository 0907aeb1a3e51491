import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames, rational, secondsToFrames } from '../../../src/core/time/rational';
import { sourceSpan } from './clipSpeed';
import { fileSeconds, fileSpeed, sourceRate } from './itemTime';
import { momentOf, sourceMoment } from './sourceMoment';

/*
 * Where a file can be cut, and where clips then find what they showed. At another rate than the sequence's, frames of a file are
 * shown twice or left out in a rhythm, which has to go on in the rest as it was.
 */

/** Source frames of a clip or several, counted like `Clip.inPoint`: the first, and the one after the last. */
export type SourceFrames = readonly [first: number, last: number];

/** From which a clip shows something, held or not. */
export function sourceFrames(clip: Clip): SourceFrames {
  const shown = sourceMoment(clip, momentOf(clip.start));
  return [Math.min(clip.inPoint, shown.from), Math.max(clip.inPoint + sourceSpan(clip), shown.to)];
}

/** How many of the frames show another picture of the item once it begins with its frame `start`, by `cut` frames later. */
function wrongFrames([first, last]: SourceFrames, cut: number, start: number, timebase: Rational, rate: Rational, most = Infinity): number {
  const convert = (frame: number) => convertFrames(frame, timebase, rate);
  let wrong = 0;
  for (let frame = first; frame < last && wrong < most; frame++) if (convert(frame) - convert(frame - cut) !== start) wrong++;
  return wrong;
}

/** Seconds that a file may begin earlier than it has to. For longer stretches, their own length. */
const LEAD = 8;

/** Where to cut an item's file, `before` a source frame or earlier, for all who show these frames: that frame, and its seconds in the file. */
export function fileCut(item: ProjectItem, shown: SourceFrames, before: number, timebase: Rational): { frame: number; seconds: number } {
  const rate = sourceRate(item, timebase);
  const [first, last] = shown;
  const startOf = (cut: number) => convertFrames(first, timebase, rate) - convertFrames(first - cut, timebase, rate);
  const cutAt = (frame: number) => ({ frame, seconds: fileSeconds(item, startOf(frame), timebase) });
  const longest = Math.max((LEAD * timebase.num) / timebase.den, last - first);
  // After so many frames both rates begin a frame at the same moment.
  const rhythm = rational(rate.num * timebase.den, rate.den * timebase.num).den;
  if (rhythm <= longest) return cutAt(before - (before % rhythm));
  let best = { cut: before, wrong: Infinity };
  for (let cut = before; cut >= Math.max(0, before - longest) && best.wrong > 0; cut--) {
    const wrong = wrongFrames(shown, cut, startOf(cut), timebase, rate, best.wrong);
    if (wrong < best.wrong) best = { cut, wrong };
  }
  return cutAt(best.cut);
}

/** Whether a clip shows what lies between frames of its sequence, each at its own moment. */
const isBetweenFrames = ({ frameHold, speed, inFraction }: Clip): boolean =>
  !frameHold && !speed.reverse && (inFraction !== undefined || !Number.isInteger(speed.rate));

/** By how many frames a clip's source lies earlier in a file that was cut there. Sound and slow motion keep their place between frames. */
export function cutShift(clip: Clip, item: ProjectItem, seconds: number, timebase: Rational): number {
  const exact = (seconds * timebase.num) / (timebase.den * fileSpeed(item));
  if (clip.kind === 'audio' || isBetweenFrames(clip)) return exact;
  const rate = sourceRate(item, timebase);
  const start = secondsToFrames(seconds, item.media?.video?.frameRate ?? rate);
  const wrongAt = (cut: number) => wrongFrames(sourceFrames(clip), cut, start, timebase, rate);
  return [Math.round(exact), Math.floor(exact), Math.ceil(exact)].reduce((best, cut) => (wrongAt(cut) < wrongAt(best) ? cut : best));
}
