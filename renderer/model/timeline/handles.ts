import type { Clip } from '../../../src/core/model/clip';
import { curveOf, withinSource } from '../time/curve';
import { passedFrames, SLACK } from '../time/moment';
import { hasSpeedRamp } from '../time/speedRamp';
import { clipEnd } from './lookup';

/** Whether a clip lasts as long as one likes: no source of a held frame or a generated picture can end. */
export const isEndless = ({ frameHold, sourceDuration }: Clip): boolean => frameHold != null || sourceDuration == null;

/**
 * How much earlier a clip could begin and how much later it could end, in frames with fractions. Each may be infinite, or
 * negative: then the source doesn't cover so many of the clip's frames.
 */
export function handles(clip: Clip): [head: number, tail: number] {
  if (isEndless(clip)) return [Infinity, Infinity];
  const ends = [0, clip.sourceDuration!].map(curveOf(clip).when);
  const tail = Math.max(...ends) - clipEnd(clip);
  // The last picture of a ramp that stands already can go on doing so.
  return [clip.start - Math.min(...ends), hasSpeedRamp(clip) && tail <= SLACK - 1 ? Infinity : tail];
}

export const headHandle = (clip: Clip): number => Math.max(0, passedFrames(handles(clip)[0]));
export const tailHandle = (clip: Clip): number => Math.max(0, passedFrames(handles(clip)[1]));

/** Frames at the end of a clip with a ramp for which its last picture stands, since its file is over. With fractions. */
export function standingFrames(clip: Clip): number {
  const { at, when } = curveOf(clip);
  return clipEnd(clip) - when(withinSource(clip, at(clipEnd(clip))));
}
