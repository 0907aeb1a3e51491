/*
 * Runs formats one after another through `withFormat` and checks which of picture and sound are
 * still exported at the end.
 */
import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { withFormat } from './formatChoice';

test('a film has a picture and sound again after a format that holds only one of them, unless somebody left them out', () => {
  // `reduce` feeds each result into the next change of format; the index that it passes too falls
  // on no parameter of `withFormat`.
  const contents = (...formats: string[]) => {
    const { exportVideo, exportAudio } = formats.reduce(withFormat, defaultExportSettings());
    return [exportVideo, exportAudio];
  };
  expect([contents('wav'), contents('wav', 'dnxhr'), contents('gif'), contents('gif', 'wav', 'h264')]).toEqual([[false, true], [true, true], [true, false], [true, true]]);
  expect(withFormat({ ...defaultExportSettings(), exportAudio: false }, 'prores')).toMatchObject({ exportVideo: true, exportAudio: false });
});
