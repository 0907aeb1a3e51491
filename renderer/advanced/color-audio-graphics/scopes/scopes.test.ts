import { expect, test } from 'vitest';
import type { ScopeOptions } from '../../core/state/color';
import { defaultScopeOptions } from '../../core/state/color';
import { computeHistogram } from './histogram';
import { lumaStats } from './lumaStats';
import type { ScopeImage } from './scopeImage';
import { levelLabel } from './ScopeLines';
import { renderVectorscope, vectorscopeTargets } from './vectorscope';
import { renderParade, renderWaveform } from './waveform';

type Color = readonly [number, number, number];

/** A frame of stripes from left to right, in floats. */
function stripes(...colors: readonly Color[]) {
  const [width, height] = [24 * colors.length, 10];
  const data = Float32Array.from({ length: width * height * 4 }, (_, at) => colors[Math.floor((at >> 2) % width / 24)]![at & 3] ?? 1);
  return { width, height, data };
}

/** Where something is drawn, in [column, row]. */
const lit = ({ width, data }: ScopeImage): [number, number][] =>
  Array.from({ length: data.length / 4 }, (_, at) => [at % width, Math.floor(at / width)] as [number, number]).filter((_, at) => data[at * 4 + 3]! > 0);
const rows = (image: ScopeImage) => [...new Set(lit(image).map(([, row]) => row))];
const options = (change: Partial<ScopeOptions> = {}) => ({ ...defaultScopeOptions(), ...change });

test.each<[what: string, level: number, change: Partial<ScopeOptions>, row: number]>([
  ['white', 1, {}, 0], ['black', 0, {}, 200], ['half', 0.5, {}, 100],
  ['black with a setup', 0, { setup75Ire: true }, 185], ['white with a setup', 1, { setup75Ire: true }, 0],
  ['white in HDR', 1, { bitDepth: 'hdr' }, 100], ['more than white, clamped', 1.2, {}, 0],
])('%s lies at its level of the waveform', (_, level, change, row) => {
  expect(rows(renderWaveform(stripes([level, level, level]), 'luma', { width: 24, height: 201 }, options(change)))).toEqual([row]);
});

test('levels that are not clamped leave the picture', () => {
  expect(lit(renderWaveform(stripes([1.2, 1.2, 1.2]), 'rgb', { width: 24, height: 100 }, options({ clampSignal: false })))).toEqual([]);
});

test('every column of a frame has its own in the waveform, and traces that meet are white', () => {
  const frame = stripes(...Array.from({ length: 10 }, (_, at) => [at / 9, at / 9, at / 9] as const));
  const { data, ...size } = renderWaveform(frame, 'rgb', { width: frame.width, height: 256 });
  const columns = new Set(lit({ data, ...size }).map(([column]) => column));
  expect(columns.size).toBe(frame.width);
  const top = [...data.subarray(4 * (frame.width - 1), 4 * frame.width)];
  expect(Math.min(...top)).toBeGreaterThan(200);
});

test('a parade shows each channel in its third', () => {
  const at = (mode: 'rgb' | 'yuv', color: Color) => {
    const places = lit(renderParade(stripes(color), mode, { width: 96, height: 101 }));
    return [0, 1, 2].map((third) => places.find(([column]) => Math.floor(column / 32) === third)?.[1]);
  };
  expect(at('rgb', [1, 0.5, 0])).toEqual([0, 50, 100]);
  expect(at('yuv', [0.2, 0.2, 0.2])).toEqual([80, 50, 50]);
});

test('colour bars fall into the targets of the vectorscope, grey into its middle', () => {
  const targets = vectorscopeTargets(200);
  expect(targets.map(({ x, y }) => [x, y].map((place) => Math.round(place * 1000) / 1000))).toEqual([
    [84.533, 32.5], [152.033, 38.689], [167.5, 106.189], [115.467, 167.5], [47.967, 161.311], [32.5, 93.811],
  ]);
  const bars: Color[] = [[0.75, 0, 0], [0.75, 0, 0.75], [0, 0, 0.75], [0, 0.75, 0.75], [0, 0.75, 0], [0.75, 0.75, 0]];
  const [...places] = bars.map((bar) => lit(renderVectorscope(stripes(bar), 'yuv', 200))[0]);
  expect(places).toEqual(targets.map(({ x, y }) => [Math.floor(x), Math.floor(y)]));
  for (const mode of ['yuv', 'hls'] as const) expect(lit(renderVectorscope(stripes([0.4, 0.4, 0.4]), mode, 200))).toEqual([[100, 100]]);
});

test('brightness is measured by the weights of the colour space', () => {
  expect(lumaStats(stripes([0, 0, 0]))).toEqual({ minLuma: 0, maxLuma: 0, avgLuma: 0, clippedLow: 1, clippedHigh: 0 });
  const { avgLuma, clippedHigh } = lumaStats(stripes([1, 1, 1], [0, 1, 0]), 'rec601');
  expect([avgLuma, clippedHigh]).toEqual([expect.closeTo((1 + 0.587) / 2, 5), 0.5]);
  const bytes = { width: 2, height: 1, data: Uint8ClampedArray.of(255, 255, 255, 255, 0, 0, 0, 255) };
  expect(lumaStats(bytes)).toMatchObject({ minLuma: 0, maxLuma: expect.closeTo(1, 9) as number, clippedLow: 0.5, clippedHigh: 0.5 });
});

test('a histogram counts each level', () => {
  const { red, green, luma, max } = computeHistogram(stripes([1, 0, 0], [1, 1, 1]), 11);
  expect([red[10], green[0], green[10], luma[2], luma[10], max]).toEqual([480, 240, 240, 240, 240, 480]);
});

test.each([
  [true, '8', ['0', '50', '100']], [false, '8', ['0', '128', '255']], [false, '10', ['0', '512', '1023']], [false, 'float', ['0.0', '0.5', '1.0']],
] as const)('lines count percent or code values (%s, %s)', (percentageScale, bitDepth, labels) => {
  expect([0, 0.5, 1].map((share) => levelLabel(share, { percentageScale, bitDepth }))).toEqual(labels);
});
