/*
 * Drives the simple editor in a real browser by keys, clicks and drags, and reads the outcome from
 * simpleStore, from the page and from the calls that the pretended main process received. A test
 * typically builds a project as plain data, settles with pretendMain how the main process answers,
 * and hands the project to open(), which fills the store before it renders. Store, page and
 * pretended main are shared state, so hooks set them up and clear them around each test. Answers
 * have to be in place before the call that needs them. Expectations poll where the editor reacts
 * later than the key, and check directly where the effect must be there at once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { FONTS } from '../../../src/core/model/fonts';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import { createSequence } from '../../../src/core/model/sequence';
import type { AppSettings } from '../../../src/core/model/settings';
import { rational } from '../../../src/core/time/rational';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { newEffect } from '../../model/effects/effects';
import { getFades, setFades } from '../../model/effects/fades';
import { formerPlaces } from '../../model/saving/filesBeside';
import { addItem } from '../../model/simple/addItem';
import { setClipFit, setShape } from '../../model/simple/fit';
import { filmLength, mainTrack, seqOf, textTracks, voiceTrack } from '../../model/simple/lanes';
import { toOverlay } from '../../model/simple/move';
import { normalise } from '../../model/simple/normalise';
import { newProject, SHAPES } from '../../model/simple/project';
import { layout, testFilm, testItem } from '../../model/simple/testFilm';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { addText, setText } from '../../model/simple/titles/simpleText';
import { testClip } from '../../model/timeline/testTimeline';
import { createLayer } from '../../model/titles/graphic';
import { pictureFiles } from '../../model/titles/pictures';
import { createMask } from '../../render/masks/mask';
import { Questions } from '../../ui';
import { clearPage, drag, pointOn, show } from '../../ui/testing';
import { addToTimeline } from '../editing/addToTimeline';
import { deleteSelection, splitAtPlayhead } from '../editing/commands';
import { importPaths } from '../editing/importPaths';
import { arrivalOf } from '../editing/showInPlayer';
import { AppAround, SETTINGS } from '../home/testing';
import { unreadFiles } from '../player/preview';
import { editorInFront, unfinishedWork } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import { FindMissingDialog } from './dialogs/FindMissingDialog';
import { SimpleEditor } from './SimpleEditor';
import { damagedFiles } from './useMissingFiles';
import { expectVoice, keepVoice, recordVoice } from './voiceRecorder';

/**
 * Replaced before each test. A test that needs other answers calls pretendMain again, and assigns
 * the result here or to a name of its own if it reads the payloads or sends a message later.
 */
let main: PretendedMain;

/**
 * The store gets the project first, because the editor reads it while it renders. The path makes
 * the film one that has a file already; tests about unsaved films set it to null afterwards. Given
 * settings are laid over SETTINGS, so a test names just those that differ.
 */
function open(project: Project, settings: Partial<AppSettings> = {}): void {
  simpleStore.open(project, '/films/film.movrivid');
  show(<AppAround settings={{ ...SETTINGS, ...settings }}><SimpleEditor onUpdates={() => undefined} /></AppAround>);
}

/**
 * Reads the store anew with each call. That is what lets this and the helpers below be polled, and
 * what keeps them right after a commit has replaced the project.
 */
const film = () => seqOf(simpleStore.get().project!);
/**
 * The main lane as text, one clip after another: name, start-end, and behind an @ the place in the
 * file where the clip begins, if that isn't 0. "a 30-100@30" is thus the second part of a clip
 * that was split at frame 30.
 */
const lane = () => layout(mainTrack(film()));
/**
 * Goes by the place on the main lane at the time of the call, so the same number can mean another
 * clip after a split or a paste.
 */
const clipId = (at: number) => mainTrack(film()).clips[at]!.id;
/**
 * Gives '' when no dialog is open, so that polling for '' waits until it has closed.
 */
const dialog = () => document.querySelector('[role="dialog"]')?.textContent ?? '';
const heightOf = (selector: string) => document.querySelector<HTMLElement>(selector)!.offsetHeight;

/**
 * What an editor asks for in nearly any test: nothing missing, nothing changed, an empty
 * clipboard. 'settings:set' answers with the change laid over SETTINGS, not over the settings that
 * were given to open(). Tests spread this object and put their own answers behind it, where they
 * win.
 */
const ANSWERS: Answers = {
  'media:missing': () => [], 'media:changed': () => [], 'clipboard:files': () => [], 'clipboard:clear': () => null, 'project:discardAutosave': () => null,
  'project:save': () => null, 'exports:list': () => [], 'settings:set': (change: Partial<AppSettings>) => ({ ...SETTINGS, ...change }),
};

beforeEach(async () => {
  // Several tests measure places and widths, so the window has one size to start from. Those that
  // need a tighter one set it themselves before they open a film.
  await page.viewport(1280, 800);
  main = pretendMain(ANSWERS);
});
afterEach(() => {
  clearPage();
  // The store is one module for the whole run: a project left in it would still be open when the
  // next test begins.
  simpleStore.close();
});

test('the export dialog of a film goes with it when another one is opened', async () => {
  open(testFilm(100));
  await userEvent.keyboard('{Control>}e{/Control}');
  await expect.poll(dialog).toContain('Export video');
  // Goes through the store alone, without rendering again, so the same mounted editor has to
  // notice that its film was exchanged.
  simpleStore.open(testFilm(50), '/films/other.movrivid');
  await expect.poll(dialog).toBe('');
});

test('a film that the program was started with tells by what it looks different on this computer', async () => {
  // The dot in the pattern stands for the leading slash: files under /mattes and /luts are
  // missing, /media/a.mp4 isn't. The fonts are those of the program and one more, so "Brand Sans"
  // counts as not installed.
  main = pretendMain({ ...ANSWERS, 'media:missing': (paths: string[]) => paths.filter((path) => /^.(mattes|luts)/.test(path)), 'sx:media.fonts': () => [...FONTS, 'Cantarell'] });
  const project = testFilm(100);
  const matte = { file: '/mattes/gone.mvmt', width: 1, height: 1, rate: 6, start: 0, count: 1 };
  // Three different things lack something here: the mask its matte, the grade its LUT file, the
  // title its font.
  mainTrack(seqOf(project)).clips[0]!.effects.push({ ...newEffect('alpha-adjust'), masks: [{ ...createMask('matte'), matte }] });
  const grade = newEffect('ruzudod');
  Object.assign(grade.params, { inputLUT: 'custom', inputLUTFile: '/luts/log.cube' });
  mainTrack(seqOf(project)).clips[0]!.effects.push(grade);
  setText(project, addText(project, 'title-clean', 0, 60, 'Summit'), { font: 'Brand Sans' });
  open(project);
  // One message has to tell of all three, in this order. Separate toasts would fail, since the
  // store holds a single one.
  await expect.poll(() => simpleStore.get().toast?.text).toMatch(/^The background of a is back.*these files are missing: log.cube.*these fonts are not installed: Brand Sans$/);
});

test('whoever presses "Settings" and stays with the film after all finds the projects on the way back', async () => {
  open(testFilm(100));
  // Makes the film differ from its file; without a change, nobody would be asked on the way out,
  // and there would be no question to cancel.
  simpleStore.commit('Turn', (draft) => { draft.name = 'Trip'; });
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Back to projects' }).click();
  await page.getByRole('button', { name: 'Don’t save' }).click();
  // The first press asked for the settings and was cancelled. Were that wish remembered, the
  // second way out would end on the settings page.
  await expect.poll(() => simpleStore.get()).toMatchObject({ screen: 'home', page: 'projects' });
});

test('a recording goes on for who presses the name of the editor that is open', async () => {
  open(testFilm(100));
  const end = vi.fn(() => Promise.resolve());
  // Registers an end for a recording, without any microphone. The mode "Simple" is the one that is
  // open, so pressing it changes nothing and must not end what is being said.
  expectVoice(end);
  await page.getByRole('radio', { name: 'Simple' }).click();
  expect(end).not.toHaveBeenCalled();
  await keepVoice();
});

test('every key does what the list of shortcuts says', async () => {
  open(testFilm(100, 100, 100));
  simpleStore.set({ playhead: 50, zoom: 60 });
  const state = simpleStore.get;
  // The steps build on each other, so their order matters. With 30 frames to a second, Shift and
  // an arrow go from 51 to 21, and then to 0 instead of -9. End is 299, the last frame that can be
  // seen, not 300. Zoom goes by a factor of 1.5: 60 to 90 and back, rounded because the division
  // may leave a remainder.
  const steps: [keys: string, seen: () => unknown, expected: unknown][] = [
    ['{ArrowRight}', () => state().playhead, 51],
    ['{Shift>}{ArrowLeft}{/Shift}', () => state().playhead, 21],
    ['{Shift>}{ArrowLeft}{/Shift}', () => state().playhead, 0],
    ['{End}', () => state().playhead, 299],
    ['{Home}', () => state().playhead, 0],
    ['{Shift>}{ArrowRight}{/Shift}s', lane, 'a 0-30, a 30-100@30, b 100-200, c 200-300'],
    ['{Control>}z{/Control}', lane, 'a 0-100, b 100-200, c 200-300'],
    ['{Control>}y{/Control}', () => mainTrack(film()).clips.length, 4],
    ['{Control>}{Shift>}Z{/Shift}{/Control}{Control>}z{/Control}', () => mainTrack(film()).clips.length, 3],
    ['n', () => state().snap, false],
    ['{Control>}={/Control}', () => state().zoom, 90],
    ['{Control>}-{/Control}', () => Math.round(state().zoom), 60],
    ['?', dialog, expect.stringContaining('Keyboard shortcuts')],
    // A dialog has the keys to itself.
    ['s{Delete} ', lane, 'a 0-100, b 100-200, c 200-300'],
    ['{Escape}', dialog, ''],
    ['{Control>}e{/Control}', dialog, expect.stringContaining('Export video')],
    ['{Escape}', dialog, ''],
  ];
  // The keys are given as the message, so a failure names the step that it happened in. Polling
  // covers those steps that open or close a dialog.
  for (const [keys, seen, expected] of steps) {
    await userEvent.keyboard(keys);
    await expect.poll(seen, { message: keys }).toEqual(expected);
  }
  // Ctrl+D puts the copy right behind its clip and moves the rest on: b lies at 100-200 and
  // 200-300, and c goes from 200 to 300.
  simpleStore.set({ selection: [clipId(1)] });
  await userEvent.keyboard('{Control>}d{/Control}');
  expect(lane()).toBe('a 0-100, b 100-200, b 200-300, c 300-400');
  // Cutting acts on what duplicating left selected, closes the gap, so that c is back at 200, and
  // leaves nothing selected.
  await userEvent.keyboard('{Control>}x{/Control}');
  expect([lane(), state().selection]).toEqual(['a 0-100, b 100-200, c 200-300', []]);
  // The playhead is at 299, within c, yet the clip comes in behind c at 300 and doesn't cut it.
  await userEvent.keyboard('{End}{Control>}v{/Control}');
  await expect.poll(lane).toBe('a 0-100, b 100-200, c 200-300, b 300-400');
  // Nothing is selected by the test here: Delete takes the pasted clip because pasting selects
  // what it brought.
  await userEvent.keyboard('{Delete}');
  expect(lane()).toBe('a 0-100, b 100-200, c 200-300');
});

test('clips that are pasted into another project, which lacks their files, say so, and come once it has them; titles come at once', async () => {
  // This name hides the film() from above within the test. lane() and clipId() still use that one,
  // and so see whatever the store has open.
  const film = testFilm(100, 100);
  const title = addText(film, 'title-clean', 0);
  open(film);
  simpleStore.set({ selection: [clipId(1), title.id] });
  await userEvent.keyboard('{Control>}c{/Control}');
  const other = testFilm(100);
  simpleStore.open(other, '/films/other.movrivid');
  await userEvent.keyboard('{Control>}v{/Control}');
  await expect.poll(() => simpleStore.get().toast?.text).toBe('Not in this project yet: b. Import these files to paste their clips.');
  // The paste is done in part: the title needs no file and is there, while the main lane is still
  // as it was.
  expect([lane(), textTracks(seqOf(simpleStore.get().project!))[0]!.clips.length]).toEqual(['a 0-100', 1]);
  // The item has another id and name than the clip's, and just the path in common. The paste below
  // therefore has to find the file by its path.
  simpleStore.commit('Import media', (project) => { testItem(project, 'other', { length: 100 }).media!.path = '/media/b.mp4'; });
  await userEvent.keyboard('{Control>}v{/Control}');
  // The playhead is at 0, so b goes before a and moves it to 100-200. The clip keeps the name it
  // was copied with, though the item is called "other" here.
  await expect.poll(lane).toBe('b 0-100, a 100-200');
});

test('titles that are pasted at the end of a film follow each other on one lane', async () => {
  // A film without any video, whose length comes from its title alone.
  const film = newProject('Quiz', '16:9');
  const { id } = addText(film, 'title-clean', 0, 60);
  open(film);
  simpleStore.set({ selection: [id] });
  await userEvent.keyboard('{Control>}c{/Control}');
  const starts = () => textTracks(seqOf(simpleStore.get().project!)).map(({ clips }) => clips.map(({ start }) => start));
  // After End the playhead stands at 59, still within the title that ends at 60, and the copy
  // starts at 60. The next one starts at 120 in the same way. The outer array has a single entry,
  // which is the proof that no second lane was made.
  for (const expected of [[0, 60], [0, 60, 120]]) {
    await userEvent.keyboard('{End}{Control>}v{/Control}');
    await expect.poll(starts).toEqual([expected]);
  }
});

test('a title that is pasted is seen at once, and ends with the video', async () => {
  const project = testFilm(100, 100);
  const { id } = addText(project, 'title-bold', 0, 120);
  open(project);
  simpleStore.set({ selection: [id] });
  await userEvent.keyboard('{Control>}c{/Control}');
  // The title is 120 long and would reach from 150 to 270. The video ends at 200, so the copy is
  // shortened to 150-200.
  simpleStore.set({ playhead: 150 });
  await userEvent.keyboard('{Control>}v{/Control}');
  await expect.poll(() => layout(textTracks(film())[0]!)).toBe('Your title 0-120, Your title 150-200');
  // The playhead leaves the first frame of the pasted title for the one that arrivalOf names. The
  // line after it makes sure that this really lies behind 150, which an equal result of both sides
  // alone wouldn't show.
  expect(simpleStore.get().playhead).toBe(arrivalOf(simpleStore.get().project!, textTracks(film())[0]!.clips[1]!));
  expect(simpleStore.get().playhead).toBeGreaterThan(150);
});

test('a file that the film has already comes in again when it is pasted', async () => {
  // The clipboard holds a file of the system, not clips that were copied in the editor. Its path
  // is that of the item a, which the film has already.
  main = pretendMain({ ...ANSWERS, 'clipboard:files': () => ['/media/a.mp4'], 'media:expand': (paths: string[]) => paths });
  open(testFilm(100));
  await userEvent.keyboard('{Control>}v{/Control}');
  await expect.poll(lane).toBe('a 0-100, a 100-200');
});

test('files that take a while to come in are told of meanwhile, in their own film', async () => {
  // A promise runs its function at once, so `answer` is the real resolver by the next line. The
  // handler below reads `prints` only when it is asked, which lets the test exchange the promise
  // for the second import.
  let answer = (_prints: string[]) => {};
  let prints = new Promise<string[]>((resolve) => { answer = resolve; });
  main = pretendMain({
    ...ANSWERS, 'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('numbered.mp4'),
    'media:fingerprint': () => prints,
  });
  open(testFilm(100));
  // Not awaited: the note can be seen just as long as the fingerprints are outstanding.
  const importing = importPaths(['/media/x.mp4', '/media/y.mp4']);
  await expect.element(page.getByText('Importing 2 files…')).toBeVisible();
  // An empty list means that no fingerprint is known for either file. Both still come in.
  answer([]);
  expect(await importing).toHaveLength(2);
  await expect.element(page.getByText('Importing 2 files…')).not.toBeInTheDocument();
  // This promise is left open for good, so the second import is certainly under way when another
  // film is opened, and the note can't go away because the import ended.
  prints = new Promise(() => {});
  void importPaths(['/media/z.mp4']);
  await expect.element(page.getByText('Importing 1 file…')).toBeVisible();
  simpleStore.open(testFilm(100), '/films/other.movrivid');
  await expect.element(page.getByText('Importing 1 file…')).not.toBeInTheDocument();
});

test('who types a title while files are on their way into the film goes on with it', async () => {
  // Holds the import back at its first question to the main process, so that the typing below
  // falls right into it.
  let answer = (_files: string[]) => {};
  main = pretendMain({ ...ANSWERS, 'media:expand': () => new Promise<string[]>((resolve) => { answer = resolve; }) });
  open(testFilm(100));
  const coming = editorInFront().takeMedia(['/media/a.mp4']);
  // The "t" adds a title and puts the cursor into its words; "Sun" is already typed there.
  await userEvent.keyboard('tSun');
  answer(['/media/a.mp4']);
  await coming;
  // If the arriving clip took focus or selection, these letters would reach the film as keys,
  // where "s" and "t" split and add a title. One title called "Sunset" shows that they went into
  // the words.
  await userEvent.keyboard('set');
  await expect.poll(() => textTracks(film())[0]!.clips.map(({ name }) => name)).toEqual(['Sunset']);
  expect(lane()).toBe('a 0-100, a 100-200');
});

test('a second is a second in a film from the other editor too', async () => {
  const project = testFilm(400);
  // Other tests have 30 frames to a second. With 50, Shift and an arrow must go 50 frames, so a
  // step fixed at 30 would show.
  seqOf(project).settings.timebase = rational(50);
  open(project);
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}');
  expect(simpleStore.get().playhead).toBe(50);
  // With the focus on the ruler, the keys reach an element that has arrow keys of its own. It has
  // to go by the same second: from 50 to 100.
  document.querySelector<HTMLElement>('.timeline-ruler')!.focus();
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}');
  expect(simpleStore.get().playhead).toBe(100);
});

// Both ways of adding end in the same state: the words are selected for typing, without a click
// into the field.
test.each([
  ['by its key', () => userEvent.keyboard('t')],
  ['from the library', async () => {
    simpleStore.set({ library: 'text' });
    await userEvent.click(page.getByRole('option', { name: 'Bold' }).first());
  }],
])('a new title %s is typed at once, and Escape gives the keys back to the film', async (_, add) => {
  open(testFilm(100));
  await add();
  // "sun" goes into the words although it has an "s" in it, Escape leaves the field, and the last
  // "s" is a key of the film again. It splits the title, which is why two clips are called "sun".
  await userEvent.keyboard('sun{Escape}s');
  await expect.poll(() => textTracks(film())[0]!.clips.map(({ name }) => name)).toEqual(['sun', 'sun']);
  expect(document.activeElement).toBe(document.body);
});

// One name runs from left to right, the other from right to left. The line and the order of what
// follows must be the same for both.
test.each(['Journey to Bangkok', 'رحلة بانكوك'])('the name of the project "%s" stands beside the program\'s, behind a line', async (name) => {
  open(newProject(name, '16:9'));
  const shown = document.querySelector('.editor-project')!;
  // A range measures the letters themselves. The box of the element would say nothing about the
  // gap between the line and the words.
  const words = document.createRange();
  words.selectNodeContents(shown);
  const { borderLeftWidth, borderRightWidth } = getComputedStyle(shown);
  const room = words.getBoundingClientRect().left - shown.getBoundingClientRect().left;
  expect([borderLeftWidth, borderRightWidth, room > 10 && room < 20]).toEqual(['1px', '0px', true]);
  // What is told about it comes behind it.
  simpleStore.set({ path: null });
  await expect.element(page.getByText(`${name}, not saved yet`)).toBeVisible();
  // Name and note are in one text node, so a letter can be found by its number in it.
  const letters = shown.firstChild!;
  const leftOf = (at: number) => {
    words.setStart(letters, at);
    words.setEnd(letters, at + 1);
    return words.getBoundingClientRect().left;
  };
  // The name is followed by a comma and a space, so name.length + 2 is the first letter of "not
  // saved yet": 20 for "Journey to Bangkok", which has 18. In the Arabic name the first letter is
  // the rightmost one, and it must still lie left of the note.
  expect(leftOf(0)).toBeLessThan(leftOf(name.length + 2));
});

test('a double-click on a title lets its words be typed: as keys of the film they would cut that', async () => {
  const project = testFilm(100);
  addText(project, 'title-clean', 0, 60, 'Happy birthday!');
  open(project);
  await page.getByRole('button', { name: /^Happy birthday!, 0:00/ }).dblClick();
  // As keys of the film, "t" would add titles and "s" would split. One clip on the main lane and
  // one title with the new name show that no letter got there.
  await userEvent.keyboard('test{Escape}');
  await expect.poll(() => [lane(), ...textTracks(film())[0]!.clips.map(({ name }) => name)]).toEqual(['a 0-100', 'test']);
});

test('a title that was added by mistake goes by one undo; typed words are taken back first', async () => {
  open(testFilm(100));
  const titles = () => textTracks(film())[0]!.clips.length;
  await userEvent.keyboard('t');
  expect([titles(), document.activeElement?.tagName]).toEqual([1, 'TEXTAREA']);
  // In a field where nothing was typed yet, Ctrl+Z takes back the title itself, so it must get
  // past the field to the film.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(titles()).toBe(0);
  // Here letters were typed, so the same keys belong to the field: the title stays, and so does
  // the focus.
  await userEvent.keyboard('tsun{Control>}z{/Control}');
  expect([titles(), document.activeElement?.tagName]).toEqual([1, 'TEXTAREA']);
});

test('a double-click on a title in an upright picture lets its words be typed, though the picture goes aside for its settings', async () => {
  const project = testFilm(100);
  setShape(project, 1080, 1920, '9:16');
  addText(project, 'title-clean', 0, 100, 'Roses');
  open(project);
  simpleStore.set({ playhead: 50 });
  const picture = document.querySelector('.player-picture')!;
  // Noted before the double-click, since opening the settings moves the picture.
  const { left } = picture.getBoundingClientRect();
  await userEvent.dblClick(picture);
  await expect.poll(() => document.activeElement).toHaveProperty('value', 'Roses');
  // The right edge now lies left of where the middle used to be, so the picture moved by more than
  // half its width. The first click of the two may already start that, and the second must still
  // count for the title.
  expect(picture.getBoundingClientRect().right).toBeLessThan(left + picture.clientWidth / 2);
});

test('a double-click on a tool adds one title, crops, and freezes a frame once', async () => {
  open(testFilm(100));
  // More than one button has this name; the last one is pressed.
  await page.getByRole('button', { name: 'Text', exact: true }).last().dblClick();
  expect(textTracks(film()).map(({ clips }) => clips.length)).toEqual([1]);
  simpleStore.set({ selection: [clipId(0)], playhead: 50 });
  await page.getByRole('button', { name: 'Crop', exact: true }).dblClick();
  // If both clicks counted, crop mode would be switched on and off again.
  expect(simpleStore.get().crop).toBe(true);
  await page.getByRole('button', { name: /^Freeze/ }).dblClick();
  // The still takes 90 frames, three seconds at 30 a second, all from frame 50 of the file:
  // 50-140@50. The rest of the clip goes on behind it from the same frame. A second freeze would
  // have added another 90.
  expect(lane()).toBe('a 0-50, a 50-140@50, a 140-190@50');
});

test('crop mode goes to the clip that it is about, and ends when another place is shown', async () => {
  open(testFilm(100, 100));
  simpleStore.set({ selection: [clipId(1)] });
  await userEvent.keyboard('c');
  // The playhead was at 0, where clip a is seen. Cropping b takes it to 150, the middle of
  // 100-200.
  expect(simpleStore.get()).toMatchObject({ crop: true, playhead: 150 });
  await userEvent.keyboard('{Home}');
  await expect.poll(() => simpleStore.get().crop).toBe(false);
  // Crop mode has ended by then, so this Escape is free to clear the selection.
  await userEvent.keyboard('{Escape}');
  expect(simpleStore.get().selection).toEqual([]);
});

test('J winds back, faster with every press, until somebody takes over', async () => {
  open(testFilm(2000));
  // The film is long and the playhead near its end, so winding back can't reach 0 by itself before
  // Home is pressed.
  simpleStore.set({ playhead: 1990 });
  await userEvent.keyboard('jj');
  await expect.poll(() => simpleStore.get().playhead).toBeLessThan(1980);
  await userEvent.keyboard('{Home}');
  const { playhead } = simpleStore.get();
  // If winding still ran, it would have a tenth of a second to move the playhead or to put back an
  // older place. Both readings must be 0.
  await new Promise((wait) => { setTimeout(wait, 100); });
  expect([playhead, simpleStore.get().playhead]).toEqual([0, 0]);
});

test('files that the preview can\'t play are told of together, and prepared with one press', async () => {
  const project = testFilm(100, 100, 100);
  // Only a and b need a copy; c can be played as it is and must not be counted.
  for (const id of ['a', 'b']) project.items[id]!.media!.decodable = false;
  // The helper is one channel for several methods, so its answers are looked up by the name of the
  // method. The job is done the first time its state is asked for.
  const answers: Record<string, unknown> = { 'media.job.start': { job: 1 }, 'media.job.status': { state: 'done', output: '/copies/a.webm', bytes: 1 } };
  pretendMain({
    'media:missing': () => [], 'media:changed': () => [], 'media:url': () => addressOf('numbered.mp4'), 'project:proxyDir': () => '/copies',
    'sx:media.stamp': ([path]: [string]) => path, helper: ({ method }: { method: string }) => answers[method] ?? {},
  });
  open(project);
  await expect.element(page.getByText(/^2 files have to be prepared/)).toBeVisible();
  const dark = page.getByRole('option', { name: /not prepared yet/i });
  expect(dark.elements()).toHaveLength(2);
  // Leaves a step that can be redone, "Cut". The copies arrive while the film is in this earlier
  // state.
  simpleStore.commit('Cut', (film) => { mainTrack(seqOf(film)).clips.pop(); });
  simpleStore.undo();
  const prepared = () => Object.values(simpleStore.get().project!.items).filter(({ proxyPath }) => proxyPath);
  await page.getByRole('button', { name: 'Prepare', exact: true }).click();
  await expect.poll(prepared).toHaveLength(2);
  // Copies come at any time, also while somebody looks how the film was before.
  expect(simpleStore.get()).toMatchObject({ undoLabel: undefined, redoLabel: 'Cut', dirty: true });
  // Redo brings back a state from before the copies were made. It must have them too, so they are
  // entered into the history's states and not just into the one that is shown.
  simpleStore.redo();
  expect(prepared()).toHaveLength(2);
  await expect.poll(() => [dark.elements().length, document.querySelectorAll('.library img').length]).toEqual([0, 3]);
});

test('a film of very many lines is offered to be prepared, one in 4K that was filmed upright and a photo from the other editor never', async () => {
  const project = testFilm(100, 100, 100);
  // Three large items, of which b alone is to be offered. The photo a has as many lines but
  // doesn't play. The upright c has 3840 lines, more than the 3024 of b, and is still just 4K
  // turned by a quarter, so the height alone can't decide.
  for (const id of ['a', 'b']) Object.assign(project.items[id]!.media!.video!, { width: 4032, height: 3024 });
  Object.assign(project.items.c!.media!.video!, { width: 2160, height: 3840 });
  Object.assign(project.items.a!, { name: 'Phone.jpg' });
  Object.assign(project.items.a!.media!, { path: '/Phone.jpg', still: true });
  open(project);
  await expect.element(page.getByText(`${project.items.b!.name} is very large.`, { exact: false })).toBeVisible();
});

test('a film that was written anew is seen itself: its editing copy shows the older one', async () => {
  const project = testFilm(100, 100);
  for (const id of ['a', 'b']) {
    // Both files have an editing copy, and a fingerprint that differs from the '9:new' which is
    // answered below.
    project.items[id]!.proxyPath = `/copies/${id}.movri-proxy.webm`;
    project.items[id]!.media!.fingerprint = '9:old';
  }
  let changed: string[] = [];
  let meanwhile = () => {};
  pretendMain({
    'media:missing': () => [],
    'media:changed': async () => {
      // The list is taken and emptied, so a change is told once. Later questions find nothing,
      // until the test fills it again.
      const told = changed;
      changed = [];
      if (told.length > 0) meanwhile();
      // Leaves time between question and answer, so that what `meanwhile` commits is in the
      // project before the answer arrives.
      await new Promise((wait) => { setTimeout(wait, 50); });
      return told;
    },
    'media:url': () => addressOf('numbered.mp4'), 'media:fingerprint': () => ['9:new'],
    'sx:media.probe': () => project.items.a!.media,
  });
  open(project);
  const copies = () => ['a', 'b'].map((id) => simpleStore.get().project!.items[id]!.proxyPath !== undefined);
  // Opening asks about changes too, and gets an empty list: both copies stay.
  await expect.poll(copies).toEqual([true, true]);
  changed = [project.items.a!.media!.path];
  // The window coming forward is what makes the editor look again. Only the file that was named
  // loses its copy; b keeps its own.
  window.dispatchEvent(new Event('focus'));
  await expect.poll(copies).toEqual([false, true]);
  // Files that come in at that moment are looked for by themselves.
  meanwhile = () => simpleStore.commit('Import', (draft) => addItem(draft, testItem(draft, 'c')));
  changed = [project.items.b!.media!.path];
  window.dispatchEvent(new Event('focus'));
  // The answer has to be applied to the project as it is now, with c in it. An answer dropped
  // because the files had changed meanwhile would leave b with its old copy.
  await expect.poll(copies).toEqual([false, false]);
});

test('a film that another program is still writing is looked at when the window comes forward, not all the time', async () => {
  const project = testFilm(100);
  Object.assign(project.items.a!.media!, { path: '/media/growing.mkv', fingerprint: '0:0' });
  // Grows with each question, so the file never looks the same twice. An editor that looks again
  // after each change it finds would go round for ever.
  let size = 0;
  pretendMain({
    'media:missing': () => [], 'media:changed': (paths: string[]) => paths, 'media:url': () => addressOf('numbered.mp4'),
    'media:fingerprint': () => [`${++size}:0`], 'sx:media.probe': () => project.items.a!.media,
  });
  open(project);
  const known = () => simpleStore.get().project!.items.a!.media!.fingerprint;
  const rest = () => new Promise((wait) => { setTimeout(wait, 500); });
  await expect.poll(known).not.toBe('0:0');
  // Lets what opening started come to rest before the value is noted. The second pause is the test
  // itself: nothing may ask in that time.
  await rest();
  const seen = known();
  await rest();
  expect(known()).toBe(seen);
  window.dispatchEvent(new Event('focus'));
  await expect.poll(known).not.toBe(seen);
});

test('where only a part of the film is open, as somebody looked into it in the advanced editor, one press shows the whole film', async () => {
  const project = testFilm(100, 100);
  const film = seqOf(project);
  const scene = createSequence('Scene', film.settings, 1, 1);
  const act = createSequence('Act', film.settings, 1, 1);
  // The scene lies in the act and the act in the film, two steps down. "Show the whole film" has
  // to get past the act, not just one level up.
  act.videoTracks[0]!.clips = [testClip(0, 50, { nestedSequenceId: scene.id })];
  mainTrack(film).clips[0]!.nestedSequenceId = act.id;
  Object.assign(project.sequences, { [act.id]: act, [scene.id]: scene });
  const faded = mainTrack(film).clips[1]!;
  // One second, so the fade ends at frame 30.
  setFades(film, faded, { fadeIn: 1 });
  normalise(project);
  // As somebody did by hand in the advanced editor.
  const opacity = faded.effects.flatMap(({ params }) => (isAnimatedParam(params.opacity) ? params.opacity : []))[0]!;
  // Frame 45 is 1.5 seconds at 30 a second, the value that is expected at the end of the test.
  opacity.keyframes[1]!.time = 45;
  project.movri!.advancedEdited = true;
  // The project opens in the innermost sequence, as it was left.
  project.activeSequenceId = scene.id;
  open(project);
  const hint = page.getByText('This is "Scene", a part of "Film".');
  await expect.element(hint).toBeVisible();
  await page.getByRole('button', { name: 'Show the whole film' }).click();
  // The lane is compared with the film built above, so opening the nested part and returning
  // changed nothing on it.
  expect(lane()).toEqual(layout(mainTrack(film)));
  await expect.element(hint).not.toBeInTheDocument();
  // The fade that was moved by hand is read as 1.5 and wasn't put back to the 1 it was made with.
  expect(getFades(mainTrack(seqOf(simpleStore.get().project!)).clips[1]!).fadeIn).toBe(1.5);
});

test('a photo that has to be prepared is not called damaged before that, other files that give no picture are', async () => {
  const project = testFilm(100);
  // Length 0 is how these tests make a photo. It isn't decodable until it has been prepared.
  const photo = testItem(project, 'photo', { length: 0 });
  Object.assign(photo.media!, { path: '/media/photo.heic', decodable: false });
  addItem(project, photo);
  open(project);
  await expect.element(page.getByText(/^photo has to be prepared/)).toBeVisible();
  // ANSWERS gives no address for media, so a.mp4 shows no picture and counts as damaged. The photo
  // isn't among them.
  await expect.poll(() => damagedFiles.get().paths).toEqual(['/media/a.mp4']);
  // Frame 120 is behind the 100 frames of a, where the photo lies. It is then unread but not
  // damaged, and a.mp4 is off the list, since it isn't shown any more.
  simpleStore.set({ playhead: 120 });
  await expect.poll(() => unreadFiles.get().paths).toEqual(['/media/photo.heic']);
  await expect.poll(() => damagedFiles.get().paths).toEqual([]);
});

test('a file that was found is not called damaged while the picture still lacks it at its old place', async () => {
  // Everything under /media is missing, other paths are not. Moving the item to /new is thus the
  // same as finding its file.
  pretendMain({ ...ANSWERS, 'media:missing': (paths: string[]) => paths.filter((path) => path.startsWith('/media')) });
  open(testFilm(100));
  await expect.poll(() => [unreadFiles.get().paths, simpleStore.get().missing]).toEqual([['/media/a.mp4'], ['/media/a.mp4']]);
  // Collects whatever was on the list at any moment. Polling the list could miss an entry that
  // came and went between two looks.
  const told: string[] = [];
  onTestFinished(damagedFiles.subscribe(() => told.push(...damagedFiles.get().paths)));
  simpleStore.commit('Find', (draft) => { draft.items.a!.media!.path = '/new/a.mp4'; });
  // The new file gives no picture either, but it isn't missing, so it may be called damaged under
  // its new path.
  await expect.poll(() => damagedFiles.get().paths).toEqual(['/new/a.mp4']);
  expect(told).not.toContain('/media/a.mp4');
});

test('a film is back by itself once its disk is connected again, and none of its files is called damaged meanwhile', async () => {
  // One switch for both answers, as with a real disk: the paths are missing and can't be loaded,
  // or they are there and can.
  let isConnected = false;
  pretendMain({
    ...ANSWERS, 'media:missing': (paths: string[]) => (isConnected ? [] : paths),
    'media:url': () => addressOf(isConnected ? 'numbered.mp4' : 'gone.mp4'),
  });
  open(testFilm(100));
  const lacking = () => [unreadFiles.get().paths, simpleStore.get().missing];
  await expect.poll(lacking).toEqual([['/media/a.mp4'], ['/media/a.mp4']]);
  const told: string[] = [];
  onTestFinished(damagedFiles.subscribe(() => told.push(...damagedFiles.get().paths)));
  isConnected = true;
  // Nothing in the test tells the editor that the disk is back, it has to find out itself. Hence
  // the longer time limit.
  await expect.poll(lacking, { timeout: 10_000 }).toEqual([[], []]);
  expect(told).toEqual([]);
});

test('what is added to a locked lane leaves it alone and says why', () => {
  open(testFilm(100, 100));
  // Made with a commit, so its label can serve as a mark: while "Lock" is the last step that can
  // be undone, nothing was changed after it.
  simpleStore.commit('Lock', (draft) => { mainTrack(seqOf(draft)).locked = true; });
  const { items } = simpleStore.get().project!;
  expect(addToTimeline([items.a!])).toBe(false);
  expect(simpleStore.get()).toMatchObject({ undoLabel: 'Lock', toast: { text: 'This lane is locked. Unlock it first.' } });
});

test.each([
  ['split', splitAtPlayhead],
  ['delete', deleteSelection],
])('a %s that leaves the locked sound of a picture whole says so', (_, cut) => {
  for (const locked of [false, true]) {
    const film = testFilm(100, 100);
    // Without the lock there is nothing to explain, so the first round expects no message. That
    // keeps the second from passing with a message that is told in any case.
    voiceTrack(seqOf(film)).locked = locked;
    open(film);
    // The toast is cleared, so one from the round before can't be taken for an answer. Deleting
    // needs the selection, and splitting the playhead within the clip.
    simpleStore.set({ toast: null, selection: [mainTrack(seqOf(film)).clips[0]!.id], playhead: 50 });
    cut();
    expect(simpleStore.get().toast?.text).toBe(locked ? 'Only the picture was cut: the lane of its sound is locked.' : undefined);
  }
});

test('once files came in behind the film, Delete doesn\'t take what was selected before', () => {
  open(testFilm(100, 100));
  const project = simpleStore.get().project!;
  simpleStore.set({ selection: [mainTrack(seqOf(project)).clips[0]!.id] });
  // Adding has to clear the old selection. Otherwise Delete, pressed to get rid of what just came,
  // would take the first clip.
  addToTimeline([project.items.a!, project.items.b!]);
  expect(simpleStore.get().selection).toEqual([]);
});

test('the tour of first use ends with Escape, for good', async () => {
  open(newProject('Film', '16:9'), { onboardingDone: false });
  await expect.poll(dialog).toContain('1 of 3');
  await userEvent.keyboard('{Enter}');
  await expect.poll(dialog).toContain('2 of 3');
  await userEvent.keyboard('{Escape}');
  await expect.poll(dialog).toBe('');
  // Exactly one call: going on with Enter saves nothing, ending with Escape does. The saved
  // setting is what keeps the tour away at the next start.
  expect(main.payloads('settings:set')).toEqual([{ onboardingDone: true }]);
});

test('the tour goes on by itself once there are media, and leaves them and the player\'s buttons in sight', async () => {
  open(newProject('Film', '16:9'), { onboardingDone: false });
  await expect.poll(dialog).toContain('1 of 3');
  // Media coming in are the sign that the first step is done; no key is pressed here.
  simpleStore.commit('Import media', (draft) => { draft.items.a = testFilm(100).items.a!; });
  await expect.poll(dialog).toContain('2 of 3');
  const edges = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();
  // The callout has to lie right of the library, with a gap, and end above the play button, since
  // the step is about what it would otherwise cover. The first is polled, as the callout may still
  // be on its way.
  await expect.poll(() => edges('.mv-callout').left - edges('[aria-label="Library"]').right).toBeGreaterThan(0);
  expect(edges('.mv-callout').bottom).toBeLessThanOrEqual(edges('.player-play').top);
});

test('going back asks about unsaved changes; given up, their recovery copy goes too', async () => {
  open(testFilm(100));
  simpleStore.set({ playhead: 50 });
  // The "s" splits the clip and makes the film differ from its file, then Alt and the left arrow
  // go back.
  await userEvent.keyboard('s{Alt>}{ArrowLeft}{/Alt}');
  await expect.poll(dialog).toContain('Save changes before you go back?');
  expect(dialog()).not.toContain('gone for good');
  // Takes the film's file away while the question is open. Its words must follow, as a film
  // without a file is lost when it isn't saved.
  simpleStore.set({ path: null });
  await expect.poll(dialog).toContain('gone for good');
  await userEvent.keyboard('{Escape}');
  expect(filmLength(film())).toBe(100);
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}');
  await page.getByRole('button', { name: 'Don’t save' }).click();
  await expect.poll(() => simpleStore.get().screen).toBe('home');
  // Not saving must also throw away the recovery copy, or the given-up changes would be offered
  // again. No save may have been asked for.
  expect([main.payloads('project:discardAutosave').length, main.payloads('project:save')]).toEqual([1, []]);
});

test('whoever goes back while files are imported has them in the film, unless they stop that', async () => {
  // Set when the files are asked for. read() then gives the answer, so the import lasts as long as
  // the test wants.
  let read = () => {};
  main = pretendMain({ ...ANSWERS, 'media:expand': (paths: string[]) => new Promise((done) => { read = () => done(paths); }), 'media:fingerprint': () => [null], 'media:url': addressOf });
  const back = page.getByRole('button', { name: 'Back to projects' });
  open(testFilm(100));
  // The questions about leaving are shown by this component, which isn't part of what open()
  // renders.
  show(<Questions />);
  void importPaths(['/voice.webm']);
  expect(unfinishedWork()).toMatchObject({ imports: true });
  await back.click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(simpleStore.get().screen).toBe('editor');
  await back.click();
  await expect.poll(dialog).toContain('Files are still being imported');
  // Nobody presses anything in the first question: once the import ends it goes away by itself,
  // and the next one about saving follows, as the film now has a new file.
  read();
  await expect.poll(dialog).toContain('Save changes before you go back?');
  expect(Object.values(simpleStore.get().project!.items).map(({ name }) => name)).toContain('voice.webm');
  await page.getByRole('button', { name: 'Cancel' }).click();

  // The promise is kept to see what a stopped import gives back.
  const stopped = importPaths(['/other.webm']);
  await back.click();
  await page.getByRole('button', { name: 'Stop that and go on' }).click();
  expect(unfinishedWork()).not.toHaveProperty('imports');
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The answer arrives after the import was stopped. It must come to nothing: an empty result, and
  // still the same editor.
  read();
  expect([await stopped, simpleStore.get().screen]).toEqual([[], 'editor']);
});

test('whoever leaves while a large film is still being saved isn’t asked whether to save it', async () => {
  open(testFilm(100));
  // Saving takes half a second, far longer than the keys below, so going back falls in the middle
  // of it.
  main = pretendMain({ ...ANSWERS, 'project:save': () => new Promise((saved) => { setTimeout(saved, 500, {}); }) });
  simpleStore.set({ playhead: 50 });
  await userEvent.keyboard('s{Control>}s{/Control}{Alt>}{ArrowLeft}{/Alt}');
  const asked: string[] = [];
  // Each look also notes the text of an open dialog. An empty text at the end means that no
  // question was seen on the way home, and one save that going back waited for the running one and
  // began none of its own.
  await expect.poll(() => {
    asked.push(dialog());
    return simpleStore.get().screen;
  }).toBe('home');
  expect([asked.join(''), main.payloads('project:save').length]).toEqual(['', 1]);
});

test('the timeline grows with its lanes, and the panels are pulled from the size that they have', async () => {
  await page.viewport(1024, 720);
  open(testFilm(100, 100));
  const before = heightOf('.timeline');
  // Takes the second clip off the main lane onto one of its own, so the timeline has a lane more
  // to show.
  simpleStore.commit('Lift', (draft) => toOverlay(draft, clipId(1)));
  await expect.poll(() => heightOf('.timeline')).toBeGreaterThan(before);
  // Noted after the growth: this is the size that the panels have on the screen, not one that
  // anybody has set.
  const shown = [heightOf('.timeline'), document.querySelector<HTMLElement>('.editor-work > *')!.offsetWidth];
  for (const name of ['Height of the timeline', 'Width of the library']) {
    const grip = pointOn(document.querySelector(`[aria-label="${name}"]`));
    // Ten to the right and ten up with both grips. The timeline takes the way up and the library
    // the way to the right, so each is 10 larger. A drag that started from a stored size would
    // jump first.
    await drag(grip, { x: grip.x + 10, y: grip.y - 10 });
  }
  await expect.poll(() => [heightOf('.timeline'), document.querySelector<HTMLElement>('.editor-work > *')!.offsetWidth])
    .toEqual(shown.map((size) => size + 10));
});

test('a running export shows how far it is, can be cancelled beside the open project, and ends in a green word', async () => {
  open(testFilm(100));
  let isCancelled = false;
  const job = {
    id: 'x', name: 'Trip.mp4', target: '/v/Trip.mp4', preset: 'Web page', started: 0, frame: 30, total: 100, fps: 60, state: 'running' as const,
    // Just sets a mark. The job stays "running" until the test changes its state, so the dialog
    // can be watched after the press.
    cancel: () => { isCancelled = true; },
  };
  simpleStore.set({ exports: [job] });
  await page.getByRole('button', { name: 'Exporting Trip.mp4, 30%' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect([isCancelled, simpleStore.get().screen]).toEqual([true, 'editor']);
  await userEvent.keyboard('{Escape}');
  simpleStore.updateExport('x', { state: 'done' });
  const done = page.getByRole('button', { name: 'Trip.mp4: done' });
  await done.click();
  await userEvent.keyboard('{Escape}');
  // The green word is there until somebody has looked at it. Opening and closing it is enough to
  // make it go.
  await expect.poll(() => done.elements()).toEqual([]);
  // Leaves no export behind for the tests that follow.
  simpleStore.set({ exports: [] });
});

test('of several exports, the one that ended last is told', async () => {
  open(testFilm(100));
  const job = { target: '', preset: '', started: 0, frame: 0, total: 100, fps: 60, state: 'running' as const };
  simpleStore.set({ exports: [{ ...job, id: 'sound', name: 'Trip.mp3' }, { ...job, id: 'film', name: 'Trip.mp4' }] });
  simpleStore.updateExport('sound', { state: 'done', finished: 1 });
  // A running export goes before one that has ended, so the sound's "done" isn't shown yet.
  await expect.element(page.getByRole('button', { name: 'Exporting Trip.mp4, 0%' })).toBeVisible();
  // Now both have ended, and the higher `finished` decides: 2 for the film against 1 for the
  // sound. Once it has been looked at, the older one doesn't come up in its place.
  simpleStore.updateExport('film', { state: 'failed', finished: 2 });
  await page.getByRole('button', { name: 'Trip.mp4: failed' }).click();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.querySelector('.editor-export')).toBeNull();
  simpleStore.set({ exports: [] });
});

test('the voice-over bar says what to do without a microphone, and notices one that is plugged in', async () => {
  const devices = navigator.mediaDevices;
  // The pretended browser reads this array each time, so a microphone is plugged in by pushing an
  // entry.
  const found: MediaDeviceInfo[] = [];
  // An audio graph gives a real stream that carries silence, so no device or permission is needed.
  const { stream } = new AudioContext().createMediaStreamDestination();
  vi.spyOn(devices, 'enumerateDevices').mockImplementation(async () => found);
  vi.spyOn(devices, 'getUserMedia').mockImplementation(() => (found.length ? Promise.resolve(stream) : Promise.reject(new Error('none'))));
  open(testFilm(100));
  await page.getByRole('button', { name: 'Voice-over' }).click();
  await expect.element(page.getByRole('button', { name: 'Look again' })).toBeVisible();
  found.push({ kind: 'audioinput', deviceId: 'usb', label: 'USB microphone' } as MediaDeviceInfo);
  // Browsers send this event when a device comes or goes; here it has to be sent by hand, after
  // the list has changed.
  devices.dispatchEvent(new Event('devicechange'));
  await expect.element(page.getByRole('button', { name: 'Record', exact: true })).toBeEnabled();
  vi.restoreAllMocks();
});

/**
 * Puts one silent microphone into the browser for the tests below. The spies hold until
 * vi.restoreAllMocks(), which each test that calls this has as its last line.
 */
function pretendMicrophone(): void {
  const { stream } = new AudioContext().createMediaStreamDestination();
  const devices = [{ kind: 'audioinput', deviceId: 'usb', label: 'USB microphone' } as MediaDeviceInfo];
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices);
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
}

test('Enter leads from a cut to its transition, and from there to those that it can have', async () => {
  open(testFilm(100, 100));
  await userEvent.keyboard('{Tab}');
  // The focus is put on the cut directly, so the test doesn't depend on how many stops lie before
  // it. From here on Enter alone leads the way: to the button, to the list, and to a transition at
  // frame 100, where the two clips meet.
  document.querySelector<HTMLElement>('[data-cut]')!.focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement?.textContent).toBe('Pick a transition');
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement?.ariaLabel).toBe('Transitions');
  await userEvent.keyboard('{Enter}');
  expect(mainTrack(film()).transitions).toMatchObject([{ cutAt: 100 }]);
});

test('Enter leads from a clip to its settings, past the clips between them, and Escape back', async () => {
  open(testFilm(100, 100, 100));
  // The third clip is used because others lie between it and the inspector in the order of Tab.
  // Enter has to skip them.
  simpleStore.set({ selection: [clipId(2)] });
  const tab = page.getByRole('complementary', { name: 'Inspector' }).getByRole('radio', { name: 'Edit' });
  await expect.element(tab).toBeVisible();
  document.querySelector<HTMLElement>(`[data-clip="${clipId(2)}"]`)!.focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(tab).toHaveFocus();
  // Tab goes on to another setting first, so Escape is tested from within the inspector and not
  // just from where Enter landed.
  await userEvent.keyboard('{Tab}{Escape}');
  expect(document.activeElement).toBe(document.querySelector(`[data-clip="${clipId(2)}"]`));
  expect(simpleStore.get().selection).toEqual([clipId(2)]);
  // The first Escape just led back to the clip; the second one lets go of it.
  await userEvent.keyboard('{Escape}');
  expect(simpleStore.get().selection).toEqual([]);
  // Whoever used the settings with the mouse was never away from the film.
  simpleStore.set({ selection: [clipId(2)] });
  await tab.click();
  await userEvent.keyboard('{Escape}');
  expect(simpleStore.get().selection).toEqual([]);
});

test('in full screen no key reaches what lies below, and leaving it leads back', async () => {
  pretendMain({ ...ANSWERS, 'sx:window.setFullScreen': () => null });
  open(testFilm(100));
  const hide = page.getByRole('button', { name: 'Hide Text' });
  await expect.element(hide).toBeVisible();
  // By keyboard: after the mouse, a button lets go of the film's keys.
  await userEvent.keyboard('{Tab}');
  (hide.element() as HTMLElement).focus();
  await userEvent.keyboard('f');
  await expect.poll(() => document.querySelector('.editor-full')).not.toBeNull();
  // Buttons below must be out of reach for Tab too, so the focus stays on the page itself.
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(document.body);
  // Kept as the object, not as a copy: the store replaces a film that is changed, so being the
  // same object proves that nothing was committed.
  const before = film();
  // A selected clip and a playhead inside it, so that splitting, deleting, cutting and duplicating
  // would all have something to act on.
  simpleStore.set({ selection: [clipId(0)], playhead: 50 });
  const saving = vi.spyOn(simpleStore, 'save').mockResolvedValue(true);
  await userEvent.keyboard('st{Delete}{Control>}dxs{/Control}{End}');
  // Of these keys, saving and End come through: one call to save, and frame 99, the last of 100.
  // The film itself is untouched.
  expect([film() === before, simpleStore.get().playhead, saving.mock.calls.length]).toEqual([true, 99, 1]);
  saving.mockRestore();
  await userEvent.keyboard('{Escape}');
  await expect.element(hide).toHaveFocus();
});

test.each(['16:9', '9:16', '1:1'] as const)('a film of the shape %s is seen whole in full screen', async (shape) => {
  pretendMain({ ...ANSWERS, 'sx:window.setFullScreen': () => null });
  await page.viewport(1024, 600);
  const project = testFilm(100);
  const { frameWidth, frameHeight } = SHAPES[shape];
  setShape(project, frameWidth, frameHeight, shape);
  open(project);
  await userEvent.keyboard('f');
  // Until the canvas is there, width and height are undefined and the result is NaN, which matches
  // nothing, so polling goes on. The ratio is compared in hundredths: 178 for 16:9, 56 for 9:16.
  await expect.poll(() => {
    const { width, height } = document.querySelector<HTMLCanvasElement>('.editor-full > canvas') ?? {};
    return Math.round(100 * width! / height!);
  }).toBe(Math.round(100 * frameWidth / frameHeight));
  // The box fills the window of 1024 by 600 for any shape, so it can't show whether the picture is
  // whole. That is why the canvas's own width and height were compared above.
  const { x, y, width, height } = document.querySelector('.editor-full > canvas')!.getBoundingClientRect();
  expect([x, y, width, height]).toEqual([0, 0, 1024, 600]);
});

// Three ways out that must all end the recording and keep it. The last isn't awaited, since it may
// stay open on a question that nobody answers here.
test.each<[string, () => unknown]>([
  ['closes the window', () => editorInFront().journalNow()],
  ['goes back to the projects', () => page.getByRole('button', { name: 'Back to projects' }).click()],
  ['opens another film', () => void editorInFront().mayLeave()],
])('whoever %s in the middle of a sentence is asked first, and what was said is in the film', async (_, leave) => {
  pretendMain({
    ...ANSWERS, 'project:autosave': () => null, 'voice:save': () => 'voice.webm', 'media:url': addressOf, 'media:expand': (paths: string[]) => paths, 'media:fingerprint': () => [null],
  });
  pretendMicrophone();
  // At 30 frames a second this lasts 100 seconds, so the film doesn't end while somebody speaks.
  open(testFilm(3000));
  await page.getByRole('button', { name: 'Voice-over' }).click();
  // A film that was just opened has nothing to lose. The recording alone, before any clip exists,
  // must change that.
  expect(unfinishedWork()).toBeNull();
  await page.getByRole('button', { name: 'Record', exact: true }).click();
  await expect.poll(unfinishedWork).toMatchObject({ unsaved: true });
  await leave();
  await expect.poll(() => film().audioTracks.flatMap(({ clips }) => clips.map(({ name }) => name))).toContain('Voice-over 1');
  // The clip is in the film but not in its file, so there is still something to save.
  expect(unfinishedWork()).toMatchObject({ unsaved: true });
  vi.restoreAllMocks();
});

test('a film that plays falls silent before the screen is recorded, and the window isn’t closed on a recording without a question', async () => {
  // Notes whether the film was playing at the moment the recording was started. A look afterwards
  // couldn't tell which came first.
  const playing: boolean[] = [];
  const main = pretendMain({
    ...ANSWERS, 'rec:sources': () => ({ monitors: [{ index: 0, name: 'DP-1', left: 0, top: 0, width: 640, height: 360, primary: true }], microphones: [] }),
    'rec:start': () => { playing.push(simpleStore.get().playing); },
  });
  open(testFilm(3000));
  await page.getByRole('button', { name: 'Play (Space)' }).click();
  await expect.poll(() => simpleStore.get().playing).toBe(true);
  await page.getByRole('button', { name: 'Record the screen…' }).first().click();
  await page.getByRole('button', { name: 'Start recording' }).click();
  await expect.poll(() => playing).toEqual([false]);
  expect(unfinishedWork()).toMatchObject({ recording: true });
  // The main process reports the end of the recording; until then the window counts as busy.
  main.tell('notify:recorded', {});
  await expect.poll(unfinishedWork).toBeNull();
});

test('what was said before a laptop was closed is in the film when it opens again', async () => {
  pretendMain({
    ...ANSWERS, 'project:autosave': () => null, 'voice:save': () => 'voice.webm', 'media:url': addressOf, 'media:expand': (paths: string[]) => paths, 'media:fingerprint': () => [null],
  });
  pretendMicrophone();
  open(testFilm(3000));
  await page.getByRole('button', { name: 'Voice-over' }).click();
  await page.getByRole('button', { name: 'Record', exact: true }).click();
  await expect.element(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible();
  // Bound before the spy is set, because the pretended clock calls it. Through performance.now it
  // would call itself without end.
  const now = performance.now.bind(performance);
  // The clock leaps ahead by 3,600,000 ms, an hour, as it does after sleep. No Stop is pressed:
  // the recording has to notice the gap and bring in what it has.
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 3_600_000);
  await expect.poll(() => film().audioTracks.flatMap(({ clips }) => clips.map(({ name }) => name))).toContain('Voice-over 1');
  vi.restoreAllMocks();
});

test('what is said over a film that was just watched to its end lies at its start, where the film begins anew, once', async () => {
  pretendMicrophone();
  const said = pretendMain({
    ...ANSWERS, 'voice:save': () => '/voice.webm', 'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('voice.webm'),
    'media:fingerprints': () => [null],
  });
  open(testFilm(3000));
  // The last frame, where a film rests after it was watched. Recording starts the film from 0, and
  // the clip must lie there and not at 2999.
  simpleStore.set({ playhead: 2999 });
  await page.getByRole('button', { name: 'Voice-over' }).click();
  // Double-clicks on both buttons: the second click must neither end the take that just began nor
  // begin another. One saved file and no Stop button show it.
  await page.getByRole('button', { name: 'Record', exact: true }).dblClick();
  await page.getByRole('button', { name: 'Stop', exact: true }).dblClick();
  const recordings = () => film().audioTracks.flatMap(({ clips }) => clips.filter(({ name }) => name === 'Voice-over 1'));
  await expect.poll(() => recordings().map(({ start }) => start)).toEqual([0]);
  expect(said.payloads('voice:save')).toHaveLength(1);
  expect(page.getByRole('button', { name: 'Stop', exact: true }).query()).toBeNull();
  vi.restoreAllMocks();
});

test('what is said lies where it was said, however long the screen takes before the film moves', async () => {
  pretendMicrophone();
  pretendMain({ ...ANSWERS, 'voice:save': () => '/voice.webm' });
  // No editor is rendered here. The recorder is used by itself, and the test moves the playhead as
  // the player would.
  simpleStore.open(testFilm(3000), '/films/film.movrivid');
  const recording = recordVoice(await navigator.mediaDevices.getUserMedia({ audio: true }));
  const begun = performance.now();
  // Keeps the page busy on purpose for 400 ms. A timer would leave it free, and then nothing would
  // be late.
  while (performance.now() < begun + 400);
  await new Promise((resolve) => { setTimeout(resolve, 50); });
  simpleStore.set({ playhead: 3 });
  // Frame 3 is 100 ms at 30 frames a second, so the film began to move that long before the
  // playhead was seen there.
  const moved = performance.now() - 100;
  // The lead is the time that was recorded before the film moved: about 450 ms minus 100, so 0.35
  // seconds. One digit allows for 50 ms either way.
  expect((await recording.stop()).lead).toBeCloseTo((moved - begun) / 1000, 1);
  vi.restoreAllMocks();
});

test('what was said while the disk was full comes into the film once there is room', async () => {
  pretendMicrophone();
  let isFull = true;
  pretendMain({
    ...ANSWERS, 'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('voice.webm'), 'media:fingerprints': () => [null],
    'voice:save': () => {
      // Saving fails as often as it is tried, until the test makes room.
      if (isFull) throw new Error('The disk is full.');
      return '/voice.webm';
    },
  });
  simpleStore.open(testFilm(3000), '/films/film.movrivid');
  show(<AppAround settings={SETTINGS}><SimpleEditor onUpdates={() => undefined} /><Questions /></AppAround>);
  await page.getByRole('button', { name: 'Voice-over' }).click();
  await page.getByRole('button', { name: 'Record', exact: true }).click();
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  // A closed question is asked again.
  for (const key of ['{Escape}', '{Enter}']) {
    await expect.poll(dialog).toContain('The disk is full.');
    await userEvent.keyboard(key);
  }
  await expect.poll(dialog).toContain('The disk is full.');
  isFull = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.poll(() => film().audioTracks.flatMap(({ clips }) => clips.map(({ name }) => name))).toContain('Voice-over 1');
  vi.restoreAllMocks();
});

test('the next take can begin as soon as the last one is in the film, and no press before is lost without a sign', async () => {
  pretendMicrophone();
  let save = (_path: string) => {};
  // Saving stays open until the test calls save(), so the time between two takes can be looked at.
  const saved = new Promise<string>((resolve) => { save = resolve; });
  pretendMain({
    ...ANSWERS, 'media:expand': (paths: string[]) => paths, 'media:url': () => addressOf('voice.webm'), 'media:fingerprints': () => [null], 'voice:save': () => saved,
  });
  open(testFilm(3000));
  await page.getByRole('button', { name: 'Voice-over' }).click();
  const record = page.getByRole('button', { name: 'Record', exact: true });
  await record.click();
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.element(record).toBeDisabled();
  save('/voice.webm');
  await expect.element(record).toBeEnabled();
  // Checked without polling: the moment the button can be pressed, the clip has to be in the film
  // already.
  expect(film().audioTracks.flatMap(({ clips }) => clips.map(({ name }) => name))).toContain('Voice-over 1');
  vi.restoreAllMocks();
});

test.each(['[data-clip]', '[data-cut]'])('a film that plays stops when a hand takes %s, whose edge the player then shows', async (taken) => {
  open(testFilm(1000, 1000));
  await userEvent.keyboard(' ');
  expect(simpleStore.get().playing).toBe(true);
  // A plain click is enough to take a clip or a cut. The film stops, or the playhead would run
  // away from the edge that is to be shown.
  await userEvent.click(document.querySelector(taken)!);
  expect(simpleStore.get().playing).toBe(false);
});

test('Space at the film\'s end stops a recording that goes on there', async () => {
  pretendMicrophone();
  open(testFilm(100));
  // Ten frames before the end, a third of a second, so the film soon stops while the recording
  // goes on.
  simpleStore.set({ playhead: 90 });
  await page.getByRole('button', { name: 'Voice-over' }).click();
  const record = page.getByRole('button', { name: 'Record', exact: true });
  await record.click();
  await expect.poll(() => simpleStore.get()).toMatchObject({ playing: false, playhead: 99 });
  // The film stands still at 99, but the button hasn't turned back into "Record": somebody is
  // still speaking.
  expect(record.query()).toBeNull();
  // Space usually plays. While a recording goes on it has to end that, and not start the film
  // anew.
  await userEvent.keyboard(' ');
  await expect.element(record).toBeVisible();
  expect(simpleStore.get().playing).toBe(false);
  vi.restoreAllMocks();
});

test('whoever finds one lost film finds those of its folder, and of other cards only the very same', async () => {
  // Two cards with files of the same names. In `there`, the second value is the fingerprint of the
  // file on the disk, and an item's own fingerprint is its path.
  const lost = ['/card 1/0001.mp4', '/card 1/0002.mp4', '/card 2/0001.mp4', '/card 2/0003.mp4', '/card 2/0004.mp4'];
  // Of the first card's, the film shows only some. One was trimmed.
  const there = new Map([['/disk/0001.mp4', lost[0]!], ['/disk/0002.mp4', 'trimmed'], ['/disk/0003.mp4', '/card 1/0003.mp4'], ['/disk/0004.mp4', lost[4]!]]);
  main = pretendMain({
    ...ANSWERS, 'dialog:locate': () => '/disk/0001.mp4', 'media:fingerprint': (paths: string[]) => paths.map((path) => there.get(path) ?? null),
    'sx:media.probe': ([path]: [string]) => ({ ...testItem(newProject('', '16:9'), path).media!, path, startTimecode: '01:00:00:00' }),
    'media:url': () => addressOf('numbered.mp4'),
  });
  const project = testFilm();
  // The path serves as id, as path and as fingerprint, so the expectations below can look items up
  // by it.
  for (const path of lost) Object.assign(testItem(project, path).media!, { path, fingerprint: path });
  // As in a timeline from elsewhere that counts by timecode.
  const { media, ...unseen } = testItem(project, 'unseen');
  // An item for the same file as the second lost one, without a picture size or length, and with a
  // timecode that starts at zero.
  project.items.unseen = { ...unseen, offline: true, media: { ...media!, path: '/card 1/0002.mp4', durationSeconds: 0, startTimecode: '00:00:00:00', video: undefined } };
  // 108,030 is an hour at 30 frames a second, 108,000, and 30 frames more. The file that is found
  // starts at 01:00:00:00, so the clip must begin at frame 30 of it.
  mainTrack(seqOf(project)).clips = [testClip(0, 10, { itemId: 'unseen', inPoint: 108_030 })];
  // The dialog is shown without an editor around it, so nobody looks for missing files and the
  // test enters them itself.
  simpleStore.open(project, '/films/film.movrivid');
  simpleStore.set({ missing: lost });
  show(<FindMissingDialog open onClose={() => undefined} />);
  await page.getByRole('button', { name: 'Find…' }).first().click();
  // The pick settles 0001 of card 1. From the same card 0002 is taken by its name, though its
  // content differs. Of card 2, only 0004 has the very same fingerprint; 0001 and 0003 on the disk
  // are files of card 1 and must not be taken for them.
  await expect.poll(() => simpleStore.get().missing).toEqual(['/card 2/0001.mp4', '/card 2/0003.mp4']);
  expect(lost.map((path) => simpleStore.get().project!.items[path]!.media!.path))
    .toEqual(['/disk/0001.mp4', '/disk/0002.mp4', '/card 2/0001.mp4', '/card 2/0003.mp4', '/disk/0004.mp4']);
  // The item gets the fingerprint of the file that is there now, since the old one would make it
  // look changed.
  expect(simpleStore.get().project!.items[lost[1]!]!.media!.fingerprint).toBe('trimmed');
  expect([simpleStore.get().project!.items.unseen!.media!.video?.height, mainTrack(film()).clips[0]!.inPoint]).toEqual([1080, 30]);
  // What the advanced editor has rendered with the very same files stays.
  expect([...formerPlaces()]).toEqual([['/disk/0001.mp4', lost[0]], ['/disk/0004.mp4', lost[4]]]);
});

test('a file that is found and ends before its clip is told', async () => {
  main = pretendMain({
    ...ANSWERS, 'dialog:locate': () => '/week 2/a.mp4', 'media:fingerprint': (paths: string[]) => paths.map(() => 'another'),
    'sx:media.probe': ([path]: [string]) => ({ ...testItem(newProject('', '16:9'), path, { length: 50 }).media!, path }),
    'media:url': () => addressOf('numbered.mp4'),
  });
  const project = newProject('Film', '16:9');
  const item = testItem(project, '/week 1/a.mp4', { length: 100 });
  Object.assign(item.media!, { path: '/week 1/a.mp4', fingerprint: 'first' });
  // The clip is made from the first file and is 100 frames long. The file that is found has 50, so
  // half of the clip has nothing to show.
  addItem(project, item);
  simpleStore.open(project, '/films/film.movrivid');
  simpleStore.set({ missing: ['/week 1/a.mp4'] });
  show(<FindMissingDialog open onClose={() => undefined} />);
  await page.getByRole('button', { name: 'Find…' }).click();
  await expect.poll(() => simpleStore.get().toast?.text).toBe('The new file is shorter: some clips go on after its end.');
});

test('a logo that a title has lost is told, and found like other files', async () => {
  // The old logo isn't in the set, so it is missing, and the new one is there as soon as it has
  // been picked.
  const there = new Set(['/media/a.mp4', '/new/Logo.svg']);
  pretendMain({
    ...ANSWERS, 'media:missing': (paths: string[]) => paths.filter((path) => !there.has(path)), 'dialog:locate': () => '/new/Logo.svg',
    'media:fingerprint': (paths: string[]) => paths.map(() => null), 'media:url': () => addressOf('clear.webm'),
  });
  const project = testFilm(100);
  const title = addText(project, 'title-clean', 0, 60, 'Summit');
  // The file is named in the title's own document and not among the project's items. The search
  // for missing files has to look there too.
  textDoc(project, title)!.layers.push(createLayer('file', { filePath: '/old/Logo.svg' }));
  open(project);
  await expect.poll(() => simpleStore.get().missing).toEqual(['/old/Logo.svg']);
  show(<FindMissingDialog open onClose={() => undefined} />);
  await page.getByRole('button', { name: 'Find…' }).click();
  // Taking the path off the list isn't enough: the layer itself has to point to the new file.
  await expect.poll(() => [simpleStore.get().missing, pictureFiles(textDoc(simpleStore.get().project!, title)!)]).toEqual([[], ['/new/Logo.svg']]);
});

test('a mask stays on a photo, whose size the project did not know, when the film gets another shape', async () => {
  // A photo of 3 to 2, a shape that fits neither of the two frames, so there are borders in both.
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 });
  pretendMain({ ...ANSWERS, 'media:url': () => canvas.toDataURL() });
  const project = newProject('Film', '16:9');
  // Fitted into 16:9 the photo is as high as the frame and 0.84375 of its width, with 0.078125
  // free at each side. A fifth of the photo is thus at 0.078125 + 0.2 × 0.84375 = 0.246875 of the
  // frame, and four fifths are at 0.753125.
  const [photo] = addItem(project, testItem(project, 'photo', { length: 0 }));
  // A fifth and four fifths of the photo.
  photo!.effects.push({ ...newEffect('gaussian-blur'), masks: [createMask('rectangle', [[0.246875, 0.2], [0.753125, 0.8]])] });
  open(project);
  await expect.poll(() => simpleStore.get().project!.items.photo!.media!.video!.width).toBe(30);
  // Finding out the size is no change by the user: there is nothing to save and nothing to undo.
  expect(simpleStore.get()).toMatchObject({ dirty: false, undoLabel: undefined });
  simpleStore.commit('Change shape', (draft) => setShape(draft, 1080, 1920, '9:16'));
  // In 9:16 the photo takes the whole width and 0.375 of the height, with 0.3125 free above. The
  // mask's top is then at 0.3125 + 0.2 × 0.375 = 0.3875 and its bottom at 0.6125. The last digits
  // may differ, as these are sums of fractions.
  expect(mainTrack(film()).clips[0]!.effects.at(-1)!.masks![0]!.points.flat()).toEqual([0.2, 0.3875, 0.8, 0.6125].map((place) => expect.closeTo(place, 6)));
});

test('how pictures sit in another frame is asked once, also after a clip was set by hand', async () => {
  open(testFilm(100));
  const shape = page.getByRole('combobox', { name: 'Video shape' });
  await userEvent.selectOptions(shape, '9:16 Vertical');
  await page.getByRole('button', { name: 'Fill the frame' }).click();
  await expect.poll(() => mainTrack(film()).clips[0]!.frameScaling).toBe('fill-frame');
  // One clip now differs from the answer that was given. This must not be taken for a film that
  // has no answer yet.
  simpleStore.commit('Fit', (draft) => setClipFit(mainTrack(seqOf(draft)).clips[0]!, 'fit'));
  await userEvent.selectOptions(shape, '1:1 Square');
  // No button is pressed after the second choice. The frame turns square all the same, so no
  // question stood in the way.
  await expect.poll(() => film().settings.frameWidth).toBe(film().settings.frameHeight);
});
