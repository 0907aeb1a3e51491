import type { Clip, ClipFades } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { followPictures } from '../effects/measured';
import { splitClipAt, trimTo } from '../timeline/cutting';
import { clipEnd } from '../timeline/lookup';
import { fadeableOf, fadeFrames, getFades, isFaded, regainFades, withFades, withoutFades } from './fades';
import { cutKeyframes, shiftKeyframes } from './keyframeTimes';
import { seqOf } from './lanes';
import { endEntrance, fitEntrance } from './pip';
import { shareTitle } from './titles/shareTitle';

/*
 * What becomes of a clip's settings when it is cut or gets another length. Its start keeps what belongs to the start (a
 * fade-in, an entrance), its end what belongs to the end, and what was animated on the picture stays with the picture.
 */

/** Changes a clip while its fades are taken off, and lays them on again at its new length. */
export function underFades(sequence: Sequence, clip: Clip, change: () => void): void {
  takeOffFades(clip, getFades(clip));
  change();
  layOnFades(sequence, clip);
}

function takeOffFades(clip: Clip, fades: ClipFades): void {
  const fadeable = fadeableOf(clip);
  const instance = isFaded(clip) && fadeable.find(clip);
  if (instance) instance.params[fadeable.param] = withoutFades(instance.params[fadeable.param], fades, fadeable);
}

function layOnFades(sequence: Sequence, clip: Clip): void {
  const fadeable = fadeableOf(clip);
  const instance = isFaded(clip) && fadeable.find(clip);
  if (!instance) return;
  const own = withoutFades(instance.params[fadeable.param], { fadeIn: 0, fadeOut: 0 }, fadeable);
  instance.params[fadeable.param] = withFades(sequence, own, clip.duration, getFades(clip), fadeable);
}

/** Trims or extends a clip to [start, end). */
export function resizeClip(sequence: Sequence, clip: Clip, start: number, end: number): void {
  const { start: startBefore, duration } = clip;
  if (start === startBefore && end === clipEnd(clip)) return;
  regainFades(sequence, clip, start, end);
  underFades(sequence, clip, () => {
    trimTo(clip, start, end);
    // A photo has no source that could begin.
    if (clip.sourceDuration == null) clip.inPoint = Math.max(0, clip.inPoint);
    shiftKeyframes(clip, start - startBefore);
    followPictures(clip, start - startBefore);
  });
  fitEntrance(sequence, clip, duration);
}

/** Shares the fades between two halves. One that the cut would shorten stays as it looks, but is no fade any more. */
function shareFades(sequence: Sequence, left: Clip, right: Clip): [left: ClipFades, right: ClipFades] {
  const whole = left.duration + right.duration;
  const { fadeIn, fadeOut } = getFades(left);
  const keeps = (half: Clip, seconds: number) =>
    fadeFrames(sequence, half.duration, seconds) === fadeFrames(sequence, whole, seconds);
  return [
    { fadeIn: keeps(left, fadeIn) ? fadeIn : 0, fadeOut: 0 },
    { fadeIn: 0, fadeOut: keeps(right, fadeOut) ? fadeOut : 0 },
  ];
}

/** Cuts a clip in two that together show and sound as it did. Answers the right half; nothing for a cut at its edge. */
export function splitClip(project: Project, track: Track, clip: Clip, frame: number): Clip | undefined {
  const halves = splitClipAt(track, clip, frame, false);
  if (!halves) return undefined;
  const [left, right] = halves;
  const sequence = seqOf(project);
  const shared = shareFades(sequence, left, right);
  const fades = { fadeIn: shared[0].fadeIn, fadeOut: shared[1].fadeOut };
  const cut = left.duration;
  for (const half of halves) takeOffFades(half, fades);
  cutKeyframes(left, 0, cut);
  cutKeyframes(right, cut, cut + right.duration);
  for (const [i, half] of halves.entries()) {
    if (!half.movriFades) continue;
    half.movriFades = shared[i]!;
    layOnFades(sequence, half);
  }
  endEntrance(right);
  shareTitle(project, left, right);
  return right;
}
