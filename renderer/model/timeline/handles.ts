import type { Clip } from '../../../src/core/model/clip';
import { passedFrames, sourceStart } from '../time/clipSpeed';
import { hasSpeedRamp, playedSpan, rampHandles } from '../time/speedRamp';

const playedFrames = (clip: Clip, sourceFrames: number): number =>
  passedFrames(sourceFrames / Math.max(clip.speed.rate, 1e-9));

/** Source frames from the in-point on. Infinite for held frames and generated pictures: no source of theirs can end. */
export const sourceAhead = ({ frameHold, sourceDuration, inPoint }: Clip): number =>
  (frameHold || sourceDuration == null ? Infinity : sourceDuration - inPoint);

/** Frames of the sequence for which there is source before the in-point. May be infinite. */
export function inHandleFrames(clip: Clip): number {
  return sourceAhead(clip) === Infinity ? Infinity : playedFrames(clip, sourceStart(clip));
}

/** Frames of the sequence for which there is source after the last frame used. May be infinite. */
export function outHandleFrames(clip: Clip): number {
  return playedFrames(clip, Math.max(0, sourceAhead(clip) - playedSpan(clip)));
}

/**
 * How much earlier a clip could begin and how much later it could end, in frames with fractions. Each may be infinite, or
 * negative: then the source doesn't cover so many of the clip's frames.
 */
export function handles(clip: Clip): [head: number, tail: number] {
  const ahead = sourceAhead(clip);
  const [before, after] = [ahead === Infinity ? Infinity : sourceStart(clip), ahead - playedSpan(clip)];
  const sides: [number, number] = clip.speed.reverse ? [after, before] : [before, after];
  if (!clip.frameHold && hasSpeedRamp(clip)) return rampHandles(clip, ...sides);
  const rate = Math.max(clip.speed.rate, 1e-9);
  return [sides[0] / rate, sides[1] / rate];
}

export const headHandle = (clip: Clip): number => Math.max(0, passedFrames(handles(clip)[0]));
export const tailHandle = (clip: Clip): number => Math.max(0, passedFrames(handles(clip)[1]));
