/** The way that playing takes through a film, in frames. */
export interface Course {
  /** The first frame that is shown. */
  start: number;
  /** The frame before which it ends; backwards the last one that is shown. */
  end: number;
  /** Frames that pass while one passes at normal speed; below 0 backwards. Absent: 1. */
  rate?: number;
  /** Forwards: where it goes on after its end. Absent: it ends. */
  loopFrom?: number;
}

export const isBackwards = ({ rate = 1 }: Course): boolean => rate < 0;

/** How many frames it passes before it ends. */
export function courseLength(course: Course): number {
  const { start, end, loopFrom } = course;
  if (isBackwards(course)) return start - end + 1;
  return loopFrom === undefined || loopFrom >= end ? end - start : Infinity;
}

/** The frame that is shown when so many have passed. */
export function frameAfter(course: Course, passed: number): number {
  const { start, end, loopFrom = start } = course;
  if (isBackwards(course)) return start - passed;
  const beyond = passed - (end - start);
  return beyond < 0 ? start + passed : loopFrom + beyond % (end - loopFrom);
}

/** How many frames lie between this one and where the course jumps or ends. */
export function straightFrames(course: Course, passed: number): number {
  return isBackwards(course) ? courseLength(course) - passed : course.end - frameAfter(course, passed);
}
