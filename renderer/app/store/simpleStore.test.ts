import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { unsavedJournalKey, journalKey } from '../../../src/core/project/journalKey';
import { moveClips } from '../../model/placing/moveClips';
import { addEdit } from '../../model/reshaping/addEdit';
import { nestClips } from '../../model/reshaping/nesting';
import { toText } from '../../model/saving/projectText';
import { allClips } from '../../model/simple/clips';
import { remove } from '../../model/simple/cut';
import { filmLength, mainTrack, seqOf, voiceTrack } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { lanesOf, testFilm } from '../../model/simple/testFilm';
import { addText } from '../../model/simple/titles/simpleText';
import { testClip, testTimeline } from '../../model/timeline/testTimeline';
import { SimpleStore } from './simpleStore';

type Request = [name: string, payload: unknown];
let requests: Request[];
let answers: Record<string, (payload: unknown) => unknown>;
let store: SimpleStore;

const texts = {
  projectFileText: async (project: Parameters<typeof toText>[0], version: string) => toText(project, version),
  journalEntryText: async (project: Parameters<typeof toText>[0], path: string | null, version: string) =>
    JSON.stringify({ name: project.name, path, project: toText(project, version) }),
};
const named = (name: string) => requests.filter(([request]) => request === name).map(([, payload]) => payload);
const title = (at: number) => store.commit(`Add text ${at}`, (project) => { addText(project, 'title-clean', at, 30); });

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  requests = [];
  answers = {};
  Object.assign(globalThis, {
    movri: {
      invoke: async (name: string, payload: unknown) => {
        requests.push([name, payload]);
        return answers[name]?.(payload) ?? {};
      },
    },
  });
  store = new SimpleStore(texts);
});
afterEach(() => {
  vi.useRealTimers();
  Reflect.deleteProperty(globalThis, 'movri');
});

test('an edit is one step that undo and redo take; a cancelled or failed one leaves no trace', () => {
  expect(title(0)).toBe(false);
  store.open(newProject('Film', '16:9'), null);
  title(0);
  title(60);
  store.set({ playhead: 85, selection: seqOf(store.get().project!).videoTracks[2]!.clips.map(({ id }) => id) });
  expect(store.commit('No', (project) => { project.name = 'x'; return false; })).toBe(false);
  expect(() => store.commit('No', () => { throw new Error('broken'); })).toThrow('broken');
  expect([store.get().project!.name, store.get().undoLabel]).toEqual(['Film', 'Add text 60']);
  store.undo();
  expect([filmLength(seqOf(store.get().project!)), store.get().selection.length, store.get().redoLabel]).toEqual([30, 1, 'Add text 60']);
  store.redo();
  expect(filmLength(seqOf(store.get().project!))).toBe(90);
});

test('choosing what is chosen already is a step like any other, which undo takes back first', () => {
  store.open(newProject('Film', '16:9'), null);
  title(0);
  const fade = (label: string) => store.commit(label, (project) => { seqOf(project).videoTracks[2]!.clips[0]!.movriFades = { fadeIn: 5, fadeOut: 5 }; });
  fade('Fade');
  expect([fade('Fade again'), store.get().undoLabel]).toEqual([true, 'Fade again']);
  store.undo();
  expect([store.get().undoLabel, store.get().redoLabel, seqOf(store.get().project!).videoTracks[2]!.clips[0]!.movriFades]).toMatchObject(['Fade', 'Fade again', { fadeIn: 5 }]);
});

test('shortening the film brings the playhead back onto its last frame', () => {
  store.open(newProject('Film', '16:9'), null);
  title(0);
  title(60);
  store.set({ playhead: 85 });
  store.commit('Delete', (project) => { seqOf(project).videoTracks[2]!.clips.pop(); });
  expect(store.get().playhead).toBe(29);
  store.undo();
  store.set({ playhead: 85 });
  store.redo();
  expect(store.get().playhead).toBe(29);
});

test('pictures that were tied together stay so', () => {
  const film = testFilm(100, 50);
  for (const clip of mainTrack(seqOf(film)).clips) clip.linkId = 'tied';
  store.open(film, null);
  expect(mainTrack(seqOf(store.get().project!)).clips.map(({ linkId }) => linkId)).toEqual(['tied', 'tied']);
});

test('of a film whose shots were all linked at once, one goes with its own sound when it is deleted', () => {
  const film = testFilm(100, 50, 80);
  for (const clip of allClips(seqOf(film))) clip.linkId = 'all';
  store.open(film, null);
  store.commit('Delete', (project) => remove(project, [mainTrack(seqOf(project)).clips[1]!.id]));
  expect(lanesOf(store.get().project!)).toEqual({ Video: 'a 0-100, c 100-180', Voice: 'a 0-100, c 100-180' });
});

test('of a shot that a silent cutaway parts, each piece has its own sound: they stay in step when the cutaway is deleted', () => {
  const film = testFilm(100, 20);
  const sequence = seqOf(film);
  const [shot, cutaway] = mainTrack(sequence).clips;
  for (const track of sequence.audioTracks) track.clips = track.clips.filter(({ linkId }) => linkId !== cutaway!.linkId);
  moveClips({ project: film, sequence }, { clipIds: [cutaway!.id], deltaFrames: -60 });
  expect(lanesOf(film)).toEqual({ Video: 'a 0-40, b 40-60, a 60-100@60', Voice: 'a 0-100' });
  store.open(film, null);
  store.commit('Delete', (project) => remove(project, [cutaway!.id]));
  expect(lanesOf(store.get().project!)).toEqual({ Video: 'a 0-40, a 40-80@60', Voice: 'a 0-40, a 40-80@60' });
  store.commit('Delete', (project) => remove(project, [shot!.id]));
  expect(lanesOf(store.get().project!)).toEqual({ Video: 'a 0-40@60', Voice: 'a 0-40@60' });
});

test('of a shot whose sound alone was cut, all that is heard goes with its picture', () => {
  const film = testFilm(50, 100);
  const sequence = seqOf(film);
  for (const frame of [80, 90]) addEdit({ project: film, sequence }, frame, [voiceTrack(sequence).id]);
  store.open(film, null);
  store.commit('Delete', (project) => remove(project, [mainTrack(seqOf(project)).clips[0]!.id]));
  expect(lanesOf(store.get().project!)).toEqual({ Video: 'b 0-100', Voice: 'b 0-30, b 30-40@30, b 40-100@40' });
});

test('pictures that are off since the advanced editor soloed others are plainly hidden, and can be shown again', () => {
  const film = testFilm(100);
  addText(film, 'title-clean', 0);
  mainTrack(seqOf(film)).solo = true;
  store.open(film, null);
  const { videoTracks } = seqOf(store.get().project!);
  expect(videoTracks.map(({ hidden, solo }) => hidden || solo), 'what is put on top of the video later is seen').toEqual([false, false, true]);
});

test('unsaved work goes to the journal, and after the first save into the file without a version', async () => {
  const project = newProject('Untitled', '16:9');
  store.open(project, null);
  title(0);
  await vi.advanceTimersByTimeAsync(30_000);
  const key = unsavedJournalKey(project.id);
  expect(named('project:autosave')).toMatchObject([{ key }]);
  expect([store.get().dirty, store.get().savedAt]).toEqual([true, Date.now()]);

  answers['dialog:saveProject'] = () => '/home/ann/Holiday';
  expect(await store.save()).toBe(true);
  const path = '/home/ann/Holiday.movrivid';
  expect(named('project:save')).toMatchObject([{ path, key, version: true, meta: { name: 'Holiday', shape: '16:9, 1920 × 1080', seconds: 1 } }]);
  expect(store.get()).toMatchObject({ path, key: journalKey(path), dirty: false, project: { name: 'Holiday' } });
  store.undo();
  expect(store.get().project!.name).toBe('Holiday');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(named('project:save')[1]).toMatchObject({ path, version: false });
});

test('an edit during a save stays unsaved, and a save that ends after another project opened keeps to itself', async () => {
  store.open(newProject('Film', '16:9'), '/a.movrivid');
  title(0);
  let finish = () => {};
  answers['project:save'] = () => new Promise((done) => { finish = () => done({}); });
  let saved = store.save();
  await vi.advanceTimersByTimeAsync(0);
  title(60);
  finish();
  await saved;
  expect(store.get().dirty).toBe(true);

  saved = store.save();
  await vi.advanceTimersByTimeAsync(0);
  store.open(newProject('Other', '1:1'), null);
  finish();
  expect(await saved).toBe(true);
  expect(store.get()).toMatchObject({ path: null, project: { name: 'Other' } });
});

test('a project that is closed right after an automatic save began is still written', async () => {
  store.open(newProject('Film', '16:9'), '/a.movrivid');
  title(0);
  const saved = store.autosave();
  store.close();
  await saved;
  expect(named('project:save')).toHaveLength(1);
  expect(store.get()).toMatchObject({ screen: 'home', project: null, path: null });
});

test('changes that were given up are kept again when their project stays open after all', async () => {
  store.open(newProject('Film', '16:9'), null);
  title(0);
  await vi.advanceTimersByTimeAsync(30_000);
  store.discardRecoveryCopy();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(requests.map(([name]) => name)).toEqual(['project:autosave', 'project:discardAutosave', 'project:autosave']);
});

test('the file stays as it was while the person is asked about unsaved changes, and gets them when they go on', async () => {
  store.open(newProject('Film', '16:9'), '/v/Film.movrivid');
  title(0);
  store.askAboutChanges(true);
  await vi.advanceTimersByTimeAsync(90_000);
  expect(requests.map(([name]) => name)).toEqual(['project:autosave']);
  store.askAboutChanges(false);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(named('project:save')).toHaveLength(1);
});

test('who saves a changed film under another name hears that the first one lacks the changes', async () => {
  store.open(newProject('Film', '16:9'), '/v/Film.movrivid');
  for (const [path, isTold] of [['/v/Whole.movrivid', false], ['/v/Short.movrivid', true]] as const) {
    answers['dialog:saveProject'] = () => path;
    if (isTold) title(0);
    expect(await store.save(true)).toBe(true);
    expect(store.get().toast?.text.startsWith('Whole stays as it was last saved.') ?? false).toBe(isTold);
  }
  title(90);
  const told = store.get().toast;
  await store.save();
  expect(store.get().toast).toBe(told);
});

test('a failed save says why and leaves the project unsaved, until one succeeds', async () => {
  store.open(newProject('Film', '16:9'), '/a.movrivid');
  title(0);
  answers['project:save'] = () => { throw new Error('The disk is full'); };
  expect(await store.save()).toBe(false);
  expect(store.get()).toMatchObject({ dirty: true, toast: { kind: 'error', text: 'The project could not be saved: The disk is full' } });
  await vi.advanceTimersByTimeAsync(90_000);
  expect([named('project:autosave').length > 0, store.get().savedAt], 'only a copy was written').toEqual([true, null]);
  answers['project:save'] = () => ({});
  expect(await store.save()).toBe(true);
  expect(store.get()).toMatchObject({ dirty: false, toast: { kind: 'info', text: 'Saved Film' } });
});

test('what an automatic save can\'t write into its file goes to the journal', async () => {
  store.open(newProject('Film', '16:9'), '/drive/a.movrivid');
  title(0);
  answers['project:save'] = () => { throw new Error('The drive is gone'); };
  await vi.advanceTimersByTimeAsync(30_000);
  const [entry] = named('project:autosave') as [{ key: string; text: string }];
  expect([entry.key, JSON.parse(entry.text).path]).toEqual([journalKey('/drive/a.movrivid'), '/drive/a.movrivid']);
  expect(store.get()).toMatchObject({ dirty: true, toast: { kind: 'error' } });
});

test('a toast is gone after five seconds, counted from its own start', () => {
  store.toast('info', 'one');
  vi.advanceTimersByTime(2000);
  store.toast('info', 'two');
  vi.advanceTimersByTime(4900);
  expect(store.get().toast?.text).toBe('two');
  vi.advanceTimersByTime(200);
  expect(store.get().toast).toBeNull();
});

test('an error stays until somebody is there to read it, whatever is told after it', () => {
  const told = () => [...store.get().olderErrors, store.get().toast].map((notice) => notice?.text);
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  store.toast('error', 'The disk is full');
  vi.advanceTimersByTime(600_000);
  expect(told()).toEqual(['The disk is full']);
  for (const text of ['Film.mp4 is ready.', 'Saved']) store.toast('info', text);
  expect(told()).toEqual(['The disk is full', 'Saved']);
  vi.advanceTimersByTime(600_000);
  store.toast('error', 'The disk is full');
  expect(told(), 'the same is told once').toEqual(['The disk is full']);
  window.dispatchEvent(new Event('pointermove'));
  vi.unstubAllGlobals();
  store.toast('info', 'Saved');
  vi.advanceTimersByTime(4900);
  expect(told()).toEqual(['The disk is full', 'Saved']);
  vi.advanceTimersByTime(200);
  expect(told()).toEqual([undefined]);
});

test('a save that succeeds ends what was told of those that failed, and nothing else', async () => {
  store.open(newProject('Film', '16:9'), '/a.movrivid');
  title(0);
  for (const reason of ['The disk is full', 'The drive is gone']) {
    answers['project:save'] = () => { throw new Error(reason); };
    await store.save();
    store.toast('error', 'No microphone is available.');
  }
  answers['project:save'] = () => ({});
  expect(await store.save()).toBe(true);
  expect([...store.get().olderErrors, store.get().toast].map((notice) => notice?.text)).toEqual(['No microphone is available.', 'Saved Film']);
});

test('a scene that was made longer can be shown longer in the film around it', () => {
  const { project, sequence } = testTimeline({ V1: [testClip(0, 50, { id: 'shot' })] });
  const { sequence: scene } = nestClips({ project, sequence }, ['shot']);
  store.open(project, null);
  store.commit('Longer', ({ sequences }) => { sequences[scene.id]!.videoTracks[0]!.clips[0]!.duration = 80; });
  expect(store.get().project!.sequences[sequence.id]!.videoTracks[0]!.clips).toMatchObject([{ duration: 50, sourceDuration: 80 }]);
});
