import { produce } from 'immer';
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import { createClip, createMarker } from '../../../src/core/model/clip';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { mergePreferences } from '../../../src/core/project/preferences';
import type { Rational } from '../../../src/core/time/rational';
import { rational, secondsToFrames } from '../../../src/core/time/rational';
import { removeUnusedItems } from '../placing/projectItems';
import { restoreUnrendered } from '../placing/replaceClips';
import { beginLater } from './setItemMedia';
import { newEffect } from '../effects/effects';
import { clipFrameSource } from '../frameGraph/frameSource';
import { applyTransition } from '../timeline/transitions';
import { collectedProject } from './collectedProject';
import { itemProperties } from './itemProperties';
import { listOfflineItems, makeItemsOffline, relinkMediaPath } from './offlineItems';
import type { ProjectManagerOptions } from './projectManager';
import { defaultProjectManagerOptions, planProjectManager, writtenPath } from './projectManager';
import { prependRecent } from './recentProjects';
import { effectiveRenderer } from './renderer';
import { filmsOf } from './firstFilm';
import { withClipsBetween, withOnlyShown } from './usedItems';

function mediaAt(path: string, fields: Partial<MediaInfo> = {}): MediaInfo {
  const stream = { index: 0, codec: 'h264', pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8 } as const;
  return {
    path, fileName: path.slice(path.lastIndexOf('/') + 1), container: 'mp4', sizeBytes: 1000, durationSeconds: 60, audio: [],
    video: { ...stream, width: 1920, height: 1080, frameRate: rational(25), hasAlpha: false, durationSeconds: 60 },
    ...fields,
  };
}

/** A project of these items and, in a sequence for each rate, these clips. */
function projectWith(items: Partial<ProjectItem>[], ...films: [Rational, Partial<Clip>[]][]): Project {
  const project = createProject('Film');
  for (const item of items) {
    const id = item.id!;
    project.items[id] = { id, kind: 'media', name: id, parentId: project.rootBinId, createdAt: 0, ...item };
    project.items[project.rootBinId]!.children!.push(id);
  }
  for (const [timebase, clips] of films) {
    const sequence = createSequence('Cut', defaultSequenceSettings({ timebase }), 1, 0);
    sequence.videoTracks[0]!.clips = clips.map(createClip);
    project.sequences[sequence.id] = sequence;
  }
  return project;
}

const options = (fields: Partial<ProjectManagerOptions> = {}) => ({ ...defaultProjectManagerOptions('/new'), ...fields });
const consolidate = (fields: Partial<ProjectManagerOptions> = {}) => options({ mode: 'consolidate-and-transcode', ...fields });
const PAL = rational(25);

test.each<[string, Partial<Clip>[], Partial<ProjectManagerOptions>, number, number]>([
  ['never starts before the file', [{ inPoint: 10, duration: 50, speed: { rate: 2 } as Clip['speed'] }], {}, 0, 6],
  ['covers every clip', [{ inPoint: 100, duration: 50 }, { inPoint: 300, duration: 50 }], {}, 3, 12],
  ['without handles', [{ inPoint: 100, duration: 50 }], { includeHandles: false }, 4, 2],
  ['with the frame held', [{ inPoint: 100, duration: 50, frameHold: { frame: 199 } as Clip['frameHold'] }],
    { includeHandles: false }, 4, 4],
])('a transcoded range %s', (_, clips, fields, start, duration) => {
  const project = projectWith([{ id: 'a', media: mediaAt('/a.mp4') }], [PAL, clips.map((clip) => ({ ...clip, itemId: 'a' }))]);
  expect(planProjectManager(project, consolidate(fields)).jobs)
    .toMatchObject([{ transcode: true, trimStartSeconds: start, trimDurationSeconds: duration }]);
});

test('each sequence counts its own frames, and an item read at another rate its own seconds', () => {
  const interpret = { frameRate: rational(50) };
  const project = projectWith([{ id: 'a', media: mediaAt('/a.mp4') }, { id: 'b', media: mediaAt('/b.mp4'), interpret }],
    [PAL, [{ itemId: 'a', inPoint: 250, duration: 25 }]],
    [rational(50), [{ itemId: 'a', inPoint: 250, duration: 50 }, { itemId: 'b', inPoint: 250, duration: 50 }]]);
  expect(planProjectManager(project, consolidate({ includeHandles: false })).jobs)
    .toMatchObject([{ trimStartSeconds: 5, trimDurationSeconds: 6 }, { trimStartSeconds: 10, trimDurationSeconds: 2 }]);
});

test('what a chosen sequence shows through a nested one is in the part that is transcoded', () => {
  const project = projectWith([{ id: 'a', media: mediaAt('/a.mp4') }, { id: 'nest', kind: 'sequence' }],
    [PAL, [{ itemId: 'a', inPoint: 250, duration: 25 }, { itemId: 'nest', duration: 25 }]],
    [PAL, [{ itemId: 'a', inPoint: 500, duration: 25 }]], [PAL, [{ itemId: 'a', inPoint: 1000, duration: 25 }]]);
  const [outer, inner] = Object.keys(project.sequences) as [string, string];
  project.items.nest!.sequenceId = inner;
  expect(planProjectManager(project, consolidate({ sequences: [outer], includeHandles: false })).jobs)
    .toMatchObject([{ trimStartSeconds: 10, trimDurationSeconds: 11 }]);
});

test('one job a file, under a name that is free and stays in the folder', () => {
  const project = projectWith([
    { id: 'whole', media: mediaAt('/1/take.mp4') },
    { id: 'part', kind: 'subclip', sourceItemId: 'whole', media: mediaAt('/1/take.mp4') },
    { id: 'other', media: mediaAt('/2/Take.mxf') },
    { id: 'unused', media: mediaAt('/3/x.mp4') },
    { id: 'still', media: mediaAt('/3/take.png', { still: true }) },
  ], [PAL, ['part', 'other', 'still'].map((itemId) => ({ itemId, duration: 5 }))]);
  project.name = 'A/B';
  const written = (fields: Partial<ProjectManagerOptions>) =>
    planProjectManager(project, options(fields)).jobs.map(writtenPath);
  expect(planProjectManager(project, options()))
    .toMatchObject({ totalSourceBytes: 3000, projectFileName: 'A_B.corvel', excludedItemIds: ['unused'] });
  expect(written({})).toEqual(['/new/take.mp4', '/new/Take.mxf', '/new/take.png']);
  expect(written({ mode: 'consolidate-and-transcode' })).toEqual(['/new/take.mov', '/new/Take 2.mov', '/new/take.png']);
  project.items.other!.name = '../whole';
  // As files are called when they come in.
  project.items.unused!.name = 'x.mp4';
  expect(written({ renameMediaToMatchClipNames: true, excludeUnusedClips: false }))
    .toEqual(['/new/whole.mp4', '/new/.._whole.mxf', '/new/x.mp4', '/new/still.png']);
  expect(planProjectManager(project, consolidate({ excludeUnusedClips: false })).jobs.find((job) => job.itemId === 'unused'))
    .not.toHaveProperty('trimStartSeconds');
});

test('the collected project shows the same pictures from its own files', () => {
  const matte = { file: '', rate: 25, start: 4, count: 1, width: 1, height: 1 };
  const mask = { id: 'm', name: '', kind: 'matte', points: [], feather: 0, opacity: 100, expansion: 0, inverted: false, matte } as const;
  const effects = [{ id: 'fx', effectId: 'blur', name: '', enabled: true, params: {}, masks: [{ ...mask, points: [] }] }];
  const project = projectWith([
    { id: 'a', media: mediaAt('/1/a.mp4'), frameRate: PAL, durationFrames: 1500, proxyPath: '/proxy.mp4', interpret: { startTimecode: '01:00:00:00' }, inPoint: 100, outPoint: 120, markers: [50, 80].map((start) => createMarker({ start })) },
    { id: 'part', kind: 'subclip', media: mediaAt('/1/a.mp4'), frameRate: PAL, subclipIn: 90, subclipOut: 1000, inPoint: 500, outPoint: 600 },
    { id: 'failed', media: mediaAt('/1/b.mp4') }, { id: 'unused', media: mediaAt('/1/c.mp4') },
  ], [PAL, [{ itemId: 'a', inPoint: 100, duration: 50, sourceDuration: 1500, effects }, { itemId: 'failed', inPoint: 100 }]]);
  const before = JSON.stringify(project);
  const { jobs, excludedItemIds } = planProjectManager(project, consolidate());
  const copy = collectedProject(project, [{ job: jobs[0]!, media: mediaAt('/tmp/x.mov', { container: 'mov' }) }], excludedItemIds);
  expect(JSON.stringify(project)).toBe(before);

  // Three seconds were cut off before the file, and four are left.
  const [clip, untouched] = Object.values(copy.sequences)[0]!.videoTracks[0]!.clips;
  expect(clip).toMatchObject({ inPoint: 25, sourceDuration: 100 });
  expect(clip!.effects[0]!.masks![0]!.matte!.start).toBe(1);
  expect(untouched!.inPoint).toBe(100);
  expect(copy.items.a).toMatchObject({ durationFrames: 100, media: { path: '/new/a.mov', fileName: 'a.mov', container: 'mov' } });
  expect(copy.items.a).toMatchObject({ interpret: { startTimecode: '01:00:03:00' }, inPoint: 25, outPoint: 45, markers: [{ start: 5 }] });
  expect(copy.items.a).not.toHaveProperty('proxyPath');
  expect(copy.items.part).toMatchObject({ subclipIn: 15, subclipOut: 100, inPoint: null, outPoint: null, media: { path: '/new/a.mov' } });
  // Whoever finds one of the files that didn't arrive finds the others beside it.
  expect(copy.items.failed).toBe(project.items.failed);
  expect([Object.keys(copy.items).includes('unused'), copy.items[copy.rootBinId]!.children]).toEqual([false, ['a', 'part', 'failed']]);
});

test.each([[30_000, 1001], [24_000, 1001], [50, 1]])('clips of a trimmed copy show the same once its original of %d/%d frames a second is back', (num, den) => {
  const rate = rational(num, den);
  const media = mediaAt('/a.mp4', { video: { ...mediaAt('').video!, frameRate: rate } });
  for (let inPoint = 300; inPoint < 330; inPoint++) {
    const project = projectWith([{ id: 'a', media }], [PAL, [{ itemId: 'a', inPoint, duration: 50 }]]);
    const pictures = (shown: Project) => {
      const [film] = Object.values(shown.sequences) as [Sequence];
      return Array.from({ length: 50 }, (_, frame) => clipFrameSource(shown, film, film.videoTracks[0]!.clips[0]!, frame)!.sourceFrame);
    };
    const { jobs: [job] } = planProjectManager(project, consolidate());
    const copy = collectedProject(project, [{ job: job!, media }]);
    expect(pictures(produce(copy, (draft) => beginLater(draft, 'a', -secondsToFrames(job!.trimStartSeconds!, rate))))).toEqual(pictures(project));
  }
});

test.each([{}, { mode: 'consolidate-and-transcode' as const }])('a clip that was rendered can go back to its original elsewhere, too: %j', (fields) => {
  const project = projectWith([{ id: 'original', media: mediaAt('/a.mp4') }, { id: 'rendered', media: mediaAt('/a_rendered.mov', { durationSeconds: 10 }) }],
    [PAL, [{ id: 'clip', itemId: 'rendered', inPoint: 100, duration: 50, renderedFrom: 'original', renderedShift: 400 }]]);
  const { jobs } = planProjectManager(project, options(fields));
  expect(jobs.map(({ sourcePath }) => sourcePath)).toEqual(['/a.mp4', '/a_rendered.mov']);
  const copy = produce(collectedProject(project, jobs.map((job) => ({ job }))), (draft) => {
    restoreUnrendered({ project: draft, sequence: Object.values(draft.sequences)[0]! }, ['clip']);
  });
  const [clip] = Object.values(copy.sequences)[0]!.videoTracks[0]!.clips;
  expect([clip!.itemId, clip!.inPoint + 25 * (jobs[0]!.trimStartSeconds ?? 0)]).toEqual(['original', 500]);
});

test('a merged clip shows the same once the files of its parts are cut', () => {
  const media = mediaAt('/a.mov');
  const project = projectWith([{ id: 'a', media }, { id: 'merged', kind: 'merged', media, mergedFrom: ['a'], frameRate: PAL, durationFrames: 100 }],
    [PAL, [{ itemId: 'merged', inPoint: 50, duration: 25 }]], [PAL, [{ itemId: 'a', inPoint: 250, duration: 100 }]]);
  const [outer, inner] = Object.keys(project.sequences) as [string, string];
  project.items.merged!.sequenceId = inner;
  const { jobs } = planProjectManager(project, consolidate({ includeHandles: false }));
  expect(jobs).toMatchObject([{ trimStartSeconds: 10, trimDurationSeconds: 4 }]);
  const { sequences, items } = collectedProject(project, jobs.map((job) => ({ job })));
  expect([outer, inner].map((id) => sequences[id]!.videoTracks[0]!.clips[0]!.inPoint)).toEqual([50, 0]);
  expect(items.merged!.durationFrames).toBe(100);
});

test('only what nothing uses is removed', () => {
  const project = projectWith([
    { id: 'source' }, { id: 'sound' }, { id: 'subclip', kind: 'subclip', sourceItemId: 'source' },
    { id: 'merged', kind: 'merged', mergedFrom: ['sound'] }, { id: 'original' }, { id: 'unused' },
    { id: 'saved', kind: 'search-bin' }, { id: 'bin', kind: 'bin', children: ['unused'] }, { id: 'nested', kind: 'sequence' }, { id: 'recording' },
  ], [PAL, [{ itemId: 'subclip' }, { itemId: 'merged', renderedFrom: 'original' }]], [PAL, [{ itemId: 'recording' }]]);
  // A merged clip that nobody took has a sequence of its own, which shows its parts.
  const [film, parts] = Object.keys(project.sequences);
  project.items['never taken'] = { id: 'never taken', kind: 'merged', name: '', parentId: null, createdAt: 0, mergedFrom: ['recording'], sequenceId: parts };
  expect(removeUnusedItems(project)).toEqual(['unused', 'saved', 'recording', 'never taken']);
  expect(Object.keys(project.sequences)).toEqual([film]);
  expect(project.items.bin!.children).toEqual([]);
  expect(project.items[project.rootBinId]!.children).toEqual(Object.keys(project.items).slice(1));
});

test('a part of a film needs the files of its own clips, and of those that blend into it or are seen in it as echoes', () => {
  const ids = ['first', 'second', 'third'];
  const project = projectWith(
    ids.map((id) => ({ id, media: mediaAt(`/${id}.mov`) })), [rational(25), ids.map((itemId, at) => ({ itemId, start: at * 100, duration: 100 }))],
  );
  const [sequence] = Object.values(project.sequences) as [Sequence];
  const needed = (from: number, to: number) => ids.filter((id) => withOnlyShown(project, withClipsBetween(project, sequence, from, to)).items[id]);
  expect(needed(105, 150)).toEqual(['second']);
  applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt: 100, durationFrames: 20 });
  expect(needed(105, 150)).toEqual(['first', 'second']);
  const [track] = sequence.videoTracks as [Track];
  track.transitions = [];
  project.items.layer = { id: 'layer', kind: 'adjustment-layer', name: '', parentId: null, createdAt: 0 };
  const echoing = createClip({ itemId: 'layer', start: 0, duration: 300, effects: [newEffect('echo', undefined, { echoTime: -0.5 })] });
  sequence.videoTracks.push({ ...track, id: 'above', index: 1, clips: [echoing] });
  expect([needed(105, 150), needed(130, 150)]).toEqual([['first', 'second'], ['second']]);
});

test('an export needs no file of clips that are turned off or hidden, unless they are cameras', () => {
  const ids = ['seen', 'off', 'hidden', 'in a hidden scene'];
  const project = projectWith(ids.map((id) => ({ id, media: mediaAt(`/${id}.mov`) })), [rational(25), []], [rational(25), []]);
  const [film, scene] = Object.values(project.sequences) as [Sequence, Sequence];
  const [track] = film.videoTracks as [Track];
  const clip = (itemId: string, fields?: Partial<Clip>) => createClip({ itemId, duration: 100, ...fields });
  track.clips = [clip('seen'), clip('off', { start: 100, enabled: false })];
  film.videoTracks.push({ ...track, id: 'above', index: 1, hidden: true, clips: [clip('hidden'), clip('', { start: 100, nestedSequenceId: scene.id })] });
  scene.videoTracks[0]!.clips = [clip('in a hidden scene')];
  const needed = () => ids.filter((id) => withOnlyShown(project, film).items[id]);
  expect(needed()).toEqual(['seen']);
  project.items.cameras = { id: 'cameras', kind: 'sequence', name: '', parentId: null, createdAt: 0, sequenceId: scene.id };
  scene.videoTracks[0]!.hidden = true;
  track.clips.push(clip('cameras', { start: 200, multicam: { angle: 0, angleCount: 1, switches: [{ time: 0, angle: 0 }] } }));
  expect(needed()).toEqual(['seen', 'in a hidden scene']);
});

test('an item\'s facts', () => {
  const sound = { index: 0, codec: 'aac', channels: 6, sampleRate: 48_000, layout: '5.1', durationSeconds: 0 };
  const video = { ...mediaAt('').video!, frameRate: rational(30000, 1001), hasAlpha: true };
  const project = projectWith([
    { id: 'film', media: mediaAt('/a.mov', { video, sizeBytes: 1_228_800 }) },
    { id: 'song', media: mediaAt('/a.wav', { video: undefined, audio: [sound], durationSeconds: 0 }) },
  ]);
  expect(itemProperties(project, 'film')).toEqual({
    name: 'film', path: '/a.mov', type: 'media', fileSize: 1_228_800, imageSize: '1920 x 1080', frameRate: '29.970',
    pixelAspectRatio: '1/1', alphaChannel: 'Straight (Unmatted)', totalDuration: '60.00 s', averageDataRate: '20 KB/s',
  });
  project.items.film!.interpret = { frameRate: rational(25) };
  expect(itemProperties(project, 'film')!.frameRate).toBe('25.000');
  expect(itemProperties(project, 'song')).toEqual({
    name: 'song', path: '/a.wav', type: 'media', fileSize: 1000, sourceAudio: '48000 Hz - 6ch - aac', alphaChannel: 'None',
    totalDuration: '0.00 s',
  });
  const merged = createSequence('Merged', defaultSequenceSettings());
  merged.audioTracks[1]!.clips = [createClip({ itemId: 'song', duration: 10 })];
  project.sequences.merged = merged;
  const camera = mediaAt('/a.mov', { audio: [{ ...sound, sampleRate: 32_000 }] });
  project.items.merged = { ...project.items.film!, id: 'merged', kind: 'merged', media: camera, sequenceId: 'merged' };
  expect(itemProperties(project, 'merged')).toMatchObject({ path: '/a.mov', sourceAudio: '48000 Hz - 6ch - aac' });
  const cut = createSequence('Cut', defaultSequenceSettings());
  project.sequences.cut = cut;
  project.items.cut = { ...project.items.song!, id: 'cut', kind: 'sequence', media: undefined, sequenceId: 'cut' };
  expect(itemProperties(project, 'cut')).toMatchObject({ type: 'sequence', imageSize: '1920 x 1080', frameRate: '25.000' });
  expect(itemProperties(project, 'none')).toBeNull();
});

test('items go offline and find their files again', () => {
  const project = projectWith([{ id: 'a', media: mediaAt('/1/a.mp4') }, { id: 'b', media: mediaAt('/1/b.mp4') }]);
  makeItemsOffline(project, ['a', 'none'], true);
  expect(project.items.a!.media).toMatchObject({ path: '', fileName: 'a.mp4' });
  project.items.a!.offline = false;
  expect(listOfflineItems(project).map((item) => item.id)).toEqual(['a']);
  relinkMediaPath(project, 'a', '/2/c.mp4', 'c.mp4');
  expect([project.items.a!.media!.path, listOfflineItems(project)]).toEqual(['/2/c.mp4', []]);
});

test('recent projects: newest first, each once, twenty at most', () => {
  const entry = (path: string) => ({ path, name: path, openedAt: 0, sequenceCount: 1 });
  const list = Array.from({ length: 20 }, (_, i) => entry(`/${i}`));
  expect(prependRecent(list, entry('/7')).map(({ path }) => path)).toEqual(['/7', ...list.map(({ path }) => path).filter((path) => path !== '/7')]);
  expect(prependRecent(list, entry('/new'))).toEqual([entry('/new'), ...list.slice(0, 19)]);
});

test.each([
  ['gpu', { graphics: { renderer: 'software' } }, 'gpu'],
  [undefined, { graphics: { renderer: 'software' } }, 'software'],
  [undefined, {}, 'gpu'],
  [undefined, { graphics: null }, 'gpu'],
] as const)('project %s, preferences %j: %s draws', (rendererOverride, stored, renderer) => {
  expect(effectiveRenderer({ ...createProject().settings, rendererOverride }, mergePreferences(stored))).toBe(renderer);
});

test('films of a project are what is shown by no other one', () => {
  const project = createProject('Wedding', '');
  const add = (name: string, clips: Partial<Clip>[], fields: Partial<Sequence> = {}) => {
    const sequence = Object.assign(createSequence(name, defaultSequenceSettings()), fields);
    sequence.videoTracks[0]!.clips = clips.map((clip) => createClip({ kind: 'video', duration: 10, ...clip }));
    project.sequences[sequence.id] = sequence;
    return sequence.id;
  };
  const scene = add('Scene', [{}]);
  add('Wedding', [{ nestedSequenceId: scene }]);
  add('For the parents', [{}]);
  add('Empty', []);
  add('Cameras', [{}], { multicamSourceId: 'cameras' });
  const merged = add('Merged', [{}]);
  project.items.merged = { id: 'merged', kind: 'merged', name: 'Merged', parentId: null, sequenceId: merged, createdAt: 0 };
  expect(filmsOf(project).map(({ name }) => name)).toEqual(['Wedding', 'For the parents']);
});
