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

/** How much earlier a clip could begin and how much later it could end. Each may be infinite. */
function handles(clip: Clip): [head: number, tail: number] {
  const { frameHold, speed: { reverse } } = clip;
  if (!frameHold && hasSpeedRamp(clip)) {
    const ahead = sourceAhead(clip);
    const [before, after] = [ahead === Infinity ? Infinity : sourceStart(clip), Math.max(0, ahead - playedSpan(clip))];
    return rampHandles(clip, reverse ? after : before, reverse ? before : after).map((frames) => Math.max(0, passedFrames(frames))) as [number, number];
  }
  const [before, after] = [inHandleFrames(clip), outHandleFrames(clip)];
  return reverse ? [after, before] : [before, after];
}

export const headHandle = (clip: Clip): number => handles(clip)[0];
export const tailHandle = (clip: Clip): number => handles(clip)[1];
