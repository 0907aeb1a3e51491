import { readFileSync } from 'node:fs';
import path from 'node:path';
import fc from 'fast-check';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import { effectById } from '../../../../src/core/catalogue/effectRegistry';
import type { Clip } from '../../../../src/core/model/clip';
import { createMarker } from '../../../../src/core/model/clip';
import { createEffectInstance } from '../../../../src/core/model/effects';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { Project } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../src/core/model/sequence';
import type { Rational } from '../../../../src/core/time/rational';
import { rational } from '../../../../src/core/time/rational';
import { linkFile } from '../../../media/reading/replacedFiles';
import { applyEdit } from '../../../model/store/edit';
import { sourceStart } from '../../../model/time/curve';
import { itemFrameAt } from '../../../model/time/itemTime';
import { momentOf, sourceMoment } from '../../../model/time/sourceMoment';
import { allTracks, clipEnd } from '../../../model/timeline/lookup';
import { addTestItem, testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { applyTransition } from '../../../model/timeline/transitions';
import { parseOtio, referenceOf } from './otioFile';
import { readOtio } from './readOtio';
import { writeOtio } from './writeOtio';

const fixture = (name: string) => readFileSync(path.join(import.meta.dirname, 'fixtures', `${name}.otio`), 'utf8');

/** Tracks that hold something, with their clips as "name start-end@inPoint" and their transitions as "start-end|cut". */
const cutOf = (sequence: Sequence): string[][] => allTracks(sequence).map(({ clips, transitions }) => [
  ...clips.map((clip) => `${clip.name} ${clip.start}-${clipEnd(clip)}@${clip.inPoint}`),
  ...transitions.map(({ start, duration, cutAt }) => `${start}-${start + duration}|${cutAt}`),
]).filter((track) => track.length > 0);

test.each([
  ['simple_cut', [['Clip-001 0-3@3', 'Clip-002 3-9@2', 'Clip-003 9-13@0', 'Clip-004 13-19@0']]],
  ['transition', [['Clip-001 0-3@3', 'Clip-002 3-9@2', 'Clip-003 9-13@2', 'Clip-004 13-19@0', '7-12|9']]],
  // The third track shows itself from frame -7 on.
  ['multiple_track', [['Clip-001 0-3@3', 'Clip-002 3-9@2', 'Clip-004 13-19@0'], ['Clip-003 7-16@0'], ['Clip-005 7-16@0']]],
  // Its clips have no files, and two more timelines lie between them.
  ['nested_example', [['Normal Clip 1 0-238@135', 'Normal Clip 2 269-302@101', 'Normal Clip 3 331-394@179', 'Normal Clip 4 398-636@135']]],
])('timelines of other programs come in to the frame: %s', (name, cut) => {
  const project = createProject();
  const { sequence, missing } = readOtio(project, fixture(name), '/cut/');
  expect(cutOf(sequence)).toEqual(cut);
  expect([sequence.settings.timebase, sequence.settings.frameWidth, sequence.settings.audioSampleRate]).toEqual([rational(24), 1920, 48_000]);
  const files = ['titles', 'wind-up', 'credits', 'punchline'].map((file) => `/folder/${file}.mov`);
  expect(missing.toSorted()).toEqual(name === 'nested_example' ? [1, 2, 3, 4].map((n) => `/cut/Normal Clip ${n}`) : files.toSorted());
});

/** A timeline with these things on one track. */
const timelineOf = (...children: unknown[]) => JSON.stringify({ OTIO_SCHEMA: 'Timeline.1', tracks: { OTIO_SCHEMA: 'Stack.1', children: [{ OTIO_SCHEMA: 'Track.1', kind: 'Video', children }] } });
const range = (start: unknown, duration: unknown, rate: unknown = 25) => ({ start_time: { value: start, rate }, duration: { value: duration, rate } });
const clipOf = (source_range: unknown, fields: object = {}, target_url = 'file:///C:/Media/a%20b.mov') =>
  ({ OTIO_SCHEMA: 'Clip.2', source_range, media_references: { DEFAULT_MEDIA: { OTIO_SCHEMA: 'ExternalReference.1', target_url } }, ...fields });
const GENERATOR = { media_references: { DEFAULT_MEDIA: { OTIO_SCHEMA: 'GeneratorReference.1' } } };
const speed = (time_scalar: number) => ({ effects: [{ OTIO_SCHEMA: 'LinearTimeWarp.1', time_scalar }] });

test.each([
  [29.97, [30_000, 1001]], [23.976, [24_000, 1001]], [60_000 / 1001, [60_000, 1001]], [24, [24, 1]], [48_000, [25, 1]],
])('clips at %d frames a second make a sequence of %o', (rate, [num, den]) => {
  const { sequence } = readOtio(createProject(), timelineOf(clipOf(range(0, rate * 2, rate))));
  expect(sequence.settings.timebase).toEqual({ num, den });
});

test.each([[24, 24], [1, 50], [null, 50]])('a timeline that counts by %s, whose first clip was filmed at 50, has %d frames a second', (rate, fps) => {
  const timeline = JSON.parse(timelineOf(clipOf(range(0, 100, 50)), clipOf(range(0, 24, 24)))) as object;
  const { sequence } = readOtio(createProject(), JSON.stringify({ ...timeline, global_start_time: rate && { rate, value: 0 } }));
  expect([sequence.settings.timebase, sequence.videoTracks[0]!.clips.map(clipEnd)]).toEqual([rational(fps), [2 * fps, 3 * fps]]);
});

test.each([[23.976, 25], [25, 24], [30_000 / 1001, 50], [60, 24]])('clips that count the frames of a file at %d begin with the pictures that they name at %d, too', (fileRate, fps) => {
  const pictures = Array.from({ length: 40 }, (_, i) => 100 + i);
  const timeline = JSON.parse(timelineOf(...pictures.map((picture) => clipOf(range(picture, 20, fileRate))))) as object;
  const { sequence } = readOtio(createProject(), JSON.stringify({ ...timeline, global_start_time: { rate: fps, value: 0 } }));
  const rate = Number.isInteger(fileRate) ? rational(fileRate) : rational(Math.round(fileRate * 1001), 1001);
  expect(sequence.videoTracks[0]!.clips.map((clip) => itemFrameAt(sourceMoment(clip, momentOf(clip.start)), rational(fps), rate).frame)).toEqual(pictures);
});

test('clips keep their place beside what has no file, play at their speed, and share an item', () => {
  const nested = { OTIO_SCHEMA: 'Stack.1', children: [clipOf(range(0, 5)), { OTIO_SCHEMA: 'Track.1', children: [clipOf(range(0, 4)), clipOf(range(0, 3))] }] };
  const project = createProject();
  const { sequence, missing, skipped } = readOtio(project, timelineOf(
    clipOf(range(0, 100), speed(-2)), nested, clipOf(range(0, 10), GENERATOR), clipOf(range(11, 100, 50), speed(0)),
  ));
  expect(sequence.videoTracks[0]!.clips.map(({ start, duration, inPoint, inFraction, speed: { rate, reverse } }) =>
    [start, duration, inPoint + (inFraction ?? 0), rate, reverse])).toEqual([[0, 100, 0, 2, true], [117, 50, 5.5, 1, false]]);
  expect([missing, skipped]).toEqual([['C:\\Media\\a b.mov'], ['Nested timelines were left out', 'A clip whose media could not be found was left out']]);
  expect(project.items[project.rootBinId]!.children!.map((id) => project.items[id]!.name)).toEqual(['a b.mov', 'Imported timeline']);
});

test.each([['FreezeFrame.1', 'Video', 12], ['LinearTimeWarp.1', 'Video', 12], ['FreezeFrame.1', 'Audio', undefined]])('a %s of no speed holds the first picture: %s', (OTIO_SCHEMA, kind, held) => {
  const text = timelineOf(clipOf(range(12, 50), { effects: [{ OTIO_SCHEMA, time_scalar: 0 }] }), clipOf(range(0, 10))).replace('"Video"', `"${kind}"`);
  const clips = allTracks(readOtio(createProject(), text).sequence).flatMap((track) => track.clips);
  expect(clips.map(({ start, duration, speed: { rate }, frameHold }) => [start, duration, rate, frameHold?.frame])).toEqual([[0, 50, 1, held], [50, 10, 1, undefined]]);
});

const unread = { id: 'fx', effectId: 'gaussian-blur', params: { radius: null } };
test.each([
  ['a list cut short', fixture('simple_cut').slice(0, 3000), /^Not an OTIO file: /],
  ['a number that is none', timelineOf(clipOf(range(0, 'NaN'))), 'tracks.children.0.children.0.source_range.duration.value'],
  ['another kind of file', '{"OTIO_SCHEMA":"SerializableCollection.1"}', 'Not an OTIO timeline (expected a Timeline at the top).'],
  ['a gap that runs back', timelineOf({ OTIO_SCHEMA: 'Gap.1', source_range: range(0, -1e6) }), 'children.0.source_range.duration.value'],
  ['a clip without a length', timelineOf(clipOf(null)), 'children.0.source_range'],
  ['effects of another shape', timelineOf(clipOf(range(0, 5), { metadata: { movri: { effects: [unread] } } })), 'movri.effects.0.params.radius'],
  ['a timeline within itself, over and over', timelineOf().replace('[]', `[${'{"OTIO_SCHEMA":"Stack.1","children":['.repeat(5000)}${']}'.repeat(5000)}]`), 'tracks can’t be read'],
  ['a picture that no memory holds', '{"OTIO_SCHEMA":"Timeline.1","metadata":{"movri":{"width":1e9}}}', 'metadata.movri.width'],
  ['a timeline of titles alone', timelineOf(clipOf(range(0, 5), GENERATOR)), 'no clips that could be brought in. A clip whose media could not be found was left out'],
  ['a track without its clips', '{"OTIO_SCHEMA":"Timeline.1","tracks":{"children":[{"OTIO_SCHEMA":"Track.1"}]}}', 'tracks.children.0.children'],
])('%s is refused with the reason and leaves the project as it was', (_what, text, reason) => {
  const project = createProject();
  const before = JSON.stringify(project);
  expect(() => readOtio(project, text)).toThrow(reason);
  expect(JSON.stringify(project)).toBe(before);
});

test('of tens of thousands of clips each has its transitions', () => {
  const offset = { value: 2, rate: 25 };
  const joined = [clipOf(range(10, 20)), { OTIO_SCHEMA: 'Transition.1', in_offset: offset, out_offset: offset }];
  const { sequence } = readOtio(createProject(), timelineOf(...Array.from({ length: 30_000 }, () => joined).flat()));
  expect(sequence.videoTracks[0]!.transitions).toHaveLength(30_000);
});

test('a picture is linked to the sound of its file beneath it', () => {
  const [picture, sound, other] = [clipOf(range(0, 50)), clipOf(range(0, 50)), clipOf(range(3, 50))];
  const track = (kind: string, ...children: unknown[]) => ({ OTIO_SCHEMA: 'Track.1', kind, children });
  const tracks = [track('Video', picture), track('Audio', sound), track('Audio', other)];
  const { sequence } = readOtio(createProject(), JSON.stringify({ OTIO_SCHEMA: 'Timeline.1', tracks: { OTIO_SCHEMA: 'Stack.1', children: tracks } }));
  const [linked, its, unlinked] = allTracks(sequence).map(({ clips }) => clips[0]!.linkId);
  expect([linked, unlinked]).toEqual([expect.any(String), undefined]);
  expect(its).toBe(linked);
});

test('markers of foreign clips lie by the time of their media', () => {
  const markers = [['Early', 90_005], ['Look', 90_030], ['Late', 90_210]].map(([name, at]) => ({ OTIO_SCHEMA: 'Marker.2', name, marked_range: range(at, 0) }));
  const { sequence } = readOtio(createProject(), timelineOf(clipOf(range(90_010, 100), { markers, ...speed(2) })));
  expect(sequence.videoTracks[0]!.clips[0]!.markers!.map(({ name, start }) => [name, start])).toEqual([['Look', 20]]);
});

test.each([
  ['/cut/Day 1/', 'media/a%20b.mov', '/cut/Day 1/media/a b.mov'], ['/cut/Day 1/', './../100% a.mov', '/cut/100% a.mov'],
  ['D:\\cut\\', 'media/a.mov', 'D:\\cut\\media\\a.mov'], ['/cut/', 'file:///a.mov', '/a.mov'], ['/cut/', 'C:\\a.mov', 'C:\\a.mov'], ['/cut/', 'https://host/a.mov', 'https://host/a.mov'],
])('a timeline in %s finds %s', (folder, url, file) => {
  expect(readOtio(createProject(), timelineOf(clipOf(range(0, 20), {}, url)), folder).missing).toEqual([file]);
});

test('clips that count by timecode without a word on their media begin where they should in files that the project has', () => {
  const context = testTimeline({});
  addTestItem(context, { id: 'take', media: { ...MEDIA, path: 'C:\\Media\\a b.mov', durationSeconds: 4, startTimecode: '00:00:20:00' } });
  const { sequence } = readOtio(context.project, timelineOf(clipOf(range(510, 20)), clipOf(range(30, 20))));
  expect(sequence.videoTracks[0]!.clips.map(({ inPoint }) => inPoint)).toEqual([10, 30]);
});

test('a clip that begins before the timecode of its media counts from its first frame; one that can’t is left out by name, and the others come in', () => {
  const media_references = { DEFAULT_MEDIA: { OTIO_SCHEMA: 'ExternalReference.1', target_url: '/a.mov', available_range: range(90_000, 1500) } };
  const clips = [90_300, 300, 80_000, -20].map((start) => clipOf(range(start, 50), { name: `from ${start}`, media_references }));
  const { sequence, skipped } = readOtio(createProject(), timelineOf(...clips));
  expect(cutOf(sequence)).toEqual([['from 90300 0-50@300', 'from 300 50-100@300']]);
  expect(skipped).toEqual([80_000, -20].map((start) => `The clip “from ${start}” begins before its media and was left out`));
});

const [FILM, PAL, FAST] = [rational(24_000, 1001), rational(25), rational(50)];
/** The place of a media's first frame on its clock, and the rate at which the timeline tells it. The clip begins 12 seconds later. */
test.each<[string, number, number, Rational, string, number, number]>([
  ['a trimmed original that is as fast', 90_000, 25, PAL, '01:00:10:00', 20, 50],
  ['a trimmed original of cinema rate', 864_000, 23.976, FILM, '10:00:10:00', 20, 49.75],
  ['the same, told at the rate of the sequence', 900_900, 25, FILM, '10:00:10:00', 20, 49.75],
  ['a trimmed original that is faster', 180_025, 50, FAST, '01:00:08:25', 20, 100],
  ['the whole file, told to the nearest frame of the sequence', 90_013, 25, FAST, '01:00:00:25', 40, 300],
  ['the whole file by a timeline that counts from its first frame', 0, 25, PAL, '01:00:00:00', 40, 300],
])('clips show the same pictures in files that are found later: %s', (_what, first, rate, frameRate, startTimecode, durationSeconds, inPoint) => {
  const project = createProject();
  const available_range = range(first, 40 * rate, rate);
  const media_references = { DEFAULT_MEDIA: { OTIO_SCHEMA: 'ExternalReference.1', target_url: '/card/a.mov', available_range } };
  const { sequence } = readOtio(project, timelineOf(clipOf(range(0, 25)), clipOf(range(first + 12 * rate, 2 * rate, rate), { media_references })));
  const video = { index: 0, codec: 'h264', width: 16, height: 9, frameRate, pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds };
  const media = { path: '/disk/a.mov', fileName: 'a.mov', container: 'mov', sizeBytes: 1, audio: [], durationSeconds, startTimecode, fingerprint: '1', video };
  const [, clip] = sequence.videoTracks[0]!.clips;
  linkFile(project, clip!.itemId!, { media });
  expect(sourceStart(project.sequences[sequence.id]!.videoTracks[0]!.clips[1]!)).toBeCloseTo(inPoint, 1);
});

test.each<[string, boolean, Partial<MediaInfo>, string, string[]]>([
  ['plays the files that were located for the first', true, {}, 'take', ['take']],
  ['names a file that is there', false, {}, 'new', ['take']],
  ['names a longer shot of the same name', true, { durationSeconds: 8 }, 'new', ['take']],
  ['names a shot of another time', true, { startTimecode: '11:00:00:00' }, 'new', ['take']],
  ['names a shot of which there are two', true, {}, 'new', ['take', 'copy']],
])('a new version of a cut %s', (_what, isAbsent, file, played, items) => {
  const context = testTimeline({});
  for (const id of items) {
    addTestItem(context, { id, media: { ...MEDIA, path: `/located/${id}/a.mov`, fileName: 'a.mov', durationSeconds: 4, startTimecode: '10:00:00:00', ...file } });
  }
  const media_references = { DEFAULT_MEDIA: { OTIO_SCHEMA: 'ExternalReference.1', target_url: '/editor/a.mov', available_range: range(900_000, 100) } };
  const cut = timelineOf(clipOf(range(900_010, 20), { media_references }), clipOf(range(900_050, 20), { media_references }));
  const { sequence, missing } = readOtio(context.project, cut, '', new Set(isAbsent ? ['/editor/a.mov'] : []));
  expect(missing).toEqual(played === 'new' ? ['/editor/a.mov'] : []);
  expect(sequence.videoTracks[0]!.clips.map(({ itemId, inPoint }) => [itemId === 'take' ? itemId : 'new', inPoint])).toEqual([[played, 10], [played, 50]]);
});

test('of foreign effects only known ones come in, with all that they need', () => {
  const effects = [{ id: 'a', effectId: 'gaussian-blur', params: { blurriness: 7 } }, { id: 'b', effectId: 'from-elsewhere', params: {} }];
  const { sequence } = readOtio(createProject(), timelineOf(clipOf(range(0, 5), { metadata: { movri: { effects } } })));
  const blur = createEffectInstance(effectById('gaussian-blur')!);
  expect(sequence.videoTracks[0]!.clips[0]!.effects).toEqual([{ ...blur, id: 'a', params: { ...blur.params, blurriness: 7 } }]);
});

const MEDIA: MediaInfo = { path: '/films/Mädchen & Söhne #1.mov', fileName: '', container: 'mov', sizeBytes: 1, durationSeconds: 4000, audio: [] };
const streamAt = (frameRate: Rational) => ({ index: 0, codec: '', width: 1920, height: 1080, frameRate, pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8, hasAlpha: false, durationSeconds: 4000 });

/** What comes back of a track. Fractions lose their last digits on the way. */
const promised = ({ name, clips, transitions }: Track) => ({
  name,
  clips: clips.map((clip: Clip) => ({
    ...clip,
    id: undefined,
    sourceDuration: undefined,
    inFraction: clip.inFraction?.toFixed(6),
    speed: [clip.speed.rate.toFixed(9), clip.speed.reverse],
    markers: clip.markers?.map((marker) => ({ ...marker, id: undefined })),
  })),
  transitions: transitions.map((transition) => ({ ...transition, id: undefined, trackId: undefined })),
});

const spans = fc.array(fc.record({
  gap: fc.constantFrom(0, 0, 7, 1000), length: fc.integer({ min: 30, max: 5000 }), inPoint: fc.integer({ min: 0, max: 9000 }),
  rate: fc.constantFrom(1, 1, 2, 0.3, 1.1, 1 / 3), reverse: fc.boolean(), inFraction: fc.constantFrom(undefined, undefined, 0.3),
  itemId: fc.constantFrom('same rate', 'slow', 'fast', 'interpreted'),
}), { minLength: 1, maxLength: 12 });

test.each([[25, 1], [30_000, 1001], [24, 1], [50, 1]])('a timeline comes back as it went out, at %d/%d frames a second', (num, den) => {
  const timebase = rational(num, den);
  fc.assert(fc.property(spans, (clips) => {
    let end = 0;
    const track = clips.map(({ gap, length, inFraction, ...fields }, i) => {
      const start = end + gap;
      end = start + length;
      return testClip(start, end, { ...fields, kind: 'video', name: `Clip ${i}`, linkId: `link ${i}`, enabled: i % 3 > 0, ...inFraction && { inFraction } });
    });
    track[0]!.effects = [createEffectInstance(effectById('gaussian-blur')!)];
    Object.assign(track[0]!, { gainDb: -6, channelMap: [1], blendMode: 'screen', frameScaling: 'fill-frame' });
    Object.assign(track[0]!, { rampPart: { from: -5, to: 90, end: 20 }, whole: { before: 5, duration: 9000 } });
    track[0]!.markers = [createMarker({ name: 'Look', comment: 'here', start: 3, duration: 2 })];
    const context = testTimeline({ V1: track, A1: track.map((clip) => ({ ...clip, id: `sound of ${clip.id}`, kind: 'audio' })) });
    const { project, sequence } = context;
    Object.assign(sequence.settings, { timebase, frameWidth: 1080, frameHeight: 1920, audioSampleRate: 44_100 });
    for (const [id, rate] of [['same rate', timebase], ['slow', rational(24)], ['fast', rational(50)], ['interpreted', rational(60)]] as const) {
      addTestItem(context, { id, name: id, media: { ...MEDIA, video: streamAt(rate) }, ...id === 'interpreted' && { interpret: { frameRate: rational(25) } } });
      project.items[id]!.media!.startTimecode = { 'same rate': '10:00:00:00', slow: '09:59:59:23', fast: '00:00:07:41', interpreted: undefined }[id];
    }
    const [video] = sequence.videoTracks;
    video!.name = 'Bild';
    for (const clip of track) applyTransition(sequence, { effectId: 'band-wipe', trackId: video!.id, cutAt: clipEnd(clip), durationFrames: 11 });
    sequence.markers = [createMarker({ name: 'Chapter', start: 12, duration: 30 })];

    let back: Sequence | undefined;
    const edited = applyEdit<Project>(freeze(project, true), (draft) => {
      const { sequence: read, missing } = readOtio(draft, writeOtio(project, sequence));
      expect(missing).toEqual([]);
      back = read;
    })!;
    const read = edited.sequences[back!.id]!;
    expect(allTracks(read).map(promised)).toEqual(allTracks(sequence).map(promised));
    expect(read.settings).toEqual(sequence.settings);
    expect(read.markers.map(({ name, start, duration }) => [name, start, duration])).toEqual([['Chapter', 12, 30]]);
  }), { numRuns: 60 });
});

test('titles and sequences come back into the project that has them, and into no other', () => {
  const context = testTimeline({ V1: [testClip(0, 50, { itemId: 'title', name: 'Title' }), testClip(60, 90, { itemId: 'inner', name: 'Inner', inPoint: 5, nestedSequenceId: 'seq' })] });
  const { project, sequence } = context;
  addTestItem(context, { id: 'title', kind: 'graphic' });
  project.sequences.seq = testTimeline({ V1: [testClip(0, 100)] }).sequence;
  addTestItem(context, { id: 'inner', kind: 'sequence', sequenceId: 'seq' });
  const text = writeOtio(project, sequence);
  const { sequence: back, skipped } = readOtio(project, text);
  expect([cutOf(back), skipped]).toEqual([[['Title 0-50@0', 'Inner 60-90@5']], []]);
  expect(back.videoTracks[0]!.clips[1]).toMatchObject({ nestedSequenceId: 'seq', sourceDuration: 100 });
  expect(() => readOtio(createProject(), text)).toThrow('no clips');
});

test('a speed changes neither how long a clip is in other programs nor where the next one lies, and markers count as its media does', () => {
  const look = createMarker({ name: 'Look', start: 30 });
  const clips = [testClip(0, 50, { rate: 2, inPoint: 10, markers: [look] }), testClip(50, 90, { rate: 0.5, reverse: true }), testClip(90, 100)];
  const context = testTimeline({ V1: clips.map((clip) => ({ ...clip, itemId: 'take' })) });
  addTestItem(context, { id: 'take', media: { ...MEDIA, startTimecode: '01:00:00:00' } });
  const { children } = parseOtio(writeOtio(context.project, context.sequence)).tracks!.children![0]!;
  expect(children!.map(({ source_range: shown, effects }) => [shown!.start_time.value, shown!.duration.value, effects![0]?.time_scalar]))
    .toEqual([[90_010, 50, 2], [90_000, 40, -0.5], [90_000, 10, undefined]]);
  expect(children![0]!.markers![0]!.marked_range.start_time.value).toBe(90_040);
});

test('files that earlier versions wrote open as they did', () => {
  const { sequence } = readOtio(createProject(), fixture('older'));
  expect([cutOf(sequence), sequence.videoTracks[0]!.clips.map(({ speed: { rate, reverse }, markers }) => [rate, reverse, markers?.[0]?.start])])
    .toEqual([[['Fast 0-50@100', 'Slow 50-100@10', 'Plain 110-120@0']], [[2, false, undefined], [0.5, true, 30], [1, false, undefined]]]);
});

test('a timeline that was made of a list of cuts begins with its first clip, though the list begins at an hour', () => {
  const track = (kind: string, hour: number, ...lengths: number[]) => ({
    OTIO_SCHEMA: 'Track.1', kind, source_range: range(-hour, lengths.reduce((sum, length) => sum + length, 0)),
    children: lengths.map((length, i) => clipOf(range(500, length), { name: `${kind} ${i}`, media_references: { DEFAULT_MEDIA: { OTIO_SCHEMA: 'MissingReference.1' } } })),
  });
  const tracks = [track('Video', 90_000, 50, 100), track('Audio', 90_025, 20)];
  const project = createProject();
  const { sequence, missing } = readOtio(project, JSON.stringify({ OTIO_SCHEMA: 'Timeline.1', tracks: { OTIO_SCHEMA: 'Stack.1', children: tracks } }), '/cut/');
  expect(cutOf(sequence)).toEqual([['Video 0 0-50@500', 'Video 1 50-150@500'], ['Audio 0 25-45@500']]);
  expect(missing).toEqual(['/cut/Video 0', '/cut/Video 1', '/cut/Audio 0']);
});

test('places in a file are told by its timecode', () => {
  const context = testTimeline({ V1: [testClip(0, 50, { itemId: 'take', inPoint: 10 })] });
  addTestItem(context, { id: 'take', media: { ...MEDIA, durationSeconds: 4, startTimecode: '01:00:00:00' } });
  const clip = parseOtio(writeOtio(context.project, context.sequence)).tracks!.children![0]!.children![0]!;
  expect([clip.source_range, referenceOf(clip)!.available_range].map((shown) => [shown!.start_time.value, shown!.duration.value])).toEqual([[90_010, 50], [90_000, 100]]);
});

test.each<[file: Rational, film: Rational, read?: Rational]>([
  [rational(24), PAL], [FILM, PAL], [PAL, rational(24)], [PAL, FAST], [rational(60), PAL], [PAL, PAL, rational(24)],
])('clips of files at %o begin with the pictures that are seen here at %o', (frameRate, timebase, read) => {
  const clips = Array.from({ length: 40 }, (_, i) => testClip(i * 5, i * 5 + 5, { itemId: 'take', inPoint: 100 + i }));
  const context = testTimeline({ V1: clips });
  context.sequence.settings.timebase = timebase;
  addTestItem(context, { id: 'take', media: { ...MEDIA, video: streamAt(frameRate), startTimecode: '01:00:00:13' }, interpret: { frameRate: read } });
  const { children } = parseOtio(writeOtio(context.project, context.sequence)).tracks!.children![0]!;
  // Other programs show the picture that has begun at an instant.
  const told = children!.map((clip) => {
    const [start, first] = [clip.source_range!.start_time, referenceOf(clip)!.available_range!.start_time];
    return Math.floor((start.value - first.value) / start.rate * frameRate.num / frameRate.den + 1e-6);
  });
  expect(told).toEqual(clips.map((clip) => itemFrameAt(sourceMoment(clip, momentOf(clip.start)), timebase, read ?? frameRate).frame));
});

test('a recording that was cut sounds on in other programs, whatever the rate of its pictures', () => {
  const clips = Array.from({ length: 20 }, (_, i) => testClip(i * 7, i * 7 + 7, { kind: 'audio', itemId: 'take', inPoint: 100 + i * 7 }));
  const context = testTimeline({ A1: clips });
  addTestItem(context, { id: 'take', media: { ...MEDIA, video: streamAt(FILM), startTimecode: '01:00:00:13' } });
  const ranges = parseOtio(writeOtio(context.project, context.sequence)).tracks!.children!.at(-1)!.children!.map((clip) => clip.source_range!);
  const [begins, ends] = [0, 1].map((end) => ranges.map(({ start_time: start, duration }) => start.value / start.rate + end * duration.value / duration.rate));
  for (const [i, begin] of begins!.slice(1).entries()) expect(begin).toBeCloseTo(ends![i]!, 6);
});

test('of clips that lie over each other the later one begins where the earlier one ends', () => {
  const context = testTimeline({ V1: [testClip(10, 60, { name: 'a' }), testClip(30, 50, { name: 'b' }), testClip(40, 90, { name: 'c', inPoint: 5 }), testClip(100, 110, { name: 'd' })] });
  const { children } = parseOtio(writeOtio(context.project, context.sequence)).tracks!.children![0]!;
  expect(children!.map(({ OTIO_SCHEMA, name, source_range: shown }) => [OTIO_SCHEMA, name, shown!.start_time.value, shown!.duration.value])).toEqual([
    ['Gap.1', '', 0, 10], ['Clip.2', 'a', 0, 50], ['Clip.2', 'c', 25, 30], ['Gap.1', '', 0, 10], ['Clip.2', 'd', 0, 10],
  ]);
});
