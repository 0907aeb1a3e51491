/*
 * Checks that length, order of frames and distance to the next jump agree for courses that end,
 * run backwards or loop.
 */
import { expect, test } from 'vitest';
import type { Course } from './course';
import { courseLength, frameAfter, straightFrames } from './course';

const frames = (course: Course, count: number) => Array.from({ length: count }, (_, passed) => frameAfter(course, passed));

test('a course ends, runs backwards, or goes on where it is told', () => {
  const once = { start: 3, end: 6 };
  expect([courseLength(once), frames(once, 3), straightFrames(once, 1)]).toEqual([3, [3, 4, 5], 2]);
  const back = { start: 3, end: 0, rate: -2 };
  expect([courseLength(back), frames(back, 4), straightFrames(back, 1)]).toEqual([4, [3, 2, 1, 0], 3]);
  // With two passed, 2 + 0 % 4 leads back to frame 2. With three passed frame 3 is shown, so 6 - 3
  // remain.
  const loop = { start: 4, end: 6, loopFrom: 2 };
  expect([courseLength(loop), frames(loop, 8), straightFrames(loop, 3)]).toEqual([Infinity, [4, 5, 2, 3, 4, 5, 2, 3], 3]);
  // Nothing to repeat.
  expect(courseLength({ start: 4, end: 6, loopFrom: 6 })).toBe(2);
});
