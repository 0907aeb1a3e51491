/*
 * Checks which stretches of an export show no picture, as ranges whose end is exclusive and which
 * are cut to the exported frames.
 */
import { expect, test } from 'vitest';
import { testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { blackRanges } from './exportRange';

test('what no track shows is black, under a song too, as far as it is exported', () => {
  const { sequence } = testTimeline({ V1: [testClip(0, 50), testClip(52, 100)], V2: [testClip(140, 160)], V3: [testClip(0, 300)], A1: [testClip(0, 250)] });
  // Hidden, the track no longer covers the gaps at 50 to 52 and 100 to 140.
  sequence.videoTracks[2]!.hidden = true;
  expect(blackRanges(sequence, [0, 250])).toEqual([[50, 52], [100, 140], [160, 250]]);
  expect(blackRanges(sequence, [51, 120])).toEqual([[51, 52], [100, 120]]);
  expect(blackRanges(sequence, [60, 100])).toEqual([]);
});
