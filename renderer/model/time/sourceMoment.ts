import type { Clip } from '../../../src/core/model/clip';
import { sourceSpan } from './clipSpeed';
import { hasSpeedRamp, rampSpan, remapTime } from './speedRamp';

/** An instant, in frames with fractions. */
export interface Moment {
  at: number;
  /** Time runs backwards here, so that the frame shown is the one that ends at the instant. */
  backwards: boolean;
  /** The nearest frame is shown, not the one that covers the instant: the rule of speed ramps. */
  nearest: boolean;
}

/** An instant in a clip's source, counted like `Clip.inPoint`, and the whole frames [from, to) that the clip uses. */
export interface SourceMoment extends Moment {
  from: number;
  to: number;
}

export const momentOf = (frame: number): Moment => ({ at: frame, backwards: false, nearest: false });

/** The whole frame that is shown at an instant. */
export function shownFrame({ at, backwards, nearest }: Moment): number {
  // The small part forgives what rates such as 1/49 lose in floating point.
  const slack = nearest ? 0.5 : 1e-6;
  return backwards ? Math.ceil(at - slack) - 1 : Math.floor(at + slack);
}

/**
 * The map of time: where a clip's source stands at an instant of its sequence, by hold, speed, ramp and direction.
 * Keeps fractions, since sound needs them, and fast media in slow motion too.
 */
export function sourceMoment(clip: Clip, moment: Moment): SourceMoment {
  if (clip.frameHold) {
    const { frame } = clip.frameHold;
    return { ...momentOf(frame), from: frame, to: frame + 1 };
  }
  const ramped = hasSpeedRamp(clip);
  const time = moment.at - clip.start;
  const passed = ramped ? remapTime(clip, time) : time * clip.speed.rate;
  const to = clip.inPoint + Math.max(1, ramped ? rampSpan(clip) : sourceSpan(clip));
  return {
    at: clip.speed.reverse ? to - passed : clip.inPoint + passed,
    backwards: moment.backwards !== clip.speed.reverse,
    nearest: moment.nearest || ramped,
    from: clip.inPoint,
    to,
  };
}

/** The source frame shown at a frame of the sequence, counted like the in-point. */
export function remappedSourceFrame(clip: Clip, frame: number): number {
  const source = sourceMoment(clip, momentOf(frame));
  return Math.max(source.from, Math.min(source.to - 1, shownFrame(source)));
}
