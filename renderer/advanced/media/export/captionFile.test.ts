import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { exportedCaptions } from './captionFile';

test('a film takes the captions along that are seen, unless others were chosen', () => {
  const sequence = createSequence('Film', defaultSequenceSettings());
  const cues = [{ id: 'said', start: 0, duration: 10, text: 'Hello' }];
  const [empty, english, german] = [createCaptionTrack(), createCaptionTrack({ cues, hidden: true }), createCaptionTrack({ cues })];
  sequence.captionTracks = [empty, english, german];
  const taken = (trackId?: string) => exportedCaptions({ sequence, settings: { ...defaultExportSettings(), captions: { mode: 'burn-in', trackId } } });
  expect([taken(), taken(english.id), taken(empty.id)]).toEqual([german, english, empty]);
  sequence.captionTracks = [empty, english];
  expect(taken()).toBe(english);
});
