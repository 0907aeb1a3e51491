/*
 * These tests hold the software renderer to pixel values that can be worked out by hand. Small
 * rasters or one-pixel sources go through a single step (a blur, an effect, a transition, a
 * monitor mode) or through the whole frame renderer, and chosen pixels are then compared. Where no
 * fixed number is at hand, the reference is a second, slower reckoning, the untouched input or the
 * drawing with defaults. Two tests look at names instead: which effects of a graph the renderer
 * leaves out, and how people read them.
 */
import { expect, test } from 'vitest';
import { createClip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { createEffectInstance } from '../../../src/core/model/effects';
import type { Transition } from '../../../src/core/model/transitions';
import { setFx } from '../../model/simple/fx';
import { effect, graph, layer } from '../testing/graphs';
import { boxBlur } from './boxBlur';
import { channelDisplayPixels } from './channelDisplay';
import { applySoftwareEffect } from './effects';
import { countingLeaderRaster, generatorRaster } from './generators';
import type { Pixels } from './laid';
import { leftOutInSoftware } from './leftOut';
import { softwareLuma } from './measures';
import type { Raster, Rgba } from './raster';
import { bilinearSample, makeRaster, mapPixels, rasterToRgba8 } from './raster';
import { renderFrameSoftware } from './renderFrame';
import { applyRuzudodSoftware } from './ruzudod';
import { isSoftwareEffect, unsupportedSoftwareEffects } from './softwareEffects';
import { renderTransitionSoftware } from './transitions/renderTransition';

/**
 * At scale 1 a blurriness of 1 is a box radius of 1, which the blur test below relies on.
 */
const FULL_SIZE = { luma: softwareLuma(), scale: 1 };
const BLACK: Rgba = [0, 0, 0, 1];
const WHITE: Rgba = [1, 1, 1, 1];

/**
 * Pixels lie row by row, four floats each: in a picture 5 wide, pixel (4, 3) starts at (3 * 5 + 4)
 * * 4 = 76. The copy into a plain array lets `toEqual` compare it with array literals.
 */
const pixel = ({ data, width }: Raster, x: number, y = 0): number[] => {
  const at = (y * width + x) * 4;
  return Array.from(data.subarray(at, at + 4));
};
/**
 * Walks `expected`, so surplus entries in `values` go unchecked. The tolerance is needed because
 * 32-bit floats can't hold numbers like 0.2 exactly.
 */
const near = (values: ArrayLike<number>, expected: readonly number[]) =>
  expected.forEach((value, k) => expect(values[k]).toBeCloseTo(value, 5));

/** A picture without a pattern. */
const noise = (width: number, height: number): Raster =>
  mapPixels(makeRaster(width, height), (_r, _g, _b, _a, _u, _v, at) => [at * 37 % 101 / 100, at * 53 % 97 / 96, at * 71 % 89 / 88, 1]);

test('values become bytes, whatever they are', () => {
  // Both ends are clamped, 0.5 * 255 = 127.5 rounds up to 128, and NaN has to become 0.
  const raster: Raster = { width: 1, height: 1, data: Float32Array.of(-0.2, 1.5, 0.5, NaN) };
  expect(Array.from(rasterToRgba8(raster))).toEqual([0, 255, 128, 0]);
});

test('a picture is read up to its edges and is transparent beyond', () => {
  const raster = noise(5, 4);
  // Coordinates run from 0 to 1 with both ends included, so (1, 1) is the last pixel of the 5 by 4
  // picture, with no mixing.
  expect(bilinearSample(raster, 1, 1)).toEqual(pixel(raster, 4, 3));
  // `noise` is opaque throughout, so an alpha of 0 can only mean that the sample fell outside. NaN
  // has to count as outside too.
  expect(bilinearSample(raster, 1.001, 1)).toEqual([0, 0, 0, 0]);
  expect(bilinearSample(raster, NaN, 0.5)).toEqual([0, 0, 0, 0]);
});

/** The mean of a box, its edge pixels standing for what lies beyond, reckoned the long way. */
function boxMean(raster: Raster, x: number, y: number, radius: number): number[] {
  const sums = [0, 0, 0, 0];
  // Clamps a coordinate into the picture: with a side of 9, -1 becomes 0 and 10 becomes 8.
  const inside = (value: number, side: number) => Math.min(side - 1, Math.max(0, value));
  for (let dy = -radius; dy <= radius; dy++) {
    for (let dx = -radius; dx <= radius; dx++) {
      pixel(raster, inside(x + dx, raster.width), inside(y + dy, raster.height)).forEach((value, k) => { sums[k]! += value; });
    }
  }
  // Repeated edge pixels count in the divisor as well: radius 1 always divides by 9, even in a
  // corner, where only four different pixels are met.
  return sums.map((sum) => sum / (2 * radius + 1) ** 2);
}

test.each([1, 3, 12])('a box blur of radius %i is the mean of its neighbourhood', (radius) => {
  const raster = noise(9, 7);
  const blurred = boxBlur(raster, radius);
  // Two opposite corners, the middle and a third corner. At radius 12 the box is larger than the 9
  // by 7 picture and hangs over on every side.
  for (const [x, y] of [[0, 0], [4, 3], [8, 6], [7, 0]] as const) near(pixel(blurred, x, y), boxMean(raster, x, y, radius));
});

test('a blur rounds its radius, and what is transparent darkens no edge', () => {
  const raster = noise(9, 7);
  const blurred = (blurriness: number) => applySoftwareEffect(raster, effect('gaussian-blur', { blurriness }), 0, FULL_SIZE);
  // 0.9 comes down to radius 0, and then the very same raster is handed back, not a copy.
  expect(blurred(0.9)).toBe(raster);
  expect(blurred(1)).toEqual(boxBlur(raster, 1));
  const half = mapPixels(makeRaster(6, 1), (_r, _g, _b, _a, u) => (u < 0.5 ? WHITE : [0, 0, 0, 0]));
  // Pixel 3 is the first transparent one; its box holds pixels 2, 3 and 4, of which one is opaque,
  // hence alpha 1/3. Colour is weighted by alpha and stays white, where a plain mean would darken
  // it to 1/3.
  near(pixel(boxBlur(half, 1), 3), [1, 1, 1, 1 / 3]);
});

test('effects that change nothing leave the outermost pixels', () => {
  const raster = noise(20, 12);
  for (const id of ['crop', 'edge-feather', 'opacity', 'alpha-adjust', 'sharpen']) {
    // The whole picture is compared, border included, since a sample that slips past the edge
    // would come back transparent.
    near(applySoftwareEffect(raster, effect(id), 0, FULL_SIZE).data, Array.from(raster.data));
  }
  // Of the mosaic only the alpha of the last corner is checked; its colours are not compared.
  expect(pixel(applySoftwareEffect(raster, effect('mosaic'), 0, FULL_SIZE), 19, 11)[3]).toBe(1);
});

test.each([
  ['brightness-contrast', { brightness: 'much', contrast: [] }],
  ['tint', { mapBlack: 5, mapWhite: null, amount: { value: null } }],
  ['motion', { position: 'left', scale: 'full', rotation: true }],
  ['mosaic', { horizontalBlocks: {}, verticalBlocks: '7' }],
  ['ruzudod', { exposure: 'high', rgbCurve: 'steep', shadowsWheel: 3 }],
])('values of the wrong kind count as the default: %s %o', (id, params) => {
  const raster = noise(16, 9);
  // The cast lets wrongly typed values past the compiler, as they might come from stored data.
  const drawn = (given: object) => applySoftwareEffect(raster, effect(id, given as never), 0, FULL_SIZE).data;
  // The reference is the drawing without parameters, so the defaults may change without touching
  // this test. Even the string '7' has to give the same picture as no value.
  expect(drawn(params)).toEqual(drawn({}));
});

test('under "Highlights" and "Shadows" what was brighter stays brighter', () => {
  const ramp = mapPixels(makeRaster(256, 1), (_r, _g, _b, _a, u) => [u, u, u, 1]);
  // Two sliders at three settings each, six cases in all.
  for (const [id, value] of ['highlights', 'shadows'].flatMap((slider) => [-100, -40, 100].map((at) => [slider, at] as const))) {
    const { data } = applySoftwareEffect(ramp, effect('ruzudod', { [id]: value }), 0, FULL_SIZE);
    // Compares red with the pixel to the left, four floats back. The 1e-6 allows for rounding on
    // flat stretches.
    for (let x = 1; x < 256; x++) expect(data[x * 4]).toBeGreaterThanOrEqual(data[x * 4 - 4]! - 1e-6);
  }
});

test('a vignette that is put on with one touch darkens the edges and hides nothing', () => {
  const clip = createClip({ kind: 'video', itemId: 'photo', name: '', start: 0, duration: 30 });
  // Has to come first: `clip.effects[0]` below is what this call puts on the clip.
  setFx(clip, 'vignette', true);
  const white = mapPixels(makeRaster(33, 33), () => WHITE);
  const dark = applyRuzudodSoftware(white, clip.effects[0]!, 0, FULL_SIZE);
  // An odd side of 33 gives a true middle pixel, (16, 16), which must stay exactly 1.
  const [middle, edge, corner] = [[16, 16], [16, 0], [0, 0]].map(([x, y]) => pixel(dark, x!, y)[0]!);
  expect(middle).toBe(1);
  expect(edge).toBeGreaterThan(0.6);
  expect(corner).toBeGreaterThan(0.4);
  expect(corner).toBeLessThan(0.7);
});

test('what is left out is named once, in the order met', () => {
  const nested = graph(4, 4, [layer('c', { effects: [effect('echo')] })]);
  // `alpha-adjust` can be drawn without a mask; the matte alone gets it onto the list.
  const masked = effect('alpha-adjust', {}, { masks: [{ kind: 'matte' } as never] });
  const above = { clipId: 'above', clipTime: 0, effects: [effect('node-grade'), effect('noise')] };
  const layers = [
    layer('a', { effects: [effect('node-grade'), effect('tint'), effect('posterize-time')] }),
    layer('b', { effects: [masked], adjustments: [above] }),
    layer('c', { source: { itemId: 'c', sourceFrame: 0, nested } }),
  ];
  // `node-grade` is met on the first layer and again in the adjustment of the second, yet appears
  // once. `echo` comes from the graph nested inside the third layer, so the search has to descend
  // into sources.
  expect(unsupportedSoftwareEffects(graph(4, 4, layers))).toEqual(['node-grade', 'alpha-adjust', 'noise', 'echo']);
  expect([isSoftwareEffect('ruzudod'), isSoftwareEffect('node-grade')]).toEqual([true, false]);
});

test('people read what is left out, of a grade only what would be seen', () => {
  const leftOut = (...effects: EffectInstance[]) => leftOutInSoftware(graph(4, 4, [layer('a', { effects })]));
  // Only `exposure` is drawn; each of the other four values should add one entry to the brackets
  // below.
  const grade = { exposure: 1, look: 'teal-orange', inputLUT: 'slog3-rec709', hueVsSat: [0, 0.2, 1, 0.5], hslSaturation: 40 };
  // An unknown id stands for itself. The partly drawn grade comes last, although it is the second
  // effect on the layer.
  expect(leftOut(effect('node-grade'), effect('ruzudod', grade), effect('from elsewhere')))
    .toEqual(['Color Nodes', 'from elsewhere', 'Ruzudod Color (Input LUT, Creative, Hue vs Sat, HSL Secondary)']);
  const joined = (effectId: string) => leftOutInSoftware(graph(4, 4, [layer('a', { transition: { instance: { effectId } as Transition, progress: 0.5 } })]));
  expect([joined('page-peel'), joined('from elsewhere')]).toEqual([[], ['from elsewhere']]);
  // With the four sections switched off, none of the undrawn values would be seen, so nothing is
  // reported.
  const off = { basicEnabled: false, creativeEnabled: false, curvesEnabled: false, hslEnabled: false };
  expect([leftOut(effect('ruzudod', { ...grade, ...off })), leftOut(effect('ruzudod', { exposure: 1, vignetteAmount: 2 }))]).toEqual([[], []]);
});

const plain = (r: number, g: number, b: number, a = 255): Pixels => ({ width: 1, height: 1, data: Uint8Array.of(r, g, b, a) });

test('an effect that is left out, a masked one too, leaves its clip as it is', async () => {
  // Opacity 0 makes a mistake visible: if the effect were applied without its mask, the pixel
  // would vanish.
  const masked = createEffectInstance({ id: 'alpha-adjust', name: '', params: [] }, {
    params: { opacity: 0 }, masks: [{ kind: 'matte', inverted: true } as never],
  });
  const frame = graph(1, 1, [layer('a', { effects: [masked, effect('noise'), effect('from elsewhere')] })]);
  near(pixel(await renderFrameSoftware(frame, () => plain(255, 0, 51), { fps: 25 }), 0), [1, 0, 0.2, 1]);
});

test.each<[string, Rgba, Partial<ReturnType<typeof layer>>, number[]]>([
  ['half a layer over an opaque base', BLACK, { opacity: 0.5 }, [0.5, 0.5, 0.5, 1]],
  ['half a layer over nothing', [0, 0, 0, 0], { opacity: 0.5 }, [1, 1, 1, 0.5]],
  ['a layer that is faded out', [0.2, 0.4, 0.6, 1], { opacity: 0 }, [0.2, 0.4, 0.6, 1]],
  ['"dissolve" like "normal"', BLACK, { opacity: 0.5, blendMode: 'dissolve' }, [0.5, 0.5, 0.5, 1]],
])('%s', async (_name, background, fields, expected) => {
  // Colour is not multiplied by alpha: half a white layer over nothing stays [1, 1, 1] with alpha
  // 0.5, while over opaque black it mixes to 0.5.
  const drawn = await renderFrameSoftware(graph(1, 1, [layer('a', fields)]), () => plain(255, 255, 255), { fps: 25, background });
  near(pixel(drawn, 0), expected);
});

test('the working colour space tells which colour is darker', async () => {
  // The blend picks one of the two colours whole. A minimum per channel would give black in both
  // spaces, as red and green share no channel.
  const layers = [layer('green'), layer('red', { blendMode: 'darker-color' })];
  const drawnIn = async (workingColorSpace: string) => pixel(await renderFrameSoftware(
    graph(1, 1, layers), ({ itemId }) => (itemId === 'red' ? plain(255, 0, 0) : plain(0, 96, 0)), { fps: 25, workingColorSpace },
  ), 0);
  // Red has 0.21 of the brightness in Rec.709 and 0.3 in Rec.601; this green 0.27 and 0.22.
  near(await drawnIn('rec709'), [1, 0, 0, 1]);
  near(await drawnIn('rec601'), [0, 96 / 255, 0, 1]);
});

test('transitions that nobody knows dissolve', () => {
  // A quarter of the way from black to white is 0.75 * 0 + 0.25 * 1 = 0.25.
  const transition = { instance: { effectId: 'from elsewhere' } as Transition, progress: 0.25 };
  const joined = renderTransitionSoftware(makeRaster(4, 4, BLACK), makeRaster(4, 4, WHITE), transition, { clipTime: 0, fps: 25 }, FULL_SIZE);
  near(pixel(joined, 2, 2), [0.25, 0.25, 0.25, 1]);
});

test('generators', () => {
  expect(generatorRaster({ generator: 'graphic' }, 4, 4, 0, 25)).toBeUndefined();
  near(pixel(generatorRaster({ generator: 'color-matte' }, 1, 1, 0, 25)!, 0), [128 / 255, 128 / 255, 128 / 255, 1]);
  // Between the middle and the ring, right and left of twelve o'clock: half a second has swept the right side.
  const swept = (frame: number) => [70, 30].map((x) => pixel(countingLeaderRaster(100, 100, frame, 24), x, 20)[0]);
  // Compared exactly, so the expected numbers are first rounded to the 32-bit floats a raster
  // holds.
  expect(swept(0)).toEqual([0.2, 0.2].map(Math.fround));
  expect(swept(12)).toEqual([0.7, 0.2].map(Math.fround));
  // After eight seconds the 0 stays.
  expect(countingLeaderRaster(100, 100, 24 * 8, 24)).toEqual(countingLeaderRaster(100, 100, 24 * 30, 24));
});

test('a monitor shows single channels, and a checkerboard below what is transparent', () => {
  const at = (raster: Raster, mode: string, x: number, y = 0, space?: string) => {
    const start = (y * raster.width + x) * 4;
    return [...channelDisplayPixels(raster, mode, space).subarray(start, start + 4)];
  };
  const clear = makeRaster(25, 13);
  // The squares are 12 pixels wide and counted from the bottom left: (0, 12) lies in the first,
  // (12, 12) one to the right, (0, 0) one above.
  expect([at(clear, 'composite', 0, 12), at(clear, 'composite', 12, 12), at(clear, 'composite', 0, 0)]).toEqual([[33, 33, 33, 255], [46, 46, 46, 255], [46, 46, 46, 255]]);
  const bright = mapPixels(makeRaster(3, 3), () => [1.5, 0.5, -1, 0.5]);
  // Mixed with the dark square first and clamped afterwards: red is 1.5 * 0.5 * 255 + 0.5 * 33 =
  // 207.75, so 208. Clamping 1.5 beforehand would give 144.
  expect(at(bright, 'composite', 0)).toEqual([208, 80, 0, 255]);
  expect(at(bright, 'alpha', 0)).toEqual([128, 128, 128, 255]);
  // An unknown colour space falls back to Rec.709, where green weighs about 0.715: 0.715 * 255 is
  // about 182.
  expect(at(mapPixels(makeRaster(1, 1), () => [0, 1, 0, 1]), 'luma', 0, 0, 'nowhere')).toEqual([182, 182, 182, 255]);
  // With odd sides the middle belongs to the quarters before it.
  const white = mapPixels(makeRaster(3, 3), () => WHITE);
  // Red is top left, green top right, blue bottom left. Of three columns, index 1 still falls in
  // the left half and 2 in the right.
  expect([at(white, 'all-channels', 1, 1), at(white, 'all-channels', 2, 1), at(white, 'all-channels', 1, 2), at(white, 'all-channels', 2, 2)])
    .toEqual([[255, 0, 0, 255], [0, 255, 0, 255], [0, 0, 255, 255], [255, 255, 255, 255]]);
});
