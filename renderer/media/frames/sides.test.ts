/*
 * Checks how many pixels photos and graphics get when effects enlarge them in a 1920 by 1080
 * frame. Photos go through neededDetail, which counts the clip's own effects and those of
 * adjustment layers over it. Graphics go through graphicSizes, which also looks at the clip's
 * time, rounds the zoom to steps and limits the longer side.
 */
import { expect, test } from 'vitest';
import type { FrameLayer } from '../../../src/core/model/frameGraph';
import { drawnSides } from '../../model/frameGraph/sides';
import { effect, graph, layer } from '../../render/testing/graphs';
import { graphicSizes, neededDetail } from './sides';

const closeUp = effect('transform', { scaleHeight: 300 });

// The adjustment layer names closeUp in two fields, yet it counts once: 1920 × 3 = 5760, not × 9.
// The crop leaves half the width, so the photo needs twice as many pixels.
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

/**
 * At clip time 1 it has only reached 105, but that already asks for the size of its peak, 200.
 */
const zoom = { value: 100, animated: true, keyframes: [{ time: 0, value: 100 }, { time: 20, value: 200 }].map((key) => ({ ...key, interpolation: 'linear' as const })) };

// Steps are half powers of two: for 2.1, 2 × log2 is 2.14, rounded to 2, which gives a zoom of 2.
// A zoom of 20 is cut to 4096 / 1920, hence 1080 × 2.133 = 2304.
test.each([
  ['as it is', 100, 0, [1920, 1080]],
  ['made smaller', 50, 0, [1920, 1080]],
  ['a little larger', 105, 0, [1920, 1080]],
  ['enlarged', 200, 0, [3840, 2160]],
  ['a little more enlarged', 210, 0, [3840, 2160]],
  ['enlarged without end', 2000, 0, [4096, 2304]],
  // Exports lay it over the film pixel by pixel then.
  ['before a zoom', zoom, 0, [1920, 1080]],
  ['in a zoom', zoom, 1, [3840, 2160]],
])('a title that is shown %s has pixels for sharp letters', (_name, scale, clipTime, size) => {
  const source = { itemId: 'title', sourceFrame: 0, generator: 'graphic' as const, graphicId: 'title' };
  const sizes = graphicSizes(graph(1920, 1080, [layer('title', { source, clipTime, effects: [effect('motion', { scale })] })]));
  expect([...sizes.values()].map(({ width, height }) => [width, height])).toEqual([size]);
});
