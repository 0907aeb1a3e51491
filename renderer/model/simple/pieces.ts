import type { Clip, ClipFades } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { followPictures } from '../effects/measured';
import { splitClipAt, trimTo } from '../timeline/cutting';
import { clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { fadeableOf, getFades, isFaded, keepFades, regainFades, withFades, withoutFades } from './fades';
import { shiftKeyframes } from './keyframeTimes';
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

/** Cuts a clip in two that together show and sound as it did. Answers the right half; nothing for a cut at its edge. */
export function splitClip(project: Project, track: Track, clip: Clip, frame: number): Clip | undefined {
  const halves = splitClipAt(track, clip, frame);
  if (!halves) return undefined;
  const [left, right] = halves;
  for (const half of halves) keepFades(seqOf(project), forReading(half), () => half);
  endEntrance(right);
  shareTitle(project, left, right);
  return right;
}
