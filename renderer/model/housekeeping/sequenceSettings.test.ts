import { expect, test } from 'vitest';
import { sequenceSettingsFor } from './sequenceSettings';

test('a photo of unknown size gives a sequence that opens again', () => {
  expect(sequenceSettingsFor(0, 0, { num: 25, den: 1 })).toMatchObject({ frameWidth: 1920, frameHeight: 1080 });
});

test('a time lapse, or sound at a rate that nothing plays, gives a sequence that opens again', () => {
  for (const num of [1, 90_000 * 2]) {
    const { timebase, audioSampleRate } = sequenceSettingsFor(640, 480, { num, den: 2 }, undefined, 2_822_400);
    expect([timebase, audioSampleRate]).toEqual([{ num: 25, den: 1 }, 48_000]);
  }
});

test.each([[30_000, 1001, 'timecode-drop'], [30, 1, 'timecode-nondrop'], [60_000, 1001, 'timecode-nondrop'], [24_000, 1001, 'timecode-nondrop']])(
  'a clip of %i/%i frames a second gives %s', (num, den, displayFormat) => {
    expect(sequenceSettingsFor(640, 480, { num, den })).toMatchObject({ frameWidth: 640, timebase: { num, den }, displayFormat });
  });

test.each([[29_970, 30_000, 1001], [23_976, 24_000, 1001], [59_940, 60_000, 1001], [25_000, 25, 1], [29_980, 1499, 50]])(
  'footage that the simple editor noted at %i thousandths gives a sequence of %i/%i frames a second', (thousandths, num, den) => {
    expect(sequenceSettingsFor(640, 480, { num: thousandths, den: 1000 }).timebase).toEqual({ num, den });
  });
