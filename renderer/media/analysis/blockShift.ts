import { STILL } from './motion';
import type { MotionFrame } from './pictures';
import { halved, meanAbsDiff } from './pictures';
import { refinedMotion } from './refinedMotion';

/** Pixels. */
export interface Shift {
  dx: number;
  dy: number;
}

/** The farthest movement that is looked for, as a share of the picture's width. */
const REACH = 0.1;
/** How often pictures are halved, less one, and the shortest side that is left. */
const LEVELS = 3;
const SMALLEST = 16;
/** Of the average difference at all places tried; what differs as much at its best place shows something else. */
const LIKE = 0.8;

/** The best whole shift up to `reach` pixels from a guess, which wins when no other is better. */
function nearestMatch(a: MotionFrame, b: MotionFrame, guess: Shift, reach: number, step: number, margin: number) {
  let best = { ...guess, difference: meanAbsDiff(a, b, guess.dx, guess.dy, step, margin) };
  let sum = 0;
  let count = 0;
  for (let dy = guess.dy - reach; dy <= guess.dy + reach; dy++) {
    for (let dx = guess.dx - reach; dx <= guess.dx + reach; dx++) {
      const difference = meanAbsDiff(a, b, dx, dy, step, margin);
      sum += difference;
      count++;
      if (difference < best.difference) best = { dx, dy, difference };
    }
  }
  return { ...best, average: sum / count };
}

/** Both pictures at full size, and at half of it while that shows enough, the smallest last. */
function pyramid(a: MotionFrame, b: MotionFrame): [MotionFrame, MotionFrame][] {
  const levels: [MotionFrame, MotionFrame][] = [[a, b]];
  for (let small = a; levels.length < LEVELS && Math.min(small.width, small.height) >= 2 * SMALLEST;) {
    const [from, to] = levels.at(-1)!;
    small = halved(from);
    levels.push([small, halved(to)]);
  }
  return levels;
}

/**
 * The translation that carries the content of picture `a` to picture `b`, to fractions of a pixel; nothing when `b`
 * shows something else or neither shows enough. At full size every `step`-th pixel is compared.
 */
export function findShift(a: MotionFrame, b: MotionFrame, step = 4): Shift | undefined {
  const levels = pyramid(a, b);
  const [smallA, smallB] = levels.pop()!;
  const reach = Math.max(2, Math.round(smallA.width * REACH));
  const first = nearestMatch(smallA, smallB, { dx: 0, dy: 0 }, reach, levels.length ? 2 : step, 2);
  if (!(first.difference < LIKE * first.average)) return undefined;
  let shift: Shift = first;
  for (const [level, [from, to]] of [...levels.entries()].reverse()) {
    shift = nearestMatch(from, to, { dx: 2 * shift.dx, dy: 2 * shift.dy }, 1, level ? 2 : step, 1);
  }
  const { dx, dy } = refinedMotion(a, b, { ...STILL, dx: shift.dx, dy: shift.dy }, 'position', step) ?? shift;
  return { dx, dy };
}
