/*
 * Renders previews of a small film against a pretend main process, and checks which ranges are
 * shown, made anew or deleted. The main process notes requests in `started` and deletions in
 * `deleted`, and reports the end of a job through `tell`; tests steer it with `files`, `missing`
 * and `meanwhile`. The first tests are about the hash of a range, which stands for how the range
 * looks. The later ones are about ranges and their files, which are judged by that hash. The store
 * is shared, so a test that changes preferences puts them back.
 */
import { beforeEach, expect, test } from 'vitest';
import { effectById } from '../../../../../src/core/catalogue/effectRegistry';
import type { ExportJob, ExportJobRequest } from '../../../../../src/core/export/exportJob';
import type { DirectoryEntry } from '../../../../../src/core/host/directoryEntry';
import type { HostInfo } from '../../../../../src/core/host/hostInfo';
import { createCaptionStyle } from '../../../../../src/core/model/captions';
import { createEffectInstance } from '../../../../../src/core/model/effects';
import type { Project } from '../../../../../src/core/model/project';
import { createProject } from '../../../../../src/core/model/project';
import type { RenderedRange, Sequence } from '../../../../../src/core/model/sequence';
import type { Transition } from '../../../../../src/core/model/transitions';
import type { Bridge } from '../../../../bridge/bridge';
import { setHost } from '../../../../bridge/host';
import { pretendMain } from '../../../../bridge/testing';
import { previewFileForFrame } from '../../../../media/frames/shot';
import { duplicateItems } from '../../../../model/placing/projectItems';
import { withOtherFiles } from '../../../../model/housekeeping/namedFiles';
import { noteFound, withMovedFiles } from '../../../../model/saving/filesBeside';
import { addTestItem, testClip, testTimeline } from '../../../../model/timeline/testTimeline';
import { applyTransition } from '../../../../model/timeline/transitions';
import { createMask } from '../../../../render/masks/mask';
import { createHostAdapter } from '../../../core/host/hostAdapter';
import { activeSequence, mutate, replaceProject, touchProject, undo } from '../../../core/store/edits';
import { getState, set } from '../../../core/store/store';
import { createCaptionTrack } from '../../../interchange/captions/captionTrack';
import { followExports } from '../frameServer';
import { currentRanges, unrenderedGaps } from './renderedRanges';
import { rangeRenderHash, renderHash } from './renderHash';
import { deleteRenderFiles, keepCopiedPreviews, previewEncoding, renderPreviewsInRange } from './renderPreviews';

/**
 * Looked up at each call, so that a test sees the sequence as it is after an edit, an undo or a
 * change of project.
 */
const film = () => activeSequence()!;
/** What the render queue was asked for, and the files that were deleted. */
let started: ExportJobRequest[];
let deleted: unknown[];
/** Those that lie among the previews. */
let files: Partial<DirectoryEntry>[];
/** Those that somebody has deleted. */
let missing: string[];
/**
 * The listener for export progress, caught when followExports registers it. Calling it plays the
 * part of the main process.
 */
let tell: (jobs: Partial<ExportJob>[]) => void;
/** What the person does while one is rendered. */
let meanwhile: () => void;

beforeEach(() => {
  [started, deleted, files, missing] = [[], [], [], []];
  meanwhile = () => undefined;
  // Two clips meet at frame 100. Most tests below lean on that cut.
  const { project, sequence } = testTimeline({
    V1: [testClip(0, 100, { id: 'a' }), testClip(100, 200, { id: 'b' })], V2: [], A1: [testClip(0, 200, { id: 'sound', kind: 'audio' })],
  });
  // The caption lies on frames 10 to 30, inside the range whose hash is tested.
  const style = createCaptionStyle();
  project.captionStyles[style.id] = style;
  sequence.captionTracks.push(createCaptionTrack({ styleId: style.id, cues: [{ id: 'cue', start: 10, duration: 20, text: 'Hello' }] }));
  // Paths under /card/ count as missing. A fingerprint is made from the file's name without its
  // folder, so footage is recognised wherever it went. A path with "busy" in it can't be deleted
  // and isn't noted.
  pretendMain({
    'sx:exports.start': ([request]: [ExportJobRequest]) => {
      started.push(request);
      // Runs after the request was noted and before its end is told, so it may use the output path
      // from `started`.
      meanwhile();
      // The end is told after this handler has returned. A job that begins at frame 150 fails; the
      // others succeed.
      queueMicrotask(() => tell([{ id: request.id, status: request.startFrame === 150 ? 'failed' : 'done', error: 'no room' }]));
    },
    'sx:media.listDirectory': () => files,
    'media:missing': (paths: string[]) => paths.filter((path) => path.startsWith('/card/')),
    'media:fingerprint': (paths: string[]) => paths.map((path) => `1000:${path.split('/').at(-1)!.split('.')[0]}`),
    'library:audio': () => ({ music: [], sounds: [] }), 'library:sample': () => [],
    'sx:media.exists': ([file]: [string]) => !missing.includes(file),
    'sx:media.deleteFile': ([file]: [string]) => !file.includes('busy') && deleted.push(file) > 0,
  });
  // Has to be in place before followExports, or the listener would be missed and no render would
  // come to its end.
  Object.assign((globalThis as unknown as { movri: Bridge }).movri, {
    on: (event: string, listener: typeof tell) => { if (event === 'progress:sx-exports') tell = listener; },
  });
  setHost(createHostAdapter());
  followExports();
  replaceProject(project);
  // Previews lie in /scratch/Previews from here on. Toasts are emptied because some tests list
  // them whole.
  set({ info: { paths: { scratch: '/scratch' } } as HostInfo, toasts: [] });
});

// Fixed answers, because preview files carry a hash in their names and are recognised by it when a
// project is opened again. Another way of hashing would make them strangers.
test('a text has the hash that it has everywhere', () => {
  expect([renderHash(''), renderHash('a')]).toEqual(['811c9dc5', 'e40c292c']);
});

/**
 * Ends at 90, before the cut at 100, so the second clip isn't in it.
 */
const hash = () => rangeRenderHash(getState().project, film(), 0, 90);
/**
 * One step that undo takes back.
 */
const change = (edit: (sequence: Sequence, project: Project) => void) => mutate('Change', (project, sequence) => { edit(sequence!, project); });

test('whatever is seen in a range changes its hash, and nothing else does', () => {
  // The transition counts although its cut is at 100: centred there, its 40 frames begin at 80,
  // inside the range.
  const changes: [string, (sequence: Sequence, project: Project) => void][] = [
    ['hidden', ({ videoTracks }) => { videoTracks[0]!.hidden = true; }],
    ['moved', ({ videoTracks }) => { videoTracks[0]!.clips[0]!.start = 5; }],
    ['effect', ({ videoTracks }) => { videoTracks[0]!.clips[0]!.effects.push(createEffectInstance(effectById('tint')!)); }],
    ['transition', (sequence) => { applyTransition(sequence, { effectId: 'cross-dissolve', trackId: sequence.videoTracks[0]!.id, cutAt: 100, durationFrames: 40 }); }],
    ['caption', ({ captionTracks }) => { captionTracks[0]!.cues[0]!.text = 'Bye'; }],
    ['caption’s words', ({ captionTracks }) => { captionTracks[0]!.cues[0]!.words = [{ start: 10, duration: 20, text: 'Bye' }]; }],
    ['caption style', (_, { captionStyles }) => { Object.values(captionStyles)[0]!.fontSize++; }],
    ['frame size', ({ settings }) => { settings.frameWidth = 1280; }],
    ['renderer', (_, { settings }) => { settings.rendererOverride = 'software'; }],
  ];
  // The later clip begins at 100, beyond the range. Its blend mode would count if a transition
  // brought it in.
  const unseen: [string, (sequence: Sequence) => void][] = [
    ['later clip', ({ videoTracks }) => { videoTracks[0]!.clips[1]!.blendMode = 'multiply'; }],
    ['sound', ({ audioTracks }) => { audioTracks[0]!.clips[0]!.gainDb = 3; }],
    ['marker', (sequence) => { sequence.markers = []; }],
    ['name', ({ videoTracks }) => { videoTracks[0]!.clips[0]!.name = 'Take'; }],
  ];
  const before = hash();
  for (const [what, edit] of changes) {
    change(edit);
    // Paired with its name, a case that fails can be told from the others.
    expect([what, hash() === before]).toEqual([what, false]);
    undo();
    // After an undo the hash has to be the very same, or a preview made earlier couldn't be shown
    // again.
    expect([what, hash()]).toEqual([what, before]);
  }
  // These edits aren't undone. They pile up, and the hash still has to stay what it was.
  for (const [what, edit] of unseen) {
    change(edit);
    expect([what, hash()]).toEqual([what, before]);
  }
});

test('captions without a style of their own change with the one that they are drawn in', () => {
  // With no style named, the hash has to follow the style that is really used, here the only one
  // of the project.
  change(({ captionTracks }) => { delete captionTracks[0]!.styleId; });
  const before = hash();
  change((_, { captionStyles }) => { Object.values(captionStyles)[0]!.fontSize++; });
  expect(hash()).not.toBe(before);
});

test('whatever is set of a transition changes the range that shows it, and so does the clip that comes or goes beyond that range', () => {
  // The transition reaches back over frame 90, so the range shows part of it and, through it, the
  // second clip.
  touchProject((_, sequence) => { applyTransition(sequence!, { effectId: 'wipe', trackId: sequence!.videoTracks[0]!.id, cutAt: 100, durationFrames: 40 }); });
  const before = hash();
  const settings: Partial<Transition>[] = [{ startSlider: 20 }, { endSlider: 80 }, { reverse: true }, { borderWidth: 5 }, { borderColor: '#ff0000' }, { antiAliasQuality: 'high' }];
  for (const setting of settings) {
    // Each setting is tried alone, since the undo below takes it back before the next.
    change(({ videoTracks }) => Object.assign(videoTracks[0]!.transitions[0]!, setting));
    expect([setting, hash() === before]).toEqual([setting, false]);
    undo();
  }
  // The clip begins at 100, but the transition shows it earlier, so another in point is seen
  // before 90.
  change(({ videoTracks }) => { videoTracks[0]!.clips[1]!.inPoint = 10; });
  expect(hash()).not.toBe(before);
});

test('echoes of an adjustment layer show clips beyond the range', () => {
  const echoing = (echoTime: number) => change((sequence, project) => {
    // The layer is added in the first round alone; later rounds find it there.
    if (!project.items.layer) addTestItem({ project, sequence }, { id: 'layer', kind: 'adjustment-layer' });
    const echo = createEffectInstance(effectById('echo')!);
    Object.assign(echo.params, { echoTime });
    // Takes the place of the clip of the round before, so one echo is in effect at a time.
    sequence.videoTracks[1]!.clips = [testClip(0, 200, { id: 'over', itemId: 'layer', effects: [echo] })];
  });
  // Begins 10 frames behind the cut, so the first clip can be seen in it through an echo and not
  // otherwise.
  const later = () => rangeRenderHash(getState().project, film(), 110, 190);
  const touch = () => change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.inPoint++; });
  // At 25 frames per second, 0.1 s is 2.5 frames and stays behind the cut, while 0.5 s is 12.5
  // frames and reaches from 110 back to the first clip. A positive time looks ahead, away from it.
  const answers = [-0.1, -0.5, 0.5].map((seconds) => {
    echoing(seconds);
    const before = later();
    touch();
    return later() !== before;
  });
  expect(answers).toEqual([false, true, false]);
});

test('the mask of an effect that all clips of an item share changes what shows one of them', () => {
  // The effect belongs to the item and not to the clip, so the hash has to look beyond the
  // sequence.
  change((sequence, project) => {
    addTestItem({ project, sequence }, { id: 'shot', masterEffects: [createEffectInstance(effectById('tint')!)] });
    sequence.videoTracks[0]!.clips[0]!.itemId = 'shot';
  });
  const before = hash();
  change((_, { items }) => { items.shot!.masterEffects![0]!.masks = [createMask('ellipse')]; });
  const masked = hash();
  change((_, { items }) => { items.shot!.masterEffects![0]!.masks![0]!.feather = 40; });
  // Three different hashes: without a mask, with one, and with another feather on the same mask.
  expect(new Set([before, masked, hash()]).size).toBe(3);
});

test('names and timecode count where they are written into the picture', () => {
  // Without these effects a name leaves the hash alone, as tested above. They draw name and
  // timecode, so both become part of what is seen.
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.effects.push(...['clip-name', 'timecode'].map((id) => createEffectInstance(effectById(id)!))); });
  const hashes = [hash()];
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.name = 'Take 2'; });
  hashes.push(hash());
  change(({ settings }) => { settings.displayFormat = 'timecode-drop'; });
  expect(new Set([...hashes, hash()]).size).toBe(3);
});

test('another file in the place of one that a range shows changes that range', () => {
  const media = { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1000, durationSeconds: 4, audio: [] };
  change((sequence, project) => {
    addTestItem({ project, sequence }, { id: 'shot', media });
    sequence.videoTracks[0]!.clips[0]!.itemId = 'shot';
  });
  const before = hash();
  // Path and name stay and the size grows by one byte, which is enough to tell another file.
  change((_, { items }) => { items.shot!.media = { ...media, sizeBytes: 1001 }; });
  expect(hash()).not.toBe(before);
});

test('a change inside a nested sequence changes the range that shows it', () => {
  change((sequence, project) => {
    const nested = testTimeline({ V1: [testClip(0, 50, { id: 'inner' })] }).sequence;
    project.sequences[nested.id] = nested;
    sequence.videoTracks[0]!.clips[0]!.nestedSequenceId = nested.id;
  });
  const before = hash();
  // The outer sequence is left as it is, so the hash has to follow the clip into the nested one.
  change((sequence, project) => { project.sequences[sequence.videoTracks[0]!.clips[0]!.nestedSequenceId!]!.videoTracks[0]!.clips[0]!.start = 3; });
  expect(hash()).not.toBe(before);
});

const ranges = () => film().renderedRanges.map(({ start, end }) => [start, end]);
/**
 * Sets ranges without rendering, and without a hash to compare. Files lie among the previews
 * unless another is given.
 */
const setRanges = (...given: [start: number, end: number, file?: string][]) => touchProject((_, sequence) => {
  sequence!.renderedRanges = given.map(([start, end, file = `/scratch/Previews/${start}.mov`]): RenderedRange => ({ start, end, file }));
});

test('what lies between rendered ranges has to be rendered', () => {
  setRanges([0, 100], [150, 200]);
  const gaps = (from: number, to: number) => unrenderedGaps(getState().project, film(), from, to);
  // Ends are exclusive: the range from -5 to 0 merely touches the one that starts at 0 and stays
  // whole. From 90 to 120, the part up to 100 is there already, which leaves 100 to 120.
  expect([gaps(0, 300), gaps(20, 80), gaps(90, 120), gaps(-5, 0)]).toEqual([[[100, 150], [200, 300]], [], [[100, 120]], [[-5, 0]]]);
});

test('a range is rendered once, shown from its file, and again as soon as it looks as it did then', async () => {
  const fileAt = (frame: number) => previewFileForFrame(currentRanges(getState().project, film()), frame);
  // The answer is the number of frames rendered, so the second call, which finds the range in
  // place, gives 0.
  expect([await renderPreviewsInRange(film().id, 20, 60), await renderPreviewsInRange(film().id, 20, 60)]).toEqual([40, 0]);
  expect(started).toMatchObject([{ startFrame: 20, endFrame: 60, settings: { format: 'prores', profile: '2', outputPath: expect.stringMatching(/^\/scratch\/Previews\/.*\.mov$/) as string } }]);
  const first = fileAt(25);
  // Frame 25 is the fifth after the start at 20. Frame 60 is the exclusive end and has no picture.
  expect([first, fileAt(60)]).toEqual([{ file: started[0]!.settings.outputPath, frameInFile: 5 }, undefined]);
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.blendMode = 'screen'; });
  // The range isn't shown while the clip looks different, but it is kept, so the undo below brings
  // the same file back.
  expect(fileAt(25)).toBe(undefined);
  undo();
  expect(fileAt(25)).toEqual(first);
  // Rendered anew in another state, it has another file, and takes the place of what it overlaps.
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.blendMode = 'screen'; });
  // All 70 frames are made, also 50 to 60, since the old range is out of date. That one goes as a
  // whole and isn't cut down to 20 to 50.
  expect([await renderPreviewsInRange(film().id, 50, 120), ranges(), started[1]!.settings.outputPath === first!.file]).toEqual([70, [[50, 120]], false]);
});

test('a range that the processor has drawn isn’t shown once the graphics card draws', async () => {
  const before = getState().prefs;
  const drawWith = (renderer: 'gpu' | 'software') => { set({ prefs: { ...before, graphics: { ...before.graphics, renderer } } }); };
  const shown = () => currentRanges(getState().project, film()).length;
  drawWith('software');
  await renderPreviewsInRange(film().id, 20, 60);
  const counts = [shown()];
  // Changing the renderer hides the range without dropping it, which is why it is back with the
  // processor.
  drawWith('gpu');
  counts.push(shown());
  drawWith('software');
  expect([...counts, shown()]).toEqual([1, 0, 1]);
  // The preferences aren't reset before a test, so they have to be put back here.
  set({ prefs: before });
});

test('what takes the place of a preview takes its file away, as deleting does', async () => {
  const id = film().id;
  // Names of previews hold the sequence, the start, the end and the hash.
  const name = (from: number, to: number, owner = id) => ({ name: `${owner}-${from}-${to}-0badf00d.mov`, modifiedAt: 0 });
  files = [name(0, 30), name(60, 90), name(0, 30, 'another')];
  await renderPreviewsInRange(id, 20, 60);
  // Of the three files one goes: 0 to 30 overlaps 20 to 60, 60 to 90 merely touches it, and the
  // third belongs to another sequence.
  expect(deleted).toEqual([`/scratch/Previews/${id}-0-30-0badf00d.mov`]);
  // The pretend folder doesn't notice deletions, so the listing is brought up to date by hand.
  files = files.slice(1);
  await deleteRenderFiles(id);
  // Deleting takes the file of the known range and also one that lies in the folder without a
  // range in the project.
  expect(deleted.slice(1)).toEqual([started[0]!.settings.outputPath, `/scratch/Previews/${id}-60-90-0badf00d.mov`]);
});

test('what was rendered of a project that was closed meanwhile is there at its next opening', async () => {
  const { project } = getState();
  // Plays somebody who opens another project while the render runs. The finished file lies in the
  // folder from then on.
  meanwhile = () => {
    files = [{ name: started[0]!.settings.outputPath.split('/').at(-1), modifiedAt: 0 }];
    replaceProject(createProject('Another'));
  };
  await renderPreviewsInRange(film().id, 20, 60);
  // The finished file is kept although the project that it belongs to is no longer open.
  expect(deleted).toEqual([]);
  replaceProject(project);
  // Ranges are found by reading the folder, which takes a moment after the project has opened.
  await expect.poll(ranges).toEqual([[20, 60]]);
});

test('a range whose file is gone is rendered again', async () => {
  await renderPreviewsInRange(film().id, 20, 60);
  missing = [started[0]!.settings.outputPath];
  // The range still stands in the project, but its file doesn't exist, so its 40 frames are made
  // again and it is listed once.
  expect([await renderPreviewsInRange(film().id, 20, 60), ranges()]).toEqual([40, [[20, 60]]]);
});

// The preview was written at 1000. Footage of 500 is older than it, footage of 1500 is newer, and
// then the preview may show what is no longer there.
test.each<[string, number, number]>([['is shown while its footage is older', 500, 1], ['goes when its footage was written anew', 1500, 0]])(
  'a rendered range %s', async (_, modifiedAt, shown) => {
    const media = { path: '/shots/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1000, durationSeconds: 4, audio: [] };
    change((sequence, project) => {
      addTestItem({ project, sequence }, { id: 'shot', media });
      sequence.videoTracks[0]!.clips[0]!.itemId = 'shot';
    });
    await renderPreviewsInRange(film().id, 20, 60);
    const name = started[0]!.settings.outputPath.split('/').at(-1)!;
    // One listing serves for both folders, so it holds the preview and the footage.
    files = [{ name, path: started[0]!.settings.outputPath, modifiedAt: 1000 }, { name: 'shot.mov', path: media.path, modifiedAt }];
    // A new object with the same content counts as opening the project again.
    replaceProject({ ...getState().project });
    // A fixed wait: the range is there from the beginning, so polling for it would succeed before
    // the folder was read.
    await new Promise((later) => { setTimeout(later, 50); });
    expect(ranges().length).toBe(shown);
  },
);

test('previews have sound unless somebody renders without', async () => {
  const before = getState().prefs;
  await renderPreviewsInRange(film().id, 0, 10);
  set({ prefs: { ...before, general: { ...before.general, renderAudioWhenRenderingVideo: false } } });
  // Lies beside the first range and not on it, so that both calls really render.
  await renderPreviewsInRange(film().id, 10, 20);
  set({ prefs: before });
  expect(started.map(({ settings }) => settings.exportAudio)).toEqual([true, false]);
});

test('a render that fails is told, and the other ranges are made', async () => {
  setRanges([120, 150]);
  // Without a range the whole sequence is meant, less what is there. The part from 150 fails in
  // the pretend main process, so 120 frames count and the ranges on both sides of frame 120 stay.
  expect([await renderPreviewsInRange(film().id), ranges()]).toEqual([120, [[0, 120], [120, 150]]]);
  expect(getState().toasts.map(({ text, detail }) => [text, detail])).toEqual([['Preview render failed.', 'no room']]);
});

test('deleting takes the files of previews, and none besides', async () => {
  // The last path begins with the folder of the previews but leads out of it by "..", so comparing
  // beginnings wouldn't be enough to spare it.
  setRanges([0, 100], [100, 200], [200, 250, '/films/take.mov'], [250, 260, '/scratch/Previews/../../films/take.mov']);
  await deleteRenderFiles(film().id, [90, 95]);
  // Frames 90 to 95 lie inside the first range, which goes as a whole. The next begins at 100 and
  // stays.
  expect([ranges()[0], deleted]).toEqual([[100, 200], ['/scratch/Previews/0.mov']]);
  expect(await deleteRenderFiles(film().id)).toBe(true);
  // The ranges are all gone, but the two files outside the folder weren't touched.
  expect([ranges(), deleted]).toEqual([[], ['/scratch/Previews/0.mov', '/scratch/Previews/100.mov']]);
});

test('what is deleted while a project opens stays away', async () => {
  await renderPreviewsInRange(film().id, 20, 60);
  const name = started[0]!.settings.outputPath.split('/').at(-1)!;
  const open = () => {
    // The listing keeps naming the file even after it was deleted, so an opening that is under way
    // could bring its range back.
    files = [{ name, modifiedAt: 0 }];
    replaceProject({ ...getState().project });
  };
  const settled = () => new Promise((later) => { setTimeout(later, 50); });
  open();
  await settled();
  expect(ranges()).toEqual([[20, 60]]);
  open();
  // Called without waiting for the opening to settle, so that both run at the same time.
  await deleteRenderFiles(film().id);
  // Gives the opening time to finish, since a range that came back late would otherwise be missed.
  await settled();
  expect(ranges()).toEqual([]);
});

test('a file that is in use keeps its range', async () => {
  setRanges([0, 100], [100, 200, '/scratch/Previews/busy.mov']);
  // The answer is false because one file couldn't be deleted. Its range stays and the other one
  // goes.
  expect([await deleteRenderFiles(film().id), ranges()]).toEqual([false, [[100, 200]]]);
});

test.each([['QuickTime', 'ProRes 422 HQ', 'prores mov'], ['MXF', 'DNxHR SQ', 'dnxhr mxf'], ['MPEG', 'H.264', 'h264 mp4']])(
  'previews as %s with %s', (previewFileFormat, previewCodec, expected) => {
    // Takes a copy with other settings and leaves the sequence in the store alone.
    const { format, extension } = previewEncoding({ ...film(), settings: { ...film().settings, previewFileFormat, previewCodec } });
    expect(`${format} ${extension}`).toBe(expected);
  },
);

test('what was rendered stays when its footage moves, also where that was after the last save', async () => {
  const media = { path: '/card/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1000, durationSeconds: 4, audio: [], fingerprint: '1000:shot' };
  change((sequence, project) => {
    addTestItem({ project, sequence }, { id: 'shot', media });
    sequence.videoTracks[0]!.clips[0]!.itemId = 'shot';
  });
  // Stands for the project as last saved, before anything was rendered.
  const unrendered = getState().project;
  await renderPreviewsInRange(film().id, 20, 60);
  const rendered = getState().project;
  const shown = () => currentRanges(getState().project, film()).map(({ start, end }) => [start, end]);
  // The footage under /card/ counts as missing, so it is looked for beside the project. Its new
  // path alone must not make the preview out of date.
  replaceProject(await withMovedFiles(rendered, '/disk/Film.corvel'));
  expect(shown()).toEqual([[20, 60]]);
  files = [{ name: started[0]!.settings.outputPath.split('/').at(-1), modifiedAt: 0 }];
  // This project knows of no range. It has to be found by the file's name, whose hash was made
  // while the footage still lay on the card.
  replaceProject(await withMovedFiles(unrendered, '/disk/Film.corvel'));
  await expect.poll(shown).toEqual([[20, 60]]);
  // Somebody finds the footage in the simple editor.
  const found = withOtherFiles(rendered, new Map([['/card/shot.mov', '/second card/shot.mov']]));
  // Told of both states before the new one opens, so that the preview can be matched to the
  // footage at its new path.
  noteFound(rendered, found);
  replaceProject(found);
  expect(shown()).toEqual([[20, 60]]);
  // An edit still hides the range, so following the footage doesn't mean that the look is no
  // longer compared.
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.inPoint++; });
  expect(shown()).toEqual([]);
});

test('a copy of a sequence shows what was rendered of the first one, and neither takes the files from the other', async () => {
  await renderPreviewsInRange(film().id, 20, 60);
  const { project: before } = getState();
  // Sequences are duplicated through the item that stands for them in the project.
  const { id } = Object.values(before.items).find(({ sequenceId }) => sequenceId === film().id)!;
  mutate('Duplicate', (project) => { duplicateItems(project, [id]); });
  // Gets the project from before the copy was made, and lets the copy use the same preview.
  keepCopiedPreviews(before);
  const shown = () => Object.values(getState().project.sequences).map((sequence) => currentRanges(getState().project, sequence).length);
  expect(shown()).toEqual([1, 1]);
  const [file] = film().renderedRanges.map((range) => range.file);
  files = [{ name: file!.split('/').at(-1), modifiedAt: 0 }];
  // Edits the first sequence, so its preview is out of date while the copy still looks as it did.
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.inPoint++; });
  expect(shown()).toEqual([0, 1]);
  await renderPreviewsInRange(film().id, 20, 60);
  // The first has a new file now. The old one isn't deleted, because the copy still shows it.
  expect([shown(), deleted]).toEqual([[1, 1], []]);
  await deleteRenderFiles(Object.keys(getState().project.sequences)[1]!);
  // With the copy's range gone nobody uses the old file any more, so now it is deleted.
  expect([shown(), deleted]).toEqual([[1, 0], [file]]);
});

test('a copy of a sequence that was changed doesn\'t show how it looked before, though an older copy does', async () => {
  await renderPreviewsInRange(film().id, 20, 60);
  const { id } = Object.values(getState().project.items).find(({ sequenceId }) => sequenceId === film().id)!;
  const duplicate = () => {
    const { project: before } = getState();
    mutate('Duplicate', (project) => { duplicateItems(project, [id]); });
    keepCopiedPreviews(before);
  };
  duplicate();
  change(({ videoTracks }) => { videoTracks[0]!.clips[0]!.inPoint++; });
  duplicate();
  // In order: the sequence itself, changed since its render; the first copy, made before the
  // change; and the second, made after it, which looks like the changed one.
  expect(Object.values(getState().project.sequences).map((sequence) => currentRanges(getState().project, sequence).length)).toEqual([0, 1, 0]);
});

test('what was rendered after the last save is there again, if it still looks like that', async () => {
  const { project } = getState();
  const { id } = film();
  // Unless another hash is given, the name carries the one that the range has now, so the file
  // counts as up to date.
  const named = (from: number, to: number, looked = rangeRenderHash(project, film(), from, to)) => `${id}-${from}-${to}-${looked}.mov`;
  // The fourth has a hash that doesn't fit, the fifth belongs to another sequence, and the last
  // isn't a preview.
  const names = [named(0, 90), named(50, 120), named(120, 150), named(150, 200, '0badf00d'), `another-${named(150, 200)}`, 'notes.txt'];
  // A later place in the list means a later file. So 120 to 150 is taken first, then 50 to 120,
  // which touches it, and 0 to 90 is left out because it overlaps the second.
  files = names.map((name, i) => ({ name, modifiedAt: i }));
  replaceProject(project);
  // The latest come first, and ranges never overlap.
  await expect.poll(() => film().renderedRanges.map(({ start, end, file }) => [start, end, file]))
    .toEqual([[50, 120, `/scratch/Previews/${names[1]}`], [120, 150, `/scratch/Previews/${names[2]}`]]);
  // Finding previews isn't an edit, so the project doesn't ask to be saved.
  expect(getState().dirty).toBe(false);
});
