/*
 * Checks the heights that single curves give at chosen places, and the rows of a table built
 * without curves.
 */
import { expect, test } from 'vitest';
import { buildCurvesLut, FLAT_HUE_CURVE, IDENTITY_CURVE, sampleCurve } from './curves';

test.each([
  ['no points', [], 1.4, 1.4],
  ['one point', [0.5, 0.2], -0.3, -0.3],
  ['identity', IDENTITY_CURVE, 0.37, 0.37],
  ['identity above 1', IDENTITY_CURVE, 1.5, 1],
  ['flat', FLAT_HUE_CURVE, 0.95, 0.5],
  ['before the first point', [0.2, -0.5, 1, 1], 0.1, -0.5],
  ['a step reads its right side', [0, 0, 0.5, 0.1, 0.5, 0.9, 1, 1], 0.500001, 0.9],
  // The tangents are 1.5 at the left end and 1 in the middle.
  ['three points', [0, 0, 0.5, 0.75, 1, 1], 0.25, 0.375 + 0.5 / 8 * (1.5 - 1)],
])('%s', (_, points, x, y) => {
  expect(sampleCurve(points, x)).toBeCloseTo(y, 5);
});

test('a table without curves changes nothing', () => {
  const table = buildCurvesLut({});
  expect(table.length).toBe(9 * 256);
  // Sample 51 of 256 stands at 51 / 255 = 0.2, and an identity row holds its own place as height.
  // Rows 0 to 3 are of that sort.
  for (const row of [0, 3]) expect(table[row * 256 + 51]).toBeCloseTo(0.2, 6);
  for (const row of [4, 8]) expect(table.slice(row * 256, row * 256 + 256).every((value) => value === 0.5)).toBe(true);
});
