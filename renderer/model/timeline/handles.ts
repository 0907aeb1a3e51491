import type { Clip } from '../../../src/core/model/clip';
import { passedFrames, sourceSpan, sourceStart } from '../time/clipSpeed';

const playedFrames = (clip: Clip, sourceFrames: number): number =>
  passedFrames(sourceFrames / Math.max(clip.speed.rate, 1e-9));

/** Held frames and generated pictures have no source that could end. */
const isUnlimited = (clip: Clip): boolean => !!clip.frameHold || clip.sourceDuration === undefined;

/** Frames of the sequence for which there is source before the in-point. May be infinite. */
export function inHandleFrames(clip: Clip): number {
  return isUnlimited(clip) ? Infinity : playedFrames(clip, sourceStart(clip));
}

/** Frames of the sequence for which there is source after the last frame used. May be infinite. */
export function outHandleFrames(clip: Clip): number {
  if (isUnlimited(clip)) return Infinity;
  return playedFrames(clip, Math.max(0, clip.sourceDuration! - clip.inPoint - sourceSpan(clip)));
}

/** How much earlier the clip could begin. May be infinite. */
export const headHandle = (clip: Clip): number => (clip.speed.reverse ? outHandleFrames(clip) : inHandleFrames(clip));

/** How much later the clip could end. May be infinite. */
export const tailHandle = (clip: Clip): number => (clip.speed.reverse ? inHandleFrames(clip) : outHandleFrames(clip));
