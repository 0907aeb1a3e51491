import { expect, test } from 'vitest';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import { createClip } from '../../../../src/core/model/clip';
import { createProject } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { exportedCaptions, getsCaptions, withTakenCaptions } from './captionFile';

test('a film takes the captions along that are seen, unless others were chosen', () => {
  const sequence = createSequence('Film', defaultSequenceSettings());
  const cues = [{ id: 'said', start: 0, duration: 10, text: 'Hello' }];
  const [empty, english, german] = [createCaptionTrack(), createCaptionTrack({ cues, hidden: true }), createCaptionTrack({ cues })];
  sequence.captionTracks = [empty, english, german];
  const taken = (trackId?: string) => exportedCaptions({ sequence, settings: { ...defaultExportSettings(), captions: { mode: 'burn-in', trackId } } });
  expect([taken(), taken(english.id), taken(empty.id)]).toEqual([[german], [english], [empty]]);
  sequence.captionTracks = [empty, english];
  expect(taken()).toEqual([english]);
});

test('two languages that are seen at once are burnt in together, and go into files one at a time', () => {
  const sequence = createSequence('Lesson', defaultSequenceSettings());
  sequence.captionTracks = ['Konnichiwa', 'Hello'].map((text) => createCaptionTrack({ name: text, cues: [{ id: text, start: 0, duration: 10, text }] }));
  const taken = (captions: ExportSettings['captions']) =>
    withTakenCaptions({ project: createProject('Lesson'), sequence }, { ...defaultExportSettings(), captions }).sequence.captionTracks.map(({ name }) => name);
  expect([taken({ mode: 'burn-in' }), taken({ mode: 'burn-in', trackId: sequence.captionTracks[1]!.id }), taken({ mode: 'sidecar' })])
    .toEqual([['Konnichiwa', 'Hello'], ['Hello'], ['Konnichiwa']]);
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

test('a film gets captions by those of a nested sequence only where they are burnt in, and where it is seen', () => {
  const [film, nested] = ['film', 'nested'].map((name) => createSequence(name, defaultSequenceSettings())) as [Sequence, Sequence];
  nested.captionTracks = [createCaptionTrack({ cues: [{ id: 'said', start: 0, duration: 10, text: 'Hello' }] })];
  film.videoTracks[0]!.clips = [createClip({ kind: 'video', nestedSequenceId: 'nested', start: 0, duration: 100 })];
  const project = { ...createProject('Film'), sequences: { film, nested } };
  const gets = (mode: 'burn-in' | 'embed', start: number) =>
    getsCaptions({ project, sequence: film, settings: { ...defaultExportSettings(), captions: { mode } }, start, end: 200 });
  expect([gets('burn-in', 0), gets('embed', 0), gets('burn-in', 100)]).toEqual([true, false, false]);
});
