import { afterAll, expect, test } from 'vitest';
import { GpuCompositor } from './compositor';
import { drawn, effect, graph, layer, options, picture, plain } from './testing/graphs';

const compositor = new GpuCompositor(new OffscreenCanvas(16, 16));
afterAll(() => compositor.dispose());

const RED = [255, 0, 0, 255] as const;
const BLUE = [0, 0, 255, 255] as const;

test('a picture keeps its top row at the top, also when read back', () => {
  const frame = graph(8, 4, [layer('a')]);
  const at = drawn(compositor, frame, options({ a: picture(8, 4, (x, y) => [x * 30, y * 60, 7, 255]) }));
  expect([at(0, 0), at(7, 0), at(7, 3)]).toEqual([[0, 0, 7, 255], [210, 0, 7, 255], [210, 180, 7, 255]]);
  expect(compositor.pickPixel(7, 3)?.map((value) => Math.round(value * 255))).toEqual([210, 180, 7, 255]);
  expect(compositor.pickPixel(8, 0)).toBeNull();
  expect(compositor.pickPixel(0, -1)).toBeNull();
});

test('half-transparent layers lie over each other once', () => {
  const pictures = { a: plain(4, 4, RED), b: plain(4, 4, BLUE) };
  const at = drawn(compositor, graph(4, 4, [layer('a', { opacity: 0.5 }), layer('b', { opacity: 0.5 })]), options(pictures));
  expect(at(1, 1)).toEqual([64, 0, 128, 255]);
  const alone = graph(4, 4, [layer('a', { opacity: 0.5 })]);
  expect(drawn(compositor, alone, options(pictures, { background: 'transparent' }))(1, 1)).toEqual([255, 0, 0, 128]);
});

test('effects', () => {
  const at = drawn(compositor, graph(8, 8, [layer('a', { effects: [effect('horizontal-flip'), effect('gaussian-blur', { blurriness: 0 })] })]),
    options({ a: picture(8, 8, (x) => [x * 30, 0, 0, 255]) }));
  expect(at(0, 0)).toEqual([210, 0, 0, 255]);
});
