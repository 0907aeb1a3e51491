import { expect, test } from 'vitest';
import type { Placement } from './placement';
import { boundsInFrame, coversFrame, density, FILLING, fillsFrame, moved, nearestTurn, partPlaced, placed } from './placement';

const HD = { width: 1920, height: 1080 };
const STILL = { position: [0.5, 0.5], anchor: [0.5, 0.5], scale: [1, 1], rotation: 0 } as const;

const at = ({ x, y }: Placement, u: number, v: number) =>
  [x[0] * u + x[1] * v + x[2], y[0] * u + y[1] * v + y[2]].map((value) => Number(value.toFixed(4)));

test.each([
  ['the same shape', HD, undefined, 1, [0, 0, 1920, 1080], true],
  ['a square fitted', { width: 500, height: 500 }, undefined, 1, [420, 0, 1500, 1080], false],
  ['a square filling', { width: 500, height: 500 }, 'fill-frame', 1, [0, 0, 1920, 1080], true],
  ['its own size', { width: 960, height: 540 }, 'none', 1, [480, 270, 1440, 810], false],
  ['its own size in a half-size preview', { width: 1920, height: 1080 }, 'none', 0.5, [480, 270, 1440, 810], false],
] as const)('%s', (_, source, scaling, scale, [left, top, right, bottom], covers) => {
  const placement = placed(source, HD, scaling, scale);
  const bounds = boundsInFrame(placement, HD);
  const distances = [left, top, right, bottom].map((edge, index) => Math.abs((bounds[index] ?? 0) - edge));
  expect(Math.max(...distances)).toBeLessThanOrEqual(2);
  expect(coversFrame(placement)).toBe(covers);
});

test.each([[360, 202], [1080, 608], [202, 114]])('a wide picture leaves no line free in its own shape, rounded to %i × %i', (width, height) => {
  expect(placed(HD, { width, height }, undefined, width / HD.width)).toEqual(FILLING);
});

test('a quarter turn shows what lay above to the right', () => {
  const turned = moved(placed(HD, HD, undefined, 1), { ...STILL, rotation: Math.PI / 2 }, 16 / 9);
  const pixel = 100;
  expect(at(turned, 0.5 + pixel / 1920, 0.5)).toEqual([0.5, Number((0.5 - pixel / 1080).toFixed(4))]);
});

test('a picture that fills the frame can be moved in it; a moved frame keeps cut away what it had', () => {
  const square = placed({ width: 1000, height: 1000 }, HD, 'fill-frame', 1);
  expect(moved(square, { ...STILL, position: [0.5, 0.8] }, 16 / 9, 'picture').window).toEqual([0, 0, 1, 1]);
  const small = moved(square, { ...STILL, scale: [0.5, 0.5] }, 16 / 9);
  expect(small.window.map((side) => Number(side.toFixed(4)))).toEqual([0, 0.2188, 1, 0.7813]);
  expect(boundsInFrame(small, HD)).toEqual([479, 269, 1441, 811]);
  expect(density(small, { width: 1000, height: 1000 }, HD)[0]).toBeCloseTo(1000 / 960, 6);
  expect(fillsFrame(small)).toBe(false);
  expect(fillsFrame(moved(placed(HD, HD, undefined, 1), STILL, 16 / 9))).toBe(true);
});

const FULL = { ...HD, scale: 1 };

test.each([
  ['fitted', undefined, [420, 0, 1500, 1080], false],
  ['filling', 'fill-frame', [0, 0, 1920, 1080], true],
] as const)('the kept part of a picture is framed like a whole one: %s', (_, scaling, bounds, covers) => {
  const square = partPlaced(HD, [0.4375, 0, 1, 1], FULL, scaling);
  expect(at(square, 0.5, 0.5)).toEqual([0.7188, 0.5]);
  expect(boundsInFrame(square, HD).every((edge, index) => Math.abs(edge - (bounds[index] ?? 0)) <= 2)).toBe(true);
  expect(coversFrame(square)).toBe(covers);
});

test.each([[0, [0.2, 0.3]], [100, [0.3, 0.8]], [-170, [0.8, 0.7]], [-80, [0.7, 0.2]]])(
  'turned by %i°, a picture lies nearest to whole quarters of a turn', (degrees, place) => {
    const turned = moved(placed(HD, HD, undefined, 1), { ...STILL, rotation: degrees * Math.PI / 180 }, 16 / 9);
    expect(at(nearestTurn(turned), 0.2, 0.3)).toEqual(place);
  });
