/*
 * Checks the colour tables from text to texture: parsing and writing `.cube` files, sampling
 * between entries, packing an atlas, and the camera curves, looks and look files built on them.
 * Tables are mostly baked from small functions whose results can be worked out by hand, then read
 * back through `sampleCubeLut`. Rounding in the expectations absorbs the 32-bit storage of the
 * entries.
 */
import { expect, test } from 'vitest';
import { decodeLogC, decodeSLog3, decodeVLog, inputLutById, logConversionLut, rec709Oetf } from './cameraLog';
import type { CubeLut } from './cubeLut';
import { bakeLookLut, formatCubeLut, packLutAtlas, parseCubeLut, sampleCubeLut } from './cubeLut';
import { formatLookFile, neutralColorDecision, readLookTable } from './lookFile';
import { applyLook, CREATIVE_LOOKS } from './looks';

/**
 * Each row adds three values, so `rows(7)` gives 21 where a cube of size 2 needs 2 ** 3 * 3 = 24.
 */
const rows = (count: number) => Array.from({ length: count }, (_, row) => `${row / 10} 0.5 1`).join('\n');

/** A cube of two points per axis that gives what it gets. */
const rampOf = (least: number, most: number) => Array.from({ length: 8 }, (_, i) => [1, 2, 4].map((bit) => (i & bit ? most : least)).join(' ')).join('\n');

test('reads what other programs write', () => {
  const lut = parseCubeLut(`# made elsewhere\r\nTITLE "Film A"\r\nlut_3d_size 2\nDOMAIN_MAX 2\nLUT_3D_INPUT_RANGE 0 1
1 2 word\n0.1 0.2\n0.9 0.8 0.7 0.6\n${rows(8)}`);
  // The single number after `DOMAIN_MAX` sets red only; green and blue fall back to 1. It also
  // wins over the input range, which is merged in first.
  expect(lut).toMatchObject({ title: 'Film A', size: 2, dimension: 3, domainMin: [0, 0, 0], domainMax: [2, 1, 1] });
  // The line with a word and the one with two numbers add nothing, and the line with four gives
  // its first three. The ninth row is surplus and ignored.
  expect(Array.from(lut.data.slice(0, 6), (value) => Number(value.toFixed(3)))).toEqual([0.9, 0.8, 0.7, 0, 0.5, 1]);
});

// A size is checked before the values are counted, so 5000 is refused for its size and not for its
// few rows.
test.each([
  ['LUT_3D_SIZE 2\n' + rows(7), 'cube LUT: expected 24 values, got 21'],
  [rows(8), 'cube LUT: missing LUT_3D_SIZE / LUT_1D_SIZE'],
  ['LUT_3D_SIZE 2.5\n' + rows(20), 'whole number'],
  ['LUT_3D_SIZE 5000\n' + rows(8), 'whole number'],
])('refuses %j', (text, message) => {
  expect(() => parseCubeLut(text)).toThrow(message);
});

test('curves that stand before a cube act before it', () => {
  const inverted = bakeLookLut((rgb) => rgb.map((value) => 1 - value), 3, '');
  // Drops the size and the two domain lines; the empty title wrote no line of its own.
  const cube = formatCubeLut(inverted).split('\n').slice(3).join('\n');
  const lut = parseCubeLut(`LUT_1D_SIZE 3\nLUT_3D_SIZE 3\n0 0 0\n0.8 0.5 0.2\n1 1 1\n${cube}`);
  // The curve turns the grey into 0.8, 0.5, 0.2 and the cube inverts that. The other order would
  // give 0.8, 0.5, 0.2.
  expect(sampleCubeLut(lut, [0.5, 0.5, 0.5]).map((value) => Number(value.toFixed(2)))).toEqual([0.2, 0.5, 0.8]);
  // Blue 0.25 lies halfway between the curve's 0 and 0.2, and 0.1 inverted is 0.9.
  expect(sampleCubeLut(lut, [0, 1, 0.25]).map((value) => Number(value.toFixed(2)))).toEqual([1, 0, 0.9]);
  // The curve takes 9 of the 30 values first, which leaves 21 for the cube.
  expect(() => parseCubeLut(`LUT_1D_SIZE 3\nLUT_3D_SIZE 3\n${rows(10)}`)).toThrow('expected 81 values, got 21');
});

// Each text describes a table that changes nothing once its range is respected. In the last, the
// curve doubles and the cube halves: 0.25 becomes 0.5, then 0.25 again.
test.each([
  ['of a curve', 'LUT_1D_SIZE 3\nLUT_1D_INPUT_RANGE 0.0 2.0\n0 0 0\n1 1 1\n2 2 2'],
  ['of a cube', `LUT_3D_SIZE 2\nLUT_3D_INPUT_RANGE -1 1\n${rampOf(-1, 1)}`],
  ['of a curve and of the cube after it', `LUT_1D_SIZE 2\nLUT_1D_INPUT_RANGE 0 4\nLUT_3D_SIZE 2\nLUT_3D_INPUT_RANGE 0 8\n0 0 0\n8 8 8\n${rampOf(0, 4)}`],
])('the input range %s tells where its entries lie', (_, text) => {
  expect(sampleCubeLut(parseCubeLut(text), [0.25, 0.5, 0.75]).map((value) => Number(value.toFixed(3)))).toEqual([0.25, 0.5, 0.75]);
});

test('a table survives being written and read', () => {
  const squares = bakeLookLut((rgb) => rgb.map((value) => value ** 2), 5, 'Say "warm"\nTITLE "no"');
  const lut: CubeLut = { ...squares, domainMin: [-0.5, 0, 0.25] };
  const read = parseCubeLut(formatCubeLut(lut));
  // Left as it was, the line break would let the second half be read as a title line of its own.
  expect(read.title).toBe("Say 'warm' TITLE 'no'");
  expect(read.domainMin).toEqual([-0.5, 0, 0.25]);
  // Six decimals are written, so a value can be off by half a millionth.
  expect(read.data.every((value, index) => Math.abs(value - (lut.data[index] ?? 0)) < 1e-6)).toBe(true);
  expect(formatCubeLut(bakeLookLut((rgb) => rgb, 2, '')).split('\n').slice(0, 5)).toEqual([
    'LUT_3D_SIZE 2', 'DOMAIN_MIN 0 0 0', 'DOMAIN_MAX 1 1 1', '0.000000 0.000000 0.000000', '1.000000 0.000000 0.000000',
  ]);
});

test('a table is mixed between its points and read over its own domain', () => {
  const square = bakeLookLut(([red, green, blue]) => [red * green, green, blue], 3);
  // Linear mixing reproduces a product of two channels exactly: 0.25 * 0.75 = 0.1875.
  expect(sampleCubeLut(square, [0.25, 0.75, 1]).map((value) => Number(value.toFixed(4)))).toEqual([0.1875, 0.75, 1]);
  // Over a domain up to 2, an input of 1 is the middle; blue 4 is clamped to the end.
  expect(sampleCubeLut({ ...square, domainMax: [2, 2, 2] }, [1, 1, 4])[1]).toBeCloseTo(0.5, 6);
  const halves = parseCubeLut('LUT_1D_SIZE 2\n0 0 0\n0.5 1 0.5');
  expect(sampleCubeLut(halves, [0.5, 0.5, 1])).toEqual([0.25, 0.5, 0.5]);
});

test('an atlas holds blue slices side by side', () => {
  const lut = bakeLookLut((rgb) => rgb, 17);
  const atlas = packLutAtlas(lut);
  expect([atlas.width, atlas.height]).toEqual([289, 17]);
  // Row 5 is green 5; column 37 is 2 * 17 + 3, so blue slice 2 and red 3. Alpha 1 appears as 16 /
  // 16.
  const texel = atlas.data.slice((5 * 289 + 37) * 4, (5 * 289 + 37) * 4 + 4);
  expect([...texel]).toEqual([3, 5, 2, 16].map((value) => Math.fround(value / 16)));
});

// The makers publish the code value of an 18 % grey card.
test.each([
  ['LogC', decodeLogC, 0.391007],
  ['S-Log3', decodeSLog3, 420 / 1023],
  ['V-Log', decodeVLog, 0.423311],
])('%s shows middle grey', (_, decode, code) => {
  expect(decode(code)).toBeCloseTo(0.18, 4);
  expect(rec709Oetf(decode(code))).toBeCloseTo(0.409, 3);
});

test('conversions have tables, choices without one have none', () => {
  expect(inputLutById('slog3-rec709')?.size).toBe(17);
  expect(inputLutById('custom')).toBeUndefined();
  // Size 2 bakes only the ends of the curve, and the second entry shows red varying first.
  expect(logConversionLut('rec709-to-linear', 2).data.slice(0, 6)).toEqual(Float32Array.of(0, 0, 0, 1, 0, 0));
});

test('looks', () => {
  const [first] = CREATIVE_LOOKS;
  const monochrome = CREATIVE_LOOKS.at(-1);
  if (!first || !monochrome) throw new Error('no looks');
  expect(applyLook(first, [0.2, 0.4, 0.6], 0)).toEqual([0.2, 0.4, 0.6]);
  const [red, green, blue] = applyLook(monochrome, [0.2, 0.4, 0.6]);
  // The Rec. 709 luma weights add up to 1, so greys keep their brightness.
  expect(red).toBeCloseTo(0.2126 * 0.2 + 0.7152 * 0.4 + 0.0722 * 0.6, 6);
  expect([green, blue]).toEqual([red, red]);
});

test('a look file is well-formed whatever its names hold', () => {
  // `]]>` would end a CDATA section in XML, so the title has to survive it.
  const lut = bakeLookLut((rgb) => rgb, 2, 'a ]]> b');
  const text = formatLookFile('Warm & "soft" <1>', neutralColorDecision(), lut);
  expect(text).toContain('<Description>Warm &amp; &quot;soft&quot; &lt;1&gt;</Description>');
  expect(text).toContain('id="Warm_&amp;_&quot;soft&quot;_&lt;1&gt;"');
  expect(readLookTable(text)).toEqual({ ...lut, title: 'a ]]> b' });
  expect(formatLookFile('Plain', neutralColorDecision())).not.toContain('Lut');
});
