import { expect, test } from 'vitest';
import { HandPace } from './handPace';

/** Wishes at these times, after whole pictures that take so long. */
function wishes(frameMs: number, ...times: number[]): boolean[] {
  const pace = new HandPace();
  pace.drewWhole(frameMs);
  return times.map((time) => pace.wantsSmall(time));
}

test('pictures are small only while a hand moves that whole ones don\'t keep up with', () => {
  expect(wishes(50, 1000, 1020, 1040, 1400, 1420)).toEqual([false, true, true, false, true]);
  expect(wishes(16.7, 1000, 1020, 1040)).toEqual([false, false, false]);
});
