import { expect, test } from 'vitest';
import { pixelAspectOptions, previewFormats } from './sequenceOptions';
import { findSequencePreset, sequencePresetGroups, sequencePresets, sequenceSettingsFor } from './sequencePresets';

test('presets are told apart by their ids, and grouped as they stand', () => {
  expect(new Set(sequencePresets.map(({ id }) => id)).size).toBe(20);
  expect(sequencePresetGroups().map(({ presets }) => presets.length)).toEqual([3, 1, 4, 2, 1, 1, 1, 1, 2, 1, 2, 1]);
  expect(findSequencePreset('nothing')).toBeUndefined();
});

test('what presets store can be chosen in the forms', () => {
  for (const { id, settings: { pixelAspect, previewFileFormat, previewCodec } } of sequencePresets) {
    expect(pixelAspectOptions.some(({ ratio }) => ratio.num * pixelAspect.den === ratio.den * pixelAspect.num), id).toBe(true);
    expect(previewFormats.get(previewFileFormat), id).toContain(previewCodec);
  }
});

test.each([[30_000, 1001, 'timecode-drop'], [30, 1, 'timecode-nondrop'], [60_000, 1001, 'timecode-nondrop'], [24_000, 1001, 'timecode-nondrop']])(
  'a clip of %i/%i frames a second gives %s', (num, den, displayFormat) => {
    expect(sequenceSettingsFor(640, 480, { num, den })).toMatchObject({ frameWidth: 640, timebase: { num, den }, displayFormat });
  });
