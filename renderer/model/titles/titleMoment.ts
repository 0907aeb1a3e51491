import type { Clip } from '../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { heldTime } from '../time/sourceMoment';
import { itemDurationFrames } from '../timeline/items';

/** A title's own time, in frames of its own that may have fractions. */
export interface TitleMoment {
  frame: number;
  /** How long it is where it is shown. */
  duration: number;
  /** How long it was when its keyframes were made. */
  madeFor: number;
}

/** The rate at which a title counts its frames: that of the sequence that it was made in. */
export const titleRate = ({ frameRate }: Pick<ProjectItem, 'frameRate'>, timebase: Rational): Rational => frameRate ?? timebase;

/** How many of a title's own frames pass in one of the sequence that shows it. */
function titleSpeed(item: Pick<ProjectItem, 'frameRate'>, timebase: Rational): number {
  const { num, den } = titleRate(item, timebase);
  return (num * timebase.den) / (den * timebase.num);
}

/** How long a title is where it is shown, in frames of its own. */
export const titleLength = (item: Pick<ProjectItem, 'frameRate'>, { whole, duration }: Clip, timebase: Rational): number =>
  (whole?.duration ?? duration) * titleSpeed(item, timebase);

/**
 * Where a title stands at a frame of the sequence that shows it. Of one that was cut, each piece goes on where the one before
 * ends; a held one stands still.
 */
export function titleMoment(project: Project, item: ProjectItem, clip: Clip, frame: number, timebase: Rational): TitleMoment {
  const passed = clip.frameHold ? heldTime(clip) : frame - clip.start;
  return {
    frame: ((clip.whole?.before ?? 0) + passed) * titleSpeed(item, timebase),
    duration: titleLength(item, clip, timebase),
    madeFor: itemDurationFrames(project, item, titleRate(item, timebase)),
  };
}
