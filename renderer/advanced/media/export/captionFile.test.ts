import { expect, test } from 'vitest';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import type { CaptionCue } from '../../../../src/core/model/captions';
import { createClip, defaultClipSpeed } from '../../../../src/core/model/clip';
import { createProject } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { rational } from '../../../../src/core/time/rational';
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

test('a film gets captions by those of a nested sequence where that is seen', () => {
  const [film, nested] = ['film', 'nested'].map((name) => createSequence(name, defaultSequenceSettings())) as [Sequence, Sequence];
  nested.captionTracks = [createCaptionTrack({ cues: [{ id: 'said', start: 0, duration: 10, text: 'Hello' }] })];
  film.videoTracks[0]!.clips = [createClip({ kind: 'video', nestedSequenceId: 'nested', start: 0, duration: 100 })];
  const project = { ...createProject('Film'), sequences: { film, nested } };
  const gets = (mode: 'burn-in' | 'embed', start: number) => {
    const settings = { ...defaultExportSettings(), captions: { mode } };
    return getsCaptions({ ...withTakenCaptions({ project, sequence: film }, settings), settings, start, end: 200 });
  };
  expect([gets('burn-in', 0), gets('embed', 0), gets('burn-in', 100), gets('embed', 100)]).toEqual([true, true, false, false]);
});

test('a file of captions has those of the scenes in the film when they are seen, in its language', () => {
  const cue = (text: string, start: number, duration: number) => ({ id: text, text, start, duration });
  const captions = (language: string, ...cues: CaptionCue[]) => createCaptionTrack({ language, cues });
  const [film, scene] = [25, 50].map((rate) => createSequence('', { ...defaultSequenceSettings(), timebase: rational(rate) })) as [Sequence, Sequence];
  film.captionTracks = [captions('en', cue('Welcome', 0, 50))];
  scene.captionTracks = [captions('de', cue('Hallo', 40, 40)), captions('en', cue('Gone', 0, 20), cue('Hello', 40, 40), cue('Bye', 360, 40), cue('Later', 400, 40))];
  // From the scene's second 0.4 on, at double speed: a second of the scene takes half of one.
  const shown = createClip({ kind: 'video', nestedSequenceId: 'scene', start: 100, duration: 90, inPoint: 10, speed: { ...defaultClipSpeed(), rate: 2 } });
  film.videoTracks[0]!.clips = [shown];
  const project = { ...createProject('Film'), sequences: { film, scene } };
  const { sequence } = withTakenCaptions({ project, sequence: film }, { ...defaultExportSettings(), captions: { mode: 'sidecar' } });
  expect(sequence.captionTracks.map(({ cues }) => cues.map(({ text, start, duration }) => [text, start, duration])))
    .toEqual([[['Welcome', 0, 50], ['Hello', 105, 10], ['Bye', 185, 5]]]);
});
