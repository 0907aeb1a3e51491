import { expect, test } from 'vitest';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { exportedCaptions, withTakenCaptions } from './captionFile';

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

test.each([['none', []], ['sidecar', []], ['embed', []], ['burn-in', ['film', 'nested']]] as const)(
  'with captions set to "%s", those are seen in the pictures: %j', (mode, expected) => {
    const cues = [{ id: 'said', start: 0, duration: 10, text: 'Hello' }];
    const [film, nested] = ['film', 'nested'].map((name) => ({ ...createSequence(name, defaultSequenceSettings()), captionTracks: [createCaptionTrack({ cues })] }));
    const project = { ...createProject('Film'), sequences: { film: film!, nested: nested! } };
    const taken = withTakenCaptions({ project, sequence: film! }, { ...defaultExportSettings(), captions: { mode } });
    const seen = [taken.sequence, taken.project.sequences.nested!].filter(({ captionTracks }) => captionTracks.some(({ hidden }) => !hidden));
    expect(seen.map(({ name }) => name)).toEqual(expected);
  });
