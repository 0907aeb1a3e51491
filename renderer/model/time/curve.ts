import type { Clip } from '../../../src/core/model/clip';
import { SLACK } from './moment';
import { hasSpeedRamp, isRemapping, pacesOf, positionAt, rampPartOf, timeAt } from './speedRamp';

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

/** Source frames that the clip plays, with fractions: as many as its ramp covers, if it has one, whatever length the clip has. */
export const playedSpan = (clip: Clip): number => rampPartOf(clip).end;

/** Lets the clip play its source from there on, forwards or backwards. */
export const goOnFrom = (clip: Clip, position: number): void =>
  setSourceStart(clip, clip.speed.reverse ? position - playedSpan(clip) : position);

/**
 * A clip plays a part of a curve from film frames to source frames: a straight line, or one that a speed ramp bends. The curve goes on
 * beyond the ends of the clip and of its file. A frame hold stops the picture alone, and isn't asked.
 */
export interface Curve {
  /** Where the source stands at a frame of the film, counted like `Clip.inPoint`. Both may have fractions. */
  at: (frame: number) => number;
  /** At which frame of the film it stands there. */
  when: (position: number) => number;
}

export function curveOf(clip: Clip): Curve {
  const ramp = pacesOf(clip);
  const begin = clip.start - timeAt(ramp, 0);
  const first = sourceStart(clip);
  const last = first + playedSpan(clip);
  return clip.speed.reverse
    ? { at: (frame) => last - positionAt(ramp, frame - begin), when: (position) => begin + timeAt(ramp, last - position) }
    : { at: (frame) => first + positionAt(ramp, frame - begin), when: (position) => begin + timeAt(ramp, position - first) };
}

/**
 * The nearest place in the source at which a clip can stand: one whose ramp outlasts its file does so at the file's end. Of a file whose length
 * nobody knows, that is what the clip plays.
 */
export function withinSource(clip: Clip, position: number): number {
  const { sourceDuration } = clip;
  const start = sourceStart(clip);
  const end = start + playedSpan(clip);
  const [first, last] = sourceDuration == null ? [start, end] : [Math.min(0, start), Math.max(end, sourceDuration)];
  return Math.max(first, Math.min(last, position));
}

/**
 * Where the clip's source would stand at a frame if no hold and no ramp had ever bent its time, with fractions. Linked clips
 * are in step while that is at the same distance.
 */
export function evenPosition(clip: Clip, frame: number): number {
  const { rate, reverse } = clip.speed;
  const { from, end } = rampPartOf(clip);
  const rampStart = sourceStart(clip) + (reverse ? end - from : from);
  const passed = (frame - curveOf(clip).when(rampStart)) * rate;
  return reverse ? rampStart - passed : rampStart + passed;
}

/** The clip at one speed from its ramp's first picture to the last, for whatever knows no ramps. */
export function atEvenSpeed(clip: Clip): Clip {
  if (!hasSpeedRamp(clip)) return clip;
  const { start, duration, speed, effects } = clip;
  const [first, last] = [start, start + duration].map((frame) => withinSource(clip, curveOf(clip).at(frame))) as [number, number];
  const even = { ...clip, effects: effects.filter((effect) => !isRemapping(effect)), speed: { ...speed, rate: Math.abs(last - first) / duration } };
  goOnFrom(even, first);
  return even;
}

/**
 * At which time of a clip a picture is seen now that was seen at a time of it `before`, whatever became of its source, speed, ramp and
 * direction. `length`: how long each picture lasts, where it isn't all that a frame passes.
 */
export function seenNow(clip: Clip, before: Clip, length = Infinity): (time: number) => number {
  const [was, is] = [curveOf(before), curveOf(clip)];
  const isTurned = clip.speed.reverse !== before.speed.reverse;
  return (time) => {
    const place = was.at(before.start + time);
    // Played the other way, a picture begins where it ended.
    const passed = isTurned ? Math.max(-length, Math.min(length, was.at(before.start + time + 1) - place)) : 0;
    const now = is.when(place + passed) - clip.start;
    return Math.abs(now - time) < SLACK ? time : now;
  };
}
