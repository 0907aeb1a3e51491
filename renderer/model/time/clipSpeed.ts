import type { Clip } from '../../../src/core/model/clip';
import type { Moment, SourceMoment } from './moment';
import { heldAt, momentOf, shownSourceFrame, SLACK } from './moment';

/** Whole frames that have passed. */
export const passedFrames = (frames: number): number => Math.floor(frames + SLACK);

/** Source frames that a clip uses, counted like its in-point. */
export function sourceSpan(clip: Clip): number {
  return Math.round(clip.duration * clip.speed.rate);
}

/** Where the clip's source begins, with fractions. */
export const sourceStart = (clip: Clip): number => clip.inPoint + (clip.inFraction ?? 0);

/** Lets the clip's source begin there. What shows the same for ever has no frames before its first one either. */
export function setSourceStart(clip: Clip, wished: number): void {
  const position = clip.sourceDuration == null ? Math.max(0, wished) : wished;
  // Adding 0 turns a negative zero into 0.
  clip.inPoint = Math.round(position) + 0;
  const rest = position - clip.inPoint;
  if (Math.abs(rest) > SLACK) clip.inFraction = rest;
  else delete clip.inFraction;
}

/**
 * Where the source begins, with fractions, of the part that starts `offset` frames into the clip and lasts `length`
 * frames. Both may reach beyond the clip. A reversed clip takes its later parts from earlier source frames.
 */
export function pieceStart(clip: Clip, offset: number, length: number): number {
  const skipped = clip.speed.reverse ? clip.duration - offset - length : offset;
  return sourceStart(clip) + skipped * clip.speed.rate;
}

/** The whole in-point of such a part. */
export const pieceInPoint = (clip: Clip, offset: number, length: number): number =>
  Math.round(pieceStart(clip, offset, length));

/** Whether a position misses every whole frame by more than rounding, half up, explains. */
export const isBetweenFrames = (position: number, rounding = 2 * SLACK): boolean =>
  Math.abs(position - SLACK - Math.round(position)) >= rounding;

/**
 * Where the source stands once the clip has passed so many of its `span` source frames. A clip that was cut between two of them, as
 * slow motion is, may go on showing the one beside. Before its first frame and beyond its last it goes on into what its file still has,
 * where that is known: its first or last picture stands only where the file ends.
 */
export function momentAfter(clip: Clip, passed: number, span: number, { backwards, nearest }: Moment): SourceMoment {
  const { sourceDuration, speed: { rate, reverse } } = clip;
  const start = sourceStart(clip);
  const end = start + span;
  // A slowed clip's length in whole frames misses the end of its source by half of one at most.
  const isCut = isBetweenFrames(end, rate < 1 && !reverse ? rate / 2 : undefined);
  const from = isBetweenFrames(start) ? Math.floor(start) - 1 : Math.round(start);
  const to = Math.max(from + 1, isCut ? Math.ceil(end) + 1 : Math.round(end));
  const isInside = backwards ? passed > SLACK && passed <= span + SLACK : passed >= -SLACK && passed < span - SLACK;
  return {
    at: reverse ? end - passed : start + passed,
    backwards: backwards !== reverse,
    nearest,
    ...isInside || sourceDuration == null ? { from, to } : { from: Math.min(0, from), to: Math.max(to, sourceDuration) },
  };
}

/** Where the source stands at an instant of the sequence, by hold, speed and direction. Speed ramps are not asked. */
export function momentAtSpeed(clip: Clip, moment: Moment): SourceMoment {
  if (clip.frameHold) return heldAt(clip.frameHold.frame);
  const { rate } = clip.speed;
  return momentAfter(clip, (moment.at - clip.start) * rate, clip.duration * rate, moment);
}

/** The source frame shown at a frame of the sequence, counted like the in-point. Speed ramps are not asked. */
export const sourceFrameAt = (clip: Clip, frame: number): number =>
  shownSourceFrame(momentAtSpeed(clip, momentOf(frame)));
