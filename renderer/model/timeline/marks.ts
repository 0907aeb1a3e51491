import type { ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { clipEdges } from './snap';

/** What is marked of an item or of a sequence, in its own frames. The out point is the first one outside. */
export type Marks = Pick<Sequence, 'inPoint' | 'outPoint'>;

export const marksOf = ({ inPoint = null, outPoint = null }: Partial<Marks> = {}): Marks => ({ inPoint, outPoint });

/**
 * The out point that somebody means who sees a frame of a sequence: that one belongs to the range. Only whoever went to a cut means what
 * ends there, and not the first frame of the next shot.
 */
export function outPointAt(sequence: Sequence, frame: number): number {
  const isFirst = frame === 0 || frame === sequence.inPoint;
  return !isFirst && clipEdges(sequence).includes(frame) ? frame : frame + 1;
}

/** Lets an item's marks tell the same moments in a file that counts otherwise. What that no longer has, of so many frames, isn't marked. */
export function recountMarks(item: ProjectItem, count: (frame: number) => number, frames = Infinity): void {
  const marks = marksOf(item);
  if (marks.inPoint === null && marks.outPoint === null) return;
  const inPoint = marks.inPoint && Math.max(0, count(marks.inPoint));
  const outPoint = marks.outPoint && Math.min(frames, count(marks.outPoint));
  Object.assign(item, (inPoint ?? 0) < (outPoint ?? frames) ? { inPoint, outPoint } : { inPoint: null, outPoint: null });
}
