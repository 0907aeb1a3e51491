/*
 * Checks the preset list for distinct ids, expected group sizes and values that the forms' option
 * lists offer.
 */
import { expect, test } from 'vitest';
import { pixelAspectOptions, previewFormats } from './sequenceOptions';
import { findSequencePreset, sequencePresetGroups, sequencePresets } from './sequencePresets';

test('presets are told apart by their ids, and grouped as they stand', () => {
  // A repeated id would make the set smaller than 20.
  expect(new Set(sequencePresets.map(({ id }) => id)).size).toBe(20);
  expect(sequencePresetGroups().map(({ presets }) => presets.length)).toEqual([3, 1, 4, 2, 1, 1, 1, 1, 2, 1, 2, 1]);
  expect(findSequencePreset('nothing')).toBeUndefined();
});

test('what presets store can be chosen in the forms', () => {
  for (const { id, settings: { pixelAspect, previewFileFormat, previewCodec } } of sequencePresets) {
    // Compares fractions by cross-multiplying, so 1094/1000 matches 547/500: both products are 547
    // 000.
    expect(pixelAspectOptions.some(({ ratio }) => ratio.num * pixelAspect.den === ratio.den * pixelAspect.num), id).toBe(true);
    expect(previewFormats.get(previewFileFormat), id).toContain(previewCodec);
  }
});
