import type { Clip } from '../../../src/core/model/clip';

/** Whole frames that have passed. Forgives what rates such as 1/49 lose in floating point. */
export const passedFrames = (frames: number): number => Math.floor(frames + 1e-6);

/** Source frames that a clip uses, counted like its in-point. */
export function sourceSpan(clip: Clip): number {
  return Math.round(clip.duration * clip.speed.rate);
}

/**
 * The in-point of the part that starts `offset` frames into the clip and lasts `length` frames. Both may reach beyond
 * the clip. A reversed clip takes its later parts from earlier source frames.
 */
export function pieceInPoint(clip: Clip, offset: number, length: number): number {
  const skipped = clip.speed.reverse ? clip.duration - offset - length : offset;
  return clip.inPoint + Math.round(skipped * clip.speed.rate);
}

/** The source frame shown at a frame of the sequence, by hold, speed and direction. Speed ramps are not asked. */
export function sourceFrameAt(clip: Clip, frame: number): number {
  if (clip.frameHold) return clip.frameHold.frame;
  const last = sourceSpan(clip) - 1;
  const passed = passedFrames((frame - clip.start) * clip.speed.rate);
  return clip.inPoint + Math.max(0, Math.min(last, clip.speed.reverse ? last - passed : passed));
}
