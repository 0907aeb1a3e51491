/*
 * Runs a few readings of one channel through holdLevels, starting from NO_LEVELS, and checks which
 * peak and valley remain.
 */
import { expect, test } from 'vitest';
import { HOLD_MS, holdLevels, NO_LEVELS } from './heldLevels';

test('the loudest and the quietest moment stay marked for a while, or until they are passed', () => {
  const marks = (isStatic: boolean, ...levels: [level: number, at: number][]) => {
    const { peaks, valleys } = levels.reduce((held, [level, at]) => holdLevels(held, [level], at, isStatic), NO_LEVELS);
    return [peaks[0]!.level, valleys[0]!.level];
  };
  const moments = [[-20, 0], [-6, 100], [-40, 200], [-12, 300]] as [number, number][];
  expect(marks(false, ...moments)).toEqual([-6, -40]);
  // At 3150 ms the peak from 100 is 3050 ms old and gives way; the valley from 200, 2950 ms old,
  // stays.
  expect(marks(false, ...moments, [-12, 150 + HOLD_MS])).toEqual([-12, -40]);
  expect(marks(true, ...moments, [-12, 10 * HOLD_MS], [-3, 10 * HOLD_MS])).toEqual([-3, -40]);
});
