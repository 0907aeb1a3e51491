import { expect, test } from 'vitest';
import type { FrameLayer } from '../../../src/core/model/frameGraph';
import { drawnSides } from '../../model/frameGraph/sides';
import { effect, graph, layer } from '../../render/testing/graphs';
import { graphicSizes, neededDetail } from './sides';

const closeUp = effect('transform', { scaleHeight: 300 });

test.each<[string, Partial<FrameLayer>, width: number]>([
  ['nothing', {}, 1920],
  ['a motion', { effects: [effect('motion', { scale: 200 })] }, 3840],
  ['a motion that only widens', { effects: [effect('motion', { uniformScale: false, scaleWidth: 200 })] }, 3840],
  ['a transform', { effects: [closeUp] }, 5760],
  ['an adjustment layer', { adjustmentEffects: [closeUp], adjustments: [{ clipId: 'above', clipTime: 0, effects: [closeUp] }] }, 5760],
  ['a crop', { effects: [effect('crop', { left: 25, right: 25, movriCrop: true })] }, 3840],
])('a picture has the pixels that it needs under %s', (_name, fields, width) => {
  expect(drawnSides(graph(1920, 1080, [layer('photo', fields)])).map((drawn) => neededDetail(drawn).width)).toEqual([width]);
});

test.each([
  ['as it is', 100, [1920, 1080]],
  ['made smaller', 50, [1920, 1080]],
  ['enlarged', 200, [3840, 2160]],
  ['enlarged without end', 2000, [4096, 2304]],
])('a title that is shown %s has pixels for sharp letters', (_name, scale, size) => {
  const source = { itemId: 'title', sourceFrame: 0, generator: 'graphic' as const, graphicId: 'title' };
  const sizes = graphicSizes(graph(1920, 1080, [layer('title', { source, effects: [effect('motion', { scale })] })]));
  expect([...sizes.values()].map(({ width, height }) => [width, height])).toEqual([size]);
});
