/*
 * Checks the arithmetic of leaving on plain widths, without a page.
 */
import { expect, test } from 'vitest';
import { leaving } from './fitting';

const row = (...widths: number[]) => widths.map((width) => ({ width: Math.abs(width), keep: width < 0 }));

// A negative width marks a thing that stays.
test.each([
  ['all fit', row(40, 40, 40), 128, [false, false, false]],
  ['the last leaves, and makes room for the button', row(40, 40, 40), 127, [false, false, true]],
  ['a small one behind a wide one leaves with it', row(40, 90, 10), 130, [false, true, true]],
  ['what stays keeps its room', row(40, 40, -40), 110, [false, true, false]],
  ['nothing but what stays', row(40, -40), 60, [true, false]],
])('%s', (_, things, room, gone) => {
  // Gap 4, button 20: three 40s need 128. At 127 the button leaves 107, and 44 for each gives 63,
  // 19, -25: the third goes.
  expect(leaving(things, 4, room, 20)).toEqual(gone);
});
