import type { Clip } from '../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames, rational } from '../../../src/core/time/rational';
import { playedSpan, sourceStart } from '../time/curve';
import { itemFrameAt, sourceRate } from '../time/itemTime';
import { momentOf } from '../time/moment';
import type { EditContext } from './edit';
import { sequenceTimebase } from './edit';
import { itemOf } from './shownClip';

/*
 * Marks in the source monitor, markers of items and ranges of subclips count the item's own frames; a clip's in-point
 * counts frames of its sequence. They are converted here.
 */

/** For items that tell no rate. */
const UNKNOWN_RATE = rational(25);

/** The rate at which an item's marks count, and the source monitor's playhead. */
export function itemRate(project: Project, item: ProjectItem | undefined): Rational {
  const nested = project.sequences[item?.sequenceId ?? ''];
  return nested?.settings.timebase ?? sourceRate(item, item?.frameRate ?? UNKNOWN_RATE);
}

/** Where a clip's source has to begin, counted like its in-point, to begin with this frame of the item. */
export function markToSource(mark: number, rate: Rational, timebase: Rational): number {
  const shown = (frame: number) => convertFrames(frame, timebase, rate);
  // The first whole frame that shows the marked one, or a later one of an item that runs faster.
  const whole = Math.max(0, Math.ceil(((2 * mark - 1) * timebase.num * rate.den) / (2 * timebase.den * rate.num)));
  const beyond = shown(whole) - mark;
  return beyond > 0 && whole > 0 ? whole - beyond / (shown(whole) - shown(whole - 1)) : whole;
}

/** The frame of the item that a clip shows first whose source begins there: the inverse of {@link markToSource}. */
export const sourceToMark = (position: number, rate: Rational, timebase: Rational): number =>
  itemFrameAt({ ...momentOf(position), from: 0, to: Infinity }, timebase, rate).frame;

/** A range of an item, in its own frames; the out point is the first one that doesn't belong to it. */
export interface SourceMarks {
  inPoint: number;
  outPoint: number;
}

/** The marks between which the source monitor shows what a clip plays of its item. */
export function marksOfClip(context: EditContext, clip: Clip): SourceMarks {
  const timebase = sequenceTimebase(context);
  const rate = itemRate(context.project, itemOf(context.project, clip.itemId));
  const start = clip.frameHold?.frame ?? sourceStart(clip);
  const inPoint = sourceToMark(start, rate, timebase);
  return { inPoint, outPoint: Math.max(inPoint + 1, sourceToMark(start + (clip.frameHold ? 1 : Math.round(playedSpan(clip))), rate, timebase)) };
}
