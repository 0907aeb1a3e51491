import type { Clip } from '../../../src/core/model/clip';
import { momentAfter, momentAtSpeed } from './clipSpeed';
import type { Moment, SourceMoment } from './moment';
import { momentOf, shownSourceFrame } from './moment';
import { hasSpeedRamp, rampSpan, remapTime } from './speedRamp';

export { momentOf } from './moment';

/**
 * The map of time: where a clip's source stands at an instant of its sequence, by hold, speed, ramp and direction.
 * Keeps fractions, since sound needs them, and fast media in slow motion too.
 */
export function sourceMoment(clip: Clip, moment: Moment): SourceMoment {
  if (clip.frameHold || !hasSpeedRamp(clip)) return momentAtSpeed(clip, moment);
  return momentAfter(clip, remapTime(clip, moment.at - clip.start), rampSpan(clip), { ...moment, nearest: true });
}

/** The source frame shown at a frame of the sequence, counted like the in-point. */
export const remappedSourceFrame = (clip: Clip, frame: number): number =>
  shownSourceFrame(sourceMoment(clip, momentOf(frame)));
