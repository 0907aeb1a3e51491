/** An instant, in frames with fractions. */
export interface Moment {
  at: number;
  /** Time runs backwards here, so that the frame shown is the one that ends at the instant. */
  backwards: boolean;
  /** The nearest frame is shown, not the one that covers the instant: the rule of speed ramps. */
  nearest: boolean;
}

/** An instant in a clip's source, counted like `Clip.inPoint`, and the frames [from, to) that the clip touches. */
export interface SourceMoment extends Moment {
  from: number;
  to: number;
}

export const momentOf = (frame: number): Moment => ({ at: frame, backwards: false, nearest: false });

/** Frames that rates such as 1/49 lose in floating point. */
export const SLACK = 1e-6;

/** Whole frames that have passed. */
export const passedFrames = (frames: number): number => Math.floor(frames + SLACK);

/** Whether a position misses every whole frame by more than rounding, half up, explains. */
export const isBetweenFrames = (position: number, rounding = 2 * SLACK): boolean =>
  Math.abs(position - SLACK - Math.round(position)) >= rounding;

/** The whole frame that is shown at an instant. */
export function shownFrame({ at, backwards, nearest }: Moment): number {
  const slack = SLACK + (nearest ? 0.5 : 0);
  return backwards ? Math.ceil(at - slack) - 1 : Math.floor(at + slack);
}

/** A source that stands still there, also between two frames. */
export const heldAt = (frame: number): SourceMoment =>
  ({ ...momentOf(frame), from: Math.floor(frame), to: Math.ceil(frame - SLACK) + 1 });

/** The whole frame of a source that is shown at an instant, of those that the clip touches. */
export const shownSourceFrame = (source: SourceMoment): number =>
  Math.max(source.from, Math.min(source.to - 1, shownFrame(source)));

/** Where the source has to stand still to show the same. A fraction chooses among the frames of an item that runs faster than the sequence. */
export function standingPosition(source: SourceMoment): number {
  const shown = shownSourceFrame(source);
  const isExact = !source.backwards && !source.nearest && source.at > shown + SLACK && source.at < shown + 1;
  return isExact ? source.at : shown;
}
