/*
 * Runs the real saving, opening, leaving and starting of projects against a pretended main
 * process, and compares what the store, the notices and the calls to that process show afterwards.
 * Before each test the store gets a saved project with a path, and `does` gets fresh answers; a
 * test then replaces single answers, acts, and reads the results. Races are played with answers
 * that are held back by `later` while the project is edited or replaced. The store is shared by
 * the tests, so those that change preferences put the defaults back themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createCaptionStyle } from '../../../../src/core/model/captions';
import type { Mask } from '../../../../src/core/model/effects';
import { FONTS } from '../../../../src/core/model/fonts';
import { defaultTextStyle } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { journalKey } from '../../../../src/core/project/journalKey';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import type { PretendedMain } from '../../../bridge/testing';
import { newEffect } from '../../../model/effects/effects';
import { toText } from '../../../model/saving/projectText';
import { underWay } from '../../../model/saving/underWay';
import { testClip } from '../../../model/timeline/testTimeline';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { activeSequence, mutate, replaceProject, setPlayhead } from '../store/edits';
import { getState, set } from '../store/store';
import { openForTest } from '../testing';
import { actionGuard } from './actionGuard';
import { autoSaveProject, confirmSaveChanges, installProject, openProjectChecked, saveProject, saveProjectAs, startNewProject } from './projectFiles';
import { storeLeftProject } from './saver';

// Workers make the texts of projects, and Node has none.
vi.mock('../../../model/saving/projectFileText', () => ({
  // Keeps the real file format, so that tests can parse what was written. The workspace and layout
  // that the saver passes as a third argument are dropped here.
  projectFileText: async (project: Project, version: string) => toText(project, version),
  // With a constant text, tests can tell that a recovery copy was written and under which key, but
  // not what it holds.
  journalEntryText: async () => 'entry',
}));

const film = (name: string, path: string | null = null): Project => ({ ...createProject(name), path });
/**
 * Goes through `mutate`, so it counts as an edit: the project becomes unsaved, and guards taken
 * earlier no longer hold.
 */
const rename = (name: string) => mutate(`Name ${name}`, (project) => { project.name = name; });
const state = () => {
  const { dirty, statusText, project: { name, path } } = getState();
  return { name, path, dirty, statusText };
};
/**
 * A toast without a detail ends in the word "undefined" here, which the test about colour tables
 * expects.
 */
const toasts = () => getState().toasts.map(({ text, detail }) => `${text} ${detail}`);

let main: PretendedMain;
/** What the main process does, or waits for, until a test says otherwise. */
let does: { save: () => unknown; choose: () => unknown; press: () => unknown; read: (path: string) => unknown; keepRecents: () => unknown; keepCopy: () => unknown };
/**
 * Throws when the main process is asked, not when a test sets the answer up.
 */
const CANNOT = (reason: string) => () => { throw new Error(reason); };
/** An answer for which the editor waits until it is given. */
function later<Answer>(answer: Answer) {
  // The executor of a promise runs at once, so `give` is already the real one when `later`
  // returns; the empty function just gives it a first value.
  let give = () => {};
  const waiting = new Promise<Answer>((resolve) => { give = () => resolve(answer); });
  // Hands out the same promise at each call. Once it is given, later calls are answered without
  // waiting, so a second save in the same test goes through.
  return { waiting: () => waiting, give };
}

beforeEach(() => {
  // Unless a test says otherwise, writing succeeds, while the person cancels: no file is chosen,
  // and 2 is the button Cancel. Code that asks without need therefore stops, and the test notices.
  does = { save: () => ({}), choose: () => null, press: () => 2, read: CANNOT('no such file'), keepRecents: () => null, keepCopy: () => true };
  set({ toasts: [], recents: [], statusText: '' });
  // The handlers look into `does` when they are called, so an answer that is replaced after this
  // still counts. The project has a path, so a plain save asks for no location.
  main = openForTest(film('Film', '/films/Film.corvel'), {
    'project:save': () => does.save(),
    'project:autosave': () => does.keepCopy(),
    'sx:dialog.save': () => does.choose(),
    'sx:dialog.message': () => does.press(),
    'project:read': (path: string) => does.read(path),
    'sx:project.setRecents': () => does.keepRecents(),
    'sx:project.backup': () => '/films/copy.corvel',
    'sx:project.autosave': ([name]: [string]) => `/autosaves/${name}`,
  });
});
const saves = () => main.payloads('project:save') as { path: string; text: string; key: string }[];

test('a save writes the project as it was then; what changed meanwhile stays unsaved', async () => {
  const { waiting, give } = later({});
  does.save = waiting;
  // "Cut" is what the save takes; "Final" comes while the disk is still busy. The edit counts then
  // differ, so the project stays unsaved and keeps its newer name instead of getting that of the
  // file.
  rename('Cut');
  const saving = saveProject();
  rename('Final');
  give();
  expect(await saving).toBe(true);
  expect(JSON.parse(saves()[0]!.text)).toMatchObject({ project: { name: 'Cut', movri: { mode: 'advanced' } } });
  expect(state()).toEqual({ name: 'Final', path: '/films/Film.corvel', dirty: true, statusText: 'Saved /films/Film.corvel; newer changes remain unsaved' });
  // Nothing changes during this save, so the counts agree and the project is clean.
  await saveProject();
  expect(state()).toMatchObject({ dirty: false, statusText: 'Saved /films/Film.corvel' });
});

// A path without a project ending gets `.corvel`. One that ends in `.movrivid` stays as it is and
// loses just that ending in the name, which leaves "Cut.corvel".
test.each([['/new/Cut', '/new/Cut.corvel', 'Cut'], ['/new/Cut.corvel.movrivid', '/new/Cut.corvel.movrivid', 'Cut.corvel']])(
  'saved as %s, a project is called by its file', async (chosen, path, name) => {
    // The slash at the end must not be doubled: it is cut off and one is added, which proposes
    // "/new/Untitled.corvel".
    replaceProject({ ...film('Untitled'), saveDirectory: '/new/' });
    does.choose = () => chosen;
    expect(await saveProjectAs()).toBe(true);
    expect(main.payloads('sx:dialog.save')).toMatchObject([[{ defaultPath: '/new/Untitled.corvel' }]]);
    // The recovery key follows the new path, so that later copies belong to the file and not to
    // the project as it was without one.
    expect([state(), getState().recoveryKey, getState().recents]).toMatchObject([{ path, name, dirty: false }, journalKey(path), [{ path, name }]]);
  });

test('a file that was chosen for a project that is gone is not written', async () => {
  const { waiting, give } = later('/films/Other.corvel');
  does.choose = waiting;
  const saving = saveProjectAs();
  // Replacing the project begins another session. The path was chosen for the earlier one, so
  // writing now would put the second project into the wrong file.
  replaceProject(film('Second'));
  give();
  expect([await saving, saves(), state().statusText]).toEqual([false, [], 'Project changed while choosing the save location; save the current project again.']);
});

test('a project is saved, though the list of recent ones is not', async () => {
  rename('Cut');
  does.keepRecents = CANNOT('The disk is full');
  expect([await saveProject(), state().dirty]).toEqual([true, false]);
  // The list is stored after the save has answered and nobody waits for it, so the notice may come
  // later than the result.
  await expect.poll(() => toasts()).toEqual(['Project saved, but recent files could not be updated. The disk is full']);
});

test('what could not be written stays unsaved, and says why', async () => {
  rename('Cut');
  does.save = CANNOT('The disk is full');
  expect([await saveProject(), state().dirty, toasts()]).toEqual([false, true, ['Could not save the project. The disk is full']]);
});

// `press` is the index of the button: 0 saves, 1 gives up, 2 cancels. An edit made while the
// question is open is saved along with the rest, but it can't be given up, since the person hadn't
// seen it when deciding. Another project makes the answer void.
test.each<[name: string, press: number, meanwhile: (() => void) | undefined, goesOn: boolean]>([
  ['Save', 0, undefined, true],
  ['Save, with an edit', 0, () => rename('Later'), true],
  ['Don\'t Save', 1, undefined, true],
  ['Don\'t Save, with an edit', 1, () => rename('Later'), false],
  ['Don\'t Save, for another project', 1, () => replaceProject(film('Other')), false],
  ['Cancel', 2, undefined, false],
])('unsaved changes, "%s": goes on %s', async (_, press, meanwhile, goesOn) => {
  // A clean project lets the caller go on without a question.
  expect(await confirmSaveChanges()).toBe(true);
  expect(main.payloads('sx:dialog.message')).toEqual([]);
  rename('Cut');
  // Read before the question, because the project may be replaced during it and the key with it.
  const { recoveryKey } = getState();
  does.press = () => { meanwhile?.(); return press; };
  expect(await confirmSaveChanges()).toBe(goesOn);
  // Only what a person gave up leaves no recovery copy.
  expect(main.payloads('project:discardAutosave')).toEqual(press === 1 && goesOn ? [recoveryKey] : []);
});

test('a project that a slow disk has taken after it was left leaves no recovery copy, wherever its playhead stood', async () => {
  const sequence = createSequence('Cut', defaultSequenceSettings());
  replaceProject({ ...film('Film', '/films/Film.corvel'), sequences: { [sequence.id]: sequence }, activeSequenceId: sequence.id });
  rename('Cut');
  setPlayhead(9);
  const { waiting, give } = later({});
  does.save = waiting;
  // Must come before the save begins, so that the timers by which it gives up waiting are the
  // pretended ones.
  vi.useFakeTimers();
  // Takes the project before its first await, so the other one may follow at once.
  const left = storeLeftProject();
  replaceProject(film('Other'));
  // The write is still unanswered after these 15 seconds, so the work is kept as a copy and the
  // notice says so. Only then does the disk answer.
  await vi.advanceTimersByTimeAsync(15_000);
  give();
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  expect(await left).toMatchObject({ kind: 'error', text: expect.stringMatching(/^The disk does not answer.* under Backups/) as string });
  const [copy] = main.payloads('project:autosave') as [{ key: string }];
  // Once the file is written after all, the copy under the same key is discarded, and the
  // complaint gives way to a notice of success.
  expect([saves(), main.payloads('project:discardAutosave'), toasts()]).toMatchObject([[{ path: '/films/Film.corvel' }], [copy.key], [expect.stringMatching(/^Saved Cut/)]]);
});

test('whoever leaves twice in a hurry is asked once, and leaves once', async () => {
  const { waiting, give } = later(0);
  does.press = waiting;
  does.read = () => toText(film('Stored'), '1.0.0');
  rename('Cut');
  const both = [openProjectChecked('/a.corvel'), openProjectChecked('/a.corvel')];
  // The question comes after some waiting. Answering before it is open would not test that both
  // calls share it.
  await expect.poll(() => main.payloads('sx:dialog.message')).toHaveLength(1);
  give();
  // The second call makes the first one's guard stale, so the first ends with false though both
  // get the answer "Save". Only the second saves and opens.
  expect([await Promise.all(both), main.payloads('sx:dialog.message').length, saves().length]).toEqual([[false, true], 1, 1]);
});

test('a project without a file, whose Save finds none, keeps the caller from going on', async () => {
  // Unsaved from the start, without an edit. Save then asks for a location, and the default answer
  // is that none is chosen.
  replaceProject(film('New'), { dirty: true });
  does.press = () => 0;
  expect([await confirmSaveChanges(), state().dirty]).toEqual([false, true]);
});

// A notice is null when the file was written. Without a failure it is mere information; with one
// it is an error that begins with the reason. Where the copy fails as well, its reason replaces
// the first.
test.each<[what: string, path: string | null, save: () => unknown, keepCopy: () => unknown, notice: unknown]>([
  ['saved', '/a.corvel', () => ({}), () => true, null],
  ['copied, having no file', null, () => ({}), () => true, { kind: 'info', text: 'Cut has no file yet. You find it under Backups.' }],
  ['copied, for want of room', '/a.corvel', CANNOT('The disk is full.'), () => true, {
    kind: 'error', text: 'The disk is full. Your changes to Cut are under Backups, and offered when you open it again.',
  }],
  ['lost', '/a.corvel', CANNOT('The disk is full.'), CANNOT('It is full, too.'), { kind: 'error', text: 'Could not save the project. It is full, too.' }],
])('work that is left behind is %s, and the person knows', async (_, path, save, keepCopy, notice) => {
  Object.assign(does, { save, keepCopy });
  replaceProject(film('Film', path));
  rename('Cut');
  const stored = storeLeftProject();
  // The next project is there before the storing ends, and a late result must not rename it.
  replaceProject(film('Next'));
  expect([await stored, state().name]).toEqual([notice, 'Next']);
});

test('an opened file is clean, shows its first sequence and heads the recent list once', async () => {
  const stored = film('Stored');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  does.read = () => toText({ ...stored, sequences: { [sequence.id]: sequence }, activeSequenceId: 'gone' }, '1.0.0');
  // Each opening must leave the project clean, else the question would come up and its default
  // answer, Cancel, would make the next one fail.
  for (const path of ['/a.corvel', '/b.corvel', '/a.corvel']) expect(await openProjectChecked(path)).toBe(true);
  // The name is that of the file, not the stored one, and the sequence "gone" doesn't exist, so
  // the first is shown.
  expect([state(), activeSequence()?.id]).toEqual([{ name: 'a', path: '/a.corvel', dirty: false, statusText: 'Opened a' }, sequence.id]);
  expect(getState().recents.map(({ path }) => path)).toEqual(['/a.corvel', '/b.corvel']);
});

test('files that are still being imported are in the project before another takes its place', async () => {
  const { waiting, give } = later(null);
  does.read = () => toText(film('Stored'), '1.0.0');
  does.press = () => 0;
  // The import ends with an edit. Opening waits for it before it asks about changes, so the edit
  // is in the text that Save writes.
  void underWay('import', () => waiting().then(() => rename('With files')));
  const opened = openProjectChecked('/a.corvel');
  give();
  expect([await opened, state().name]).toEqual([true, 'a']);
  expect(saves()[0]!.text).toContain('"With files"');
});

test.each([
  ['{"magic": "corvel-video-project", "version": 9, "project": {}}', 'This project was saved by a newer version of Movri Video Editor (file version 9).'],
  ['{"magic": "corvel-video-project", "version": 1, "project": {"sequences": 5}}', 'This project file is damaged'],
  ['nonsense', 'Not a Movri Video Editor project'],
])('%s is refused, and the open project stays', async (text, reason) => {
  does.read = () => text;
  expect([await openProjectChecked('/bad.corvel'), state().name, getState().recents]).toEqual([false, 'Film', []]);
  expect(toasts()).toEqual([expect.stringContaining(`Could not open that project. ${reason}`)]);
});

test('a slow file never takes the place of a project that was changed or opened meanwhile', async () => {
  const { waiting, give } = later(toText(film('Slow'), '1.0.0'));
  does.read = waiting;
  const slow = openProjectChecked('/slow.corvel');
  // Waits until the file is being read: an edit before that would bring up the question instead of
  // making the guard stale.
  await expect.poll(() => main.payloads('project:read')).toHaveLength(1);
  rename('Edited');
  give();
  expect([await slow, state().name, state().statusText]).toEqual([
    false, 'Edited', 'Project changed while this action was waiting. Your work is unchanged.',
  ]);
  // A newer action ends the older one without a word.
  const [older, newer] = [actionGuard(), actionGuard()];
  expect([older.unchanged(), newer.unchanged()]).toEqual([false, true]);
});

test('a new project has a sequence where a preset says what it is like', async () => {
  expect(await startNewProject('Trip', 'dslr-1080p24', { directory: '/films', renderer: 'software' })).toBe(true);
  const { project, dirty, history } = getState();
  expect([project.name, project.saveDirectory, project.settings.rendererOverride, dirty, history.entries.map(({ label }) => label)])
    .toEqual(['Trip', '/films', 'software', true, ['New Sequence']]);
  // The preset for 24 frames has the rate 24000/1001, about 23.976 frames per second.
  expect(activeSequence()).toMatchObject({ name: 'Sequence 01', settings: { timebase: { num: 24_000, den: 1001 } } });
  // The added sequence left the project unsaved; without this, the default answer Cancel would
  // stop the next start.
  set({ dirty: false });
  await startNewProject('Empty', 'unknown');
  expect([activeSequence(), getState().dirty]).toEqual([null, false]);
});

test('automatic saves are copies of unsaved work, and leave it unsaved', async () => {
  expect(await autoSaveProject()).toBeNull();
  rename('Cut');
  expect([await autoSaveProject(), state()]).toMatchObject(['/autosaves/Cut', { dirty: true, path: '/films/Film.corvel', statusText: 'Auto-saved /autosaves/Cut' }]);
});

test('a new project has the person\'s own labels, and its sequence their audio tracks', async () => {
  const prefs = defaultPreferences();
  prefs.labels.labels[0]!.name = 'Interviews';
  prefs.labels.defaults.Sequence = 'rose';
  prefs.timeline.defaultAudioTracks = { stereo: 1, mono: 2 };
  set({ prefs });
  await startNewProject('Film', 'dslr-1080p25');
  // Put back before the expectations, so that a failing one doesn't hand these preferences to
  // later tests.
  set({ prefs: defaultPreferences() });
  const { settings, items } = getState().project;
  expect([settings.labels[0]!.name, Object.values(items).find(({ kind }) => kind === 'sequence')!.label]).toEqual(['Interviews', 'rose']);
  expect(activeSequence()!.audioTracks.map(({ channelLayout }) => channelLayout)).toEqual(['stereo', 'mono', 'mono']);
});

test('backups are written beside the project where the person wants them: with each save, and with each copy that is kept by itself', async () => {
  const prefs = defaultPreferences();
  // Cuts texts to 22 characters, enough to tell the start of a project file; the path has 18 and
  // stays whole.
  const backups = () => main.payloads('sx:project.backup').map((given) => (given as unknown[]).map((value) => (typeof value === 'string' ? value.slice(0, 22) : value)));
  rename('Cut');
  await autoSaveProject();
  await saveProject();
  expect(backups()).toEqual([]);
  set({ prefs: { ...prefs, autoSave: { ...prefs.autoSave, saveNextToProject: true, saveBackupOnSave: true, maximumVersions: 3 } } });
  rename('Final');
  await autoSaveProject();
  await saveProject();
  // The automatic copy hands over its text, since the file lacks those changes. After a save no
  // text is given, and the backup is made of what the file holds.
  expect(backups()).toEqual([['/films/Film.corvel', 3, '{\n  "magic": "corvel-v'], ['/films/Film.corvel', 3, undefined]]);
  set({ prefs });
});

test('a film from another computer tells whose removed background is seen again', async () => {
  const project = film('Walk');
  const sequence = createSequence('Walk', defaultSequenceSettings());
  const matte = { file: '/mattes/gone.mvmt', width: 1, height: 1, rate: 6, start: 0, count: 1 };
  const mask: Mask = { id: 'm', name: '', kind: 'matte', points: [], feather: 0, opacity: 100, expansion: 0, inverted: true, matte };
  sequence.videoTracks[0]!.clips.push(testClip(0, 50, { name: 'Anna', effects: [{ ...newEffect('alpha-adjust'), masks: [mask] }] }));
  project.sequences[sequence.id] = sequence;
  // Answers that whatever is asked for is missing, the matte included.
  openForTest(film('Other'), { 'media:missing': (paths: string[]) => paths });
  installProject({ project, path: null, key: 'walk', dirty: false });
  await expect.poll(toasts).toContainEqual(expect.stringContaining('The background of Anna is back.'));
});

test('a film from another computer tells which colour tables its grades lack here', async () => {
  const project = film('Log');
  const sequence = createSequence('Log', defaultSequenceSettings());
  const graded = (inputLUT: string, name: string) => ({ ...newEffect('ruzudod'), params: { inputLUT, inputLUTFile: `/luts/${name}.cube` } });
  // Of three tables, "Here" is found and "Unused" is missing but switched off by "none", so "Log"
  // alone is told.
  sequence.videoTracks[0]!.clips.push(testClip(0, 50, { effects: [graded('custom', 'Log'), graded('custom', 'Here'), graded('none', 'Unused')] }));
  project.sequences[sequence.id] = sequence;
  openForTest(film('Other'), { 'media:missing': (paths: string[]) => paths.filter((path) => path !== '/luts/Here.cube') });
  installProject({ project, path: null, key: 'log', dirty: false });
  await expect.poll(toasts).toEqual([expect.stringContaining('these files are missing: Log.cube undefined')]);
});

test('a film from another computer tells which fonts are missing here', async () => {
  const project = film('Spot');
  // One family that the editor's own list covers, one that the computer adds, and one that neither
  // has.
  for (const fontFamily of ['Inter', 'Cantarell', 'Brand Sans']) {
    const graphic = createGraphic(fontFamily);
    graphic.layers.push(createLayer('text', { textStyle: { ...defaultTextStyle(), fontFamily } }));
    project.graphics[graphic.id] = graphic;
    project.items[fontFamily] = { id: fontFamily, kind: 'graphic', name: '', parentId: null, graphicId: graphic.id, createdAt: 0 };
  }
  const sequence = createSequence('Spot', defaultSequenceSettings());
  sequence.captionTracks.push(createCaptionTrack());
  project.sequences[sequence.id] = sequence;
  project.captionStyles.subtitles = { ...createCaptionStyle(), id: 'subtitles', fontFamily: 'Subtitle Sans' };
  openForTest(film('Other'), { 'sx:media.fonts': () => [...FONTS, 'Cantarell'] });
  installProject({ project, path: null, key: 'spot', dirty: false });
  await expect.poll(toasts).toEqual([expect.stringContaining('these fonts are not installed: Brand Sans, Subtitle Sans')]);
});
