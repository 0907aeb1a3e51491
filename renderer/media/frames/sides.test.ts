import { expect, test } from 'vitest';
import type { FrameLayer } from '../../../src/core/model/frameGraph';
import { drawnSides } from '../../model/frameGraph/sides';
import { effect, graph, layer } from '../../render/testing/graphs';
import { neededDetail } from './sides';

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
