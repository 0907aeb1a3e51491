import type { Clip } from '../../../src/core/model/clip';
import { curveOf, playedSpan, sourceStart, withinSource } from './curve';
import type { Moment, SourceMoment } from './moment';
import { heldAt, isBetweenFrames, momentOf, shownSourceFrame, SLACK } from './moment';
import { hasSpeedRamp } from './speedRamp';

export { momentOf } from './moment';

/**
 * The map of time: where a clip's source stands at an instant of its sequence, by its curve, and which of its frames it may show there.
 * One that was cut between two of them, as slow motion is, may go on showing the one beside. Before its first frame and beyond its last it
 * goes on into what its file still has, where that is known: its first or last picture stands only where the file ends.
 */
export function sourceMoment(clip: Clip, moment: Moment): SourceMoment {
  const { frameHold, sourceDuration, speed: { rate, reverse } } = clip;
  if (frameHold) return heldAt(frameHold.frame);
  const at = curveOf(clip).at(moment.at);
  const backwards = moment.backwards !== reverse;
  const start = sourceStart(clip);
  const end = start + playedSpan(clip);
  const isInside = backwards ? at > start + SLACK && at <= end + SLACK : at >= start - SLACK && at < end - SLACK;
  // A slowed clip's length in whole frames misses the end of its source by half of one at most.
  const isCut = isBetweenFrames(end, rate < 1 && !reverse ? rate / 2 : undefined);
  const first = isBetweenFrames(start) ? Math.floor(start) - 1 : Math.round(start);
  const last = Math.max(first + 1, isCut ? Math.ceil(end) + 1 : Math.round(end));
  const [from, to] = isInside || sourceDuration == null ? [first, last] : [Math.min(0, first), Math.max(last, sourceDuration)];
  if (!hasSpeedRamp(clip)) return { at, backwards, nearest: moment.nearest, from, to };
  // Of a ramp the nearest frame is shown, which may be the one beside.
  return { at: withinSource(clip, at), backwards, nearest: true, from: Math.max(0, from - 1), to: Math.min(sourceDuration ?? Infinity, to + 1) };
}

/** The source frame shown at a frame of the sequence, counted like the in-point. */
export const sourceFrameAt = (clip: Clip, frame: number): number =>
  shownSourceFrame(sourceMoment(clip, momentOf(frame)));

/** When a held clip would show its picture if it ran, in frames from its start. That may lie outside it. */
export const heldTime = (clip: Clip): number =>
  curveOf(clip).when((clip.frameHold?.frame ?? 0) + (clip.speed.reverse ? 1 : 0)) - clip.start;
