import { beforeEach, expect, test, vi } from 'vitest';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { pretendMain } from '../../bridge/testing';
import { nestClips } from '../../model/reshaping/nesting';
import type { HandedProject } from '../../model/saving/editor';
import { underWay } from '../../model/saving/underWay';
import { remove } from '../../model/simple/cut';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { newProject } from '../../model/simple/project';
import { testFilm } from '../../model/simple/testFilm';
import { expectVoice } from '../editor/voiceRecorder';
import { simpleStore } from '../store/simpleStore';
import { runTool } from '../tools/toolRuns';
import type { AdvancedEditor } from './editors';
import { editorInFront, goHome, mayLeaveFilm, openInEditor, setAdvancedEditor, setMode, unfinishedWork } from './editors';

// No photo can be looked at here.
vi.mock('../../media/strips/thumbnails', () => ({
  damagedPhotos: async (items: ProjectItem[]) => items.filter(({ name }) => name === 'damaged.jpg'),
}));

/** Another editor, that has what it was given. */
let has: HandedProject | null;
/**
 * Not emptied between tests. The test of leaving expects exactly one path here, so an earlier
 * autosave by this editor would make it fail.
 */
const stored: string[] = [];
const advanced: AdvancedEditor = {
  Screen: () => null,
  Notices: () => null,
  open: (handed) => { has = handed; },
  // Hands out the film without letting go of it. Only close does that, so a null after a switch
  // shows that the editor was closed too.
  takeProject: () => has,
  close: () => { has = null; },
  // The export count doesn't depend on the film, which lets the tests see that exports are still
  // counted after it has closed.
  unfinishedWork: () => ({ unsaved: has?.dirty ?? false, exports: 1 }),
  // The tests expect mayLeaveFilm to give true while the simple editor is in front, so an answer
  // taken from here would show.
  mayLeave: async () => false,
  // Throws when there is no film, so leaving has to store before it closes.
  autosave: async () => { stored.push(has!.path!); return { kind: 'info', text: 'under Backups' }; },
  journalNow: () => undefined,
  takeMedia: async () => undefined,
  askForExport: () => undefined,
};
const film = (name: string, mode: 'simple' | 'advanced'): Project => ({ ...newProject(name, '16:9'), movri: { shape: '16:9', mode } });
/**
 * Path and key both come from the name, so a mix-up between two films shows. Dirty is true to
 * prove that the flag travels along.
 */
const handed = (name: string, mode: 'simple' | 'advanced' = 'simple'): HandedProject =>
  ({ project: film(name, mode), path: `/${name}.movrivid`, key: `key of ${name}`, dirty: true });
const inSimple = () => simpleStore.get().project?.name;

beforeEach(() => {
  // Nobody types.
  vi.stubGlobal('HTMLElement', Object);
  vi.stubGlobal('document', { activeElement: null });
  pretendMain({ 'project:autosave': () => true });
  has = null;
  simpleStore.close();
});

// The advanced editor is held back until the second film is open. When it arrives at last, the
// first film must replace nothing and must not reach the advanced editor either.
test('a film that took too long to open is dropped when another was opened meanwhile', async () => {
  let load = () => {};
  const loading = new Promise<void>((done) => { load = done; });
  setAdvancedEditor(async () => { await loading; return advanced; });
  const late = openInEditor(handed('Late', 'advanced'));
  await openInEditor(handed('Quick'));
  load();
  await late;
  expect([inSimple(), has]).toEqual(['Quick', null]);
});

test('a film goes over with its file and its recovery copy, and comes back with those that it has then', async () => {
  await openInEditor(handed('A'));
  simpleStore.commit('Rename', (project) => { project.name = 'A, at last'; });
  // Switching to the mode that is already on must change nothing. Handing the film over to the
  // same editor would lose its undo steps.
  await setMode('simple');
  expect(simpleStore.get().undoLabel).toBe('Rename');
  await setMode('advanced');
  expect([inSimple(), has]).toMatchObject([undefined, { path: '/A.movrivid', key: 'key of A', dirty: true, project: { movri: { mode: 'advanced' } } }]);
  expect([editorInFront(), unfinishedWork()]).toEqual([advanced, { unsaved: true, exports: 1 }]);
  // Path, key and flag all differ from what was handed over, so the simple editor has to take them
  // from the advanced one and not remember its own.
  has = { ...handed('B'), dirty: false };
  await setMode('simple');
  expect([simpleStore.get(), has]).toMatchObject([{ path: '/B.movrivid', key: 'key of B', dirty: false, project: { movri: { mode: 'simple' } } }, null]);
});

test('what is being said goes over with its film', async () => {
  await openInEditor(handed('Silent'));
  // The callback stands for a recording that is still to be put into the film. Its change must be
  // in before the film is handed over, or the name would still be Silent.
  expectVoice(async () => { simpleStore.commit('Record voice-over', (project) => { project.name = 'Spoken'; }); });
  await setMode('advanced');
  expect([has?.project.name, unfinishedWork()?.unsaved]).toEqual(['Spoken', true]);
});

test('whoever changes the editor while a tool works on the film is told that it stopped', async () => {
  const told = () => simpleStore.get().toast?.text;
  await openInEditor(handed('Quiet'));
  await setMode('advanced');
  expect(told()).toBeUndefined();
  await setMode('simple');
  let isEnded = false;
  // Ends only once it is told to stop, so awaiting it below proves that the switch really stopped
  // it.
  const work = runTool('captions', async ({ isStopped }) => {
    while (!isStopped()) await new Promise((wait) => { setTimeout(wait); });
    isEnded = true;
  });
  await setMode('advanced');
  expect(told()).toContain('A tool was still at work on this film');
  await work;
  expect(isEnded).toBe(true);
  simpleStore.set({ toast: null });
  // This work never ends and can't be stopped. The switch has to tell of it without waiting, and
  // the last argument ties the work to the film that the advanced editor has now.
  const [film, tracked] = [has, new Promise(() => undefined)];
  void underWay('tool', () => tracked, () => has === film);
  await setMode('simple');
  expect(told()).toContain('A tool was still at work on this film');
});

test('a tool that works on the film is waited for on the way out of it, as long as the film isn\'t closed', async () => {
  await openInEditor(handed('Quiet'));
  let end = () => {};
  void runTool('captions', () => new Promise<void>((done) => { end = done; }).then(() => {
    simpleStore.commit('Captions', (project) => { project.name = 'Captioned'; });
  }));
  expect(unfinishedWork()).toMatchObject({ tools: true });
  // Not awaited yet: the tool is still running and ends only on the next line. The name Captioned
  // shows that its change came in before the answer.
  const mayLeave = mayLeaveFilm();
  end();
  expect([await mayLeave, inSimple()]).toEqual([true, 'Captioned']);
  // Waiting for this tool would never end. Closing the film takes away the reason to wait, so the
  // answer still comes and no tool is reported.
  void runTool('captions', () => new Promise(() => undefined));
  simpleStore.close();
  expect([await mayLeaveFilm(), unfinishedWork()]).toEqual([true, { unsaved: false, exports: 1 }]);
});

test('each editor goes on where the person was in the film with the other, also at its start', async () => {
  const playhead = () => seqOf(has!.project).playhead;
  await openInEditor({ ...handed('P'), project: testFilm(100, 60) });
  simpleStore.set({ playhead: 40 });
  await setMode('advanced');
  expect(playhead()).toBe(40);
  // The clips of 100 and 60 make a film of 160, whose last position is 159, so 5000 is brought
  // back to that. The 0 makes sure that the start isn't taken for a missing position.
  for (const [there, here] of [[90, 90], [5000, 159], [0, 0]] as const) {
    seqOf(has!.project).playhead = there;
    await setMode('simple');
    expect(simpleStore.get().playhead).toBe(here);
    await setMode('advanced');
    expect(playhead()).toBe(here);
  }
});

test('leaving stores the film that is in front, and its exports go on', async () => {
  await openInEditor(handed('C', 'advanced'));
  await goHome();
  // The toast carries the text that autosave answered, and unsaved is false because the film was
  // closed after it was stored.
  expect([stored, simpleStore.get().screen, simpleStore.get().toast?.text, unfinishedWork()]).toEqual([['/C.movrivid'], 'home', 'under Backups', { unsaved: false, exports: 1 }]);
});

test('files that the project has already come into the film as often as they are dropped', async () => {
  pretendMain({ 'media:expand': (paths: string[]) => paths });
  simpleStore.open(testFilm(100, 60), null);
  const names = () => mainTrack(seqOf(simpleStore.get().project!)).clips.map(({ name }) => name);
  const [a, b] = Object.values(simpleStore.get().project!.items).flatMap(({ media }) => (media ? [media.path] : []));
  // Dropped in reverse, so the result shows that the order of the drop is kept and that known
  // files are added again.
  await editorInFront().takeMedia([b!, a!]);
  expect(names()).toEqual(['a', 'b', 'b', 'a']);
});

test('a damaged photo that is dropped goes with its steps: the next undo means what was done before', async () => {
  pretendMain({ 'media:expand': (paths: string[]) => paths, 'media:missing': () => [] });
  simpleStore.open(testFilm(100, 60), null);
  // Gives the undo history a step of its own, which must be on top again once the damaged photo
  // has gone.
  simpleStore.commit('Delete', (project) => remove(project, [mainTrack(seqOf(project)).clips[0]!.id]));
  const cut = simpleStore.get().project;
  await editorInFront().takeMedia(['/damaged.jpg']);
  await expect.poll(() => [simpleStore.get().undoLabel, simpleStore.get().project]).toEqual(['Delete', cut]);
  await editorInFront().takeMedia(['/damaged.jpg', '/whole.jpg']);
  // Only the whole photo stays beside the remaining clip, and this time the step that added it
  // stays as well.
  await expect.poll(() => mainTrack(seqOf(simpleStore.get().project!)).clips.map(({ name }) => name)).toEqual(['b', 'whole.jpg']);
  expect(simpleStore.get().undoLabel).toBe('Add to timeline');
});

test('a folder that is dropped again brings what it holds by now beside what the film and its scenes have', async () => {
  const project = testFilm(100, 60);
  // Puts the first clip into a nested sequence, so its file is still in the project but no longer
  // directly on the main track.
  nestClips({ project, sequence: seqOf(project) }, [mainTrack(seqOf(project)).clips[0]!.id]);
  simpleStore.open(project, null);
  const film = () => seqOf(simpleStore.get().project!);
  const { items } = simpleStore.get().project!;
  const inFolder = Object.values(items).flatMap(({ media }) => media?.path ?? []);
  pretendMain({ 'media:expand': () => inFolder });
  await editorInFront().takeMedia(['/folder']);
  expect([mainTrack(film()).clips.length, simpleStore.get().toast?.text]).toEqual([2, 'The film has everything in that folder already.']);
  const [, last] = mainTrack(film()).clips;
  // Now the film lacks b, while a is still in the nested scene. Dropping the folder again must
  // bring back b alone.
  simpleStore.commit('Delete', (project) => remove(project, [last!.id]));
  await editorInFront().takeMedia(['/folder']);
  expect(mainTrack(film()).clips.map(({ name }) => name)).toEqual([expect.stringContaining('Nested'), 'b']);
});

test('files that are still being read go over with their film', async () => {
  let read = () => {};
  const reading = new Promise<void>((done) => { read = done; });
  pretendMain({ 'media:expand': async (paths: string[]) => { await reading; return paths; } });
  const photosIn = ({ project }: Pick<HandedProject, 'project'>) => [mainTrack(seqOf(project)).clips.length, Object.values(project.items).filter(({ media }) => media).length];
  await openInEditor(handed('Trip'));
  void editorInFront().takeMedia(['/a.jpg', '/b.jpg']);
  const switched = setMode('advanced');
  // Gives the switch 50 ms in which it could wrongly finish. The film must not have gone over
  // while its files are still being read.
  await Promise.race([switched, new Promise((later) => { setTimeout(later, 50); })]);
  expect(has).toBeNull();
  read();
  await switched;
  // Two clips and two media items: both photos were added before the film was handed over.
  expect(photosIn(has!)).toEqual([2, 2]);
});
