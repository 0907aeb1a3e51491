/*
 * Checks how a simple project comes to be and how media files get into it. Projects are made in
 * memory, changed by hand where a case needs it, and read back through their shape, their saved
 * text or their summary. The import tests replace the disk with a faked source of facts and
 * fingerprints, so no real media is opened. Imported items are then compared with those facts, in
 * the order of their paths.
 */
import { expect, test, vi } from 'vitest';
import { deepCopy } from '../../../src/core/model/copy';
import { createProject } from '../../../src/core/model/project';
import { createMediaItem } from '../housekeeping/createMediaItem';
import type { MediaFacts, MediaSource } from '../media/media';
import { addMedia, importMedia, isStill, kindOf, readMedia } from '../media/media';
import { projectMeta } from '../saving/projectMeta';
import { fromText, toText } from '../saving/projectText';
import { filmLength, seqOf } from './lanes';
import { ensureFilm, nameShape, newProject, shapeOf } from './project';

/**
 * What a faked file holds unless a test says otherwise. At 30 frames a second its 10 seconds give
 * items of 300 frames.
 */
const video: MediaFacts = {
  duration: 10, hasVideo: true, hasAudio: true, width: 1920, height: 1080, frameRate: 29.97003,
  videoCodec: 'avc', audioCodec: null, sampleRate: 48_000, channels: 1, decodable: true,
  sounds: [{ codec: '', channels: 1, sampleRate: 48_000 }, { codec: 'aac', channels: 2, sampleRate: 44_100 }],
};

/**
 * Takes what differs from `video` for each path that can be read; `{}` stands for a file exactly
 * like it.
 */
const source = (facts: Record<string, Partial<MediaFacts>>): MediaSource => ({
  readFacts: async (path) => {
    // This message has to come back word for word as the `reason` of a failed path.
    if (!facts[path]) throw new Error(`cannot open ${path}`);
    return { ...video, ...facts[path] };
  },
  // The number before the colon arrives as the item's size in bytes. Null means that nothing is
  // known, which isn't the same as a size of 0: the PNG is taken in, the empty JPG is refused.
  fingerprints: async (paths) => paths.map((path) => (path.endsWith('.png') ? null : path.includes('empty') ? '0:abcd' : '1234:abcd')),
});

test('a new project has the shape\'s frame, 30 frames a second and named lanes, and survives its file', () => {
  const project = newProject('Trip', '4:5');
  const sequence = seqOf(project);
  expect(sequence.settings).toMatchObject({ frameWidth: 1080, frameHeight: 1350, timebase: { num: 30, den: 1 } });
  expect([...sequence.videoTracks, ...sequence.audioTracks].map(({ name }) => name))
    .toEqual(['Video', 'Overlay', 'Text', 'Voice', 'Music', 'Sound']);
  expect([filmLength(sequence), project.movri, project.settings.scratchDisks.videoPreviews]).toEqual([0, { shape: '4:5', mode: 'simple' }, '']);
  expect(fromText(toText(project, '1.0.0'))).toEqual(project);
  // Saving and reading mustn't choose a film by themselves; that is left to `ensureFilm`.
  expect(fromText(toText({ ...project, activeSequenceId: null }, '1.0.0'))).toEqual(project);
  // The shape is read from the project's note, not from its frame, which is 4:5 here.
  expect(shapeOf({ ...project, movri: undefined })).toBe('16:9');
});

// 4096 / 2160 is about 1.896, some 0.12 from 16:9 and so far beyond the tolerance of 0.01.
test.each([[1920, 1080, '16:9'], [720, 1280, '9:16'], [2160, 2160, '1:1'], [4096, 2160, 'custom']] as const)(
  'a film that the advanced editor made %i x %i is called "%s"', (frameWidth, frameHeight, shape) => {
    const project = newProject('Trip', '4:5');
    Object.assign(seqOf(project).settings, { frameWidth, frameHeight });
    nameShape(project);
    expect(shapeOf(project)).toBe(shape);
  });

test('a project without a film to show gets its first sequence, or an empty one', () => {
  const project = newProject('Trip', '1:1');
  const film = seqOf(project);
  // An id that leads to no sequence has to count like a missing one.
  project.activeSequenceId = 'gone';
  ensureFilm(project);
  expect(seqOf(project)).toBe(film);
  const empty = createProject('Trip');
  expect(projectMeta(empty, null)).toMatchObject({ shape: '', seconds: 0 });
  ensureFilm(empty);
  expect(projectMeta(empty, null)).toMatchObject({ shape: '16:9, 1920 × 1080', seconds: 0 });
});

// Case doesn't matter, and a name without a usable extension counts as video: "jpg" has no dot,
// and the dot of "a.png/b" belongs to a folder.
test.each([
  ['a.JPG', 'photo'], ['mail.jfif', 'photo'], ['a.avif', 'photo'], ['scan.TIF', 'photo'], ['archive.jp2', 'photo'], ['a.opus', 'audio'], ['a.aiff', 'audio'], ['a.mov', 'video'], ['jpg', 'video'], ['a.png/b', 'video'],
])('%s is a %s', (path, kind) => {
  expect(kindOf(path)).toBe(kind);
});

test('files become items with their facts; what can\'t be read is named', async () => {
  const project = newProject('Trip', '16:9');
  // Holds one path twice, which must give one item, and one with backslashes, whose name must
  // still lose its folders.
  const paths = ['/a/clip.mp4', 'C:\\b\\photo.png', '/a/song.mp3', '/a/gone.mov', '/a/short', '/a/clip.mp4', '/a/empty.jpg', '/a/IMG_1.HEIC'];
  // The photos have no facts here and still become items. 0.01 seconds would be 0.3 of a frame, so
  // "short" shows that an item lasts at least 1.
  const { added, failed } = await importMedia(project, paths, source({ '/a/clip.mp4': {}, '/a/song.mp3': {}, '/a/short': { duration: 0.01, hasAudio: false, sounds: [] } }));
  expect(failed).toEqual([{ path: '/a/gone.mov', reason: 'cannot open /a/gone.mov' }, { path: '/a/empty.jpg', reason: 'There is neither picture nor sound in it.' }]);
  expect(added.map(({ name, durationFrames, media }) => [name, durationFrames, media?.container, media?.sizeBytes])).toEqual([
    ['clip.mp4', 300, 'mp4', 1234], ['photo.png', 150, 'image', 0], ['song.mp3', 300, 'mp3', 1234], ['short', 1, 'short', 1234],
    ['IMG_1.HEIC', 150, 'image', 1234],
  ]);
  expect(added.map(({ media }) => media!.decodable)).toEqual([true, true, true, true, false]);
  expect(added[0]!.media).toMatchObject({ video: { frameRate: { num: 2997, den: 100 }, codec: 'avc' }, audio: [{ layout: 'mono', codec: '' }, { layout: 'stereo', codec: 'aac' }] });
  // The song's facts claim a picture, but an audio file gets none.
  expect([added[2]!.media!.video, added[3]!.media!.audio]).toEqual([undefined, []]);
  expect(project.items[project.rootBinId]!.children).toEqual(added.map(({ id }) => id));
  expect(added.map(isStill)).toEqual([false, true, false, false, true]);
  // A photo has to be known as one even where its media lacks the `still` mark.
  expect(isStill({ ...added[1]!, media: { ...added[1]!.media!, still: undefined } })).toBe(true);
});

test('a file from a Mac is called as people type it, in either editor', async () => {
  const project = newProject('Trip', '16:9');
  // The "ü" is written as a "u" and a combining mark. The name joins them, but the path must keep
  // them apart, as it has to lead to the same file.
  const path = '/Ku\u0308che.mp4';
  const { added: [item] } = await importMedia(project, [path], source({ [path]: {} }));
  const names = [item!, createMediaItem(project, item!.media!, project.rootBinId)].map(({ name }) => name);
  expect([names, item!.media!.path]).toEqual([['K\u00fcche.mp4', 'K\u00fcche.mp4'], path]);
});

test('two imports of one file at the same time leave one item, and no fingerprints do no harm', async () => {
  const project = newProject('Trip', '16:9');
  const reader = { ...source({ '/a.mp4': {} }), fingerprints: vi.fn().mockRejectedValue(new Error('busy')) };
  // Each reading gets its own copy of the project and can't see the other's item, so `addMedia`
  // has to notice the double.
  const results = await Promise.all([1, 2].map(() => readMedia(deepCopy(project), ['/a.mp4'], reader)));
  expect(results.flatMap(({ added }) => addMedia(project, added)).map(({ media }) => media!.fingerprint)).toEqual([undefined]);
});
