/*
 * Checks that the nearest remembered time with a living picture wins.
 */
import { expect, test } from 'vitest';
import { Moments } from './moments';

test('the nearest picture stands in, of those that are still there', () => {
  const kept = new Set([1, 4, 9]);
  const moments = new Moments((name, seconds) => (kept.has(seconds) ? `${name} ${seconds}` : undefined));
  for (const seconds of kept) moments.add('film', seconds);
  expect([moments.nearest('film', 6), moments.nearest('film', 8), moments.nearest('other', 8)]).toEqual(['film 4', 'film 9', null]);
  // Time 4 stays remembered, so the search itself must drop it: 1 is 3 away, 9 is 5.
  kept.delete(4);
  expect(moments.nearest('film', 4)).toBe('film 1');
  kept.clear();
  expect(moments.nearest('film', 4)).toBeNull();
});
