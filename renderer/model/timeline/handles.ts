import type { Clip } from '../../../src/core/model/clip';
import { passedFrames, sourceSpan, sourceStart } from '../time/clipSpeed';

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
  return playedFrames(clip, Math.max(0, sourceAhead(clip) - sourceSpan(clip)));
}

/** How much earlier the clip could begin. May be infinite. */
export const headHandle = (clip: Clip): number => (clip.speed.reverse ? outHandleFrames(clip) : inHandleFrames(clip));

/** How much later the clip could end. May be infinite. */
export const tailHandle = (clip: Clip): number => (clip.speed.reverse ? inHandleFrames(clip) : outHandleFrames(clip));
