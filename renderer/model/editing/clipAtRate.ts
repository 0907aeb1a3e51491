import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames } from '../../../src/core/time/rational';
import { stretchKeyframes } from '../simple/keyframeTimes';
import { setSourceStart, sourceStart } from '../time/clipSpeed';
import { hasSpeedRamp, stretchRamp } from '../time/speedRamp';
import { trimToSource } from '../timeline/cutting';
import { clipEnd } from '../timeline/lookup';

/** A clip as a sequence of another rate counts it: it begins at the same time, lasts as long and shows the same. */
export function clipAtRate(given: Clip, from: Rational, to: Rational): Clip {
  const factor = (to.num * from.den) / (to.den * from.num);
  if (factor === 1) return given;
  const count = (frames: number) => convertFrames(frames, from, to);
  const clip = deepCopy(given);
  const { sourceDuration, frameHold, whole, multicam, markers, renderedShift } = clip;
  clip.start = count(given.start);
  clip.duration = Math.max(1, count(clipEnd(given)) - clip.start);
  if (sourceDuration != null) clip.sourceDuration = count(sourceDuration);
  setSourceStart(clip, sourceStart(given) * factor);
  stretchRamp(clip, factor);
  stretchKeyframes(clip, factor, () => true);
  if (frameHold) clip.frameHold = { ...frameHold, frame: count(frameHold.frame) };
  if (whole) clip.whole = { before: count(whole.before), duration: count(whole.duration) };
  if (multicam) clip.multicam = { ...multicam, switches: multicam.switches.map(({ time, angle }) => ({ time: count(time), angle })) };
  if (markers) clip.markers = markers.map((marker) => ({ ...marker, start: count(marker.start), duration: count(marker.duration) }));
  if (renderedShift !== undefined) clip.renderedShift = count(renderedShift);
  // Whole frames may reach beyond the source's end.
  if (!frameHold && !hasSpeedRamp(clip)) trimToSource(clip);
  return clip;
}
