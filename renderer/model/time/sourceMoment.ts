import type { Clip } from '../../../src/core/model/clip';
import { momentAfter, momentAtSpeed, sourceStart } from './clipSpeed';
import type { Moment, SourceMoment } from './moment';
import { momentOf, shownSourceFrame } from './moment';
import { hasSpeedRamp, playedSpan, rampTime, remapTime } from './speedRamp';

export { momentOf } from './moment';

/**
 * The map of time: where a clip's source stands at an instant of its sequence, by hold, speed, ramp and direction.
 * Keeps fractions, since sound needs them, and fast media in slow motion too. Instants may lie outside the clip, as in a transition.
 */
export function sourceMoment(clip: Clip, moment: Moment): SourceMoment {
  if (clip.frameHold || !hasSpeedRamp(clip)) return momentAtSpeed(clip, moment);
  const source = momentAfter(clip, remapTime(clip, moment.at - clip.start), playedSpan(clip), { ...moment, nearest: true });
  // The nearest frame may be the one beside the clip's part of the source.
  return { ...source, from: Math.max(0, source.from - 1), to: Math.min(clip.sourceDuration ?? Infinity, source.to + 1) };
}

/** The source frame shown at a frame of the sequence, counted like the in-point. */
export const remappedSourceFrame = (clip: Clip, frame: number): number =>
  shownSourceFrame(sourceMoment(clip, momentOf(frame)));

/** When a held clip would show its picture if it ran, in frames from its start. That may lie outside it. */
export function heldTime(clip: Clip): number {
  const { frameHold, speed } = clip;
  const passed = (frameHold?.frame ?? 0) - sourceStart(clip);
  const played = speed.reverse ? playedSpan(clip) - 1 - passed : passed;
  return rampTime(clip, played);
}
