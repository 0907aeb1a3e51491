/*
 * Drives the whole program through its page, moves films between the Simple and the Advanced
 * editor, and judges by the page and by the files on disk. A shell script named zenity takes the
 * place of the dialogs: a test writes the answer first, then does what opens the dialog, and can
 * read in a log what was asked. Each test begins with fresh films A and B, while other files in
 * the home folder stay until the last test is done.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { setFx } from '../renderer/model/simple/fx';
import { mainTrack, seqOf } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { testFilm } from '../renderer/model/simple/testFilm';
import { addText } from '../renderer/model/simple/titles/simpleText';
import { setTransition } from '../renderer/model/simple/transitions';
import { clipEnd } from '../renderer/model/timeline/lookup';
import type { Project } from '../src/core/model/project';
import { createProject } from '../src/core/model/project';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** One film in two editors: nothing is lost, and nothing lands in another film's file. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-advanced-'));
const at = (name: string) => path.join(home, name);
/**
 * The home folder comes first in PATH, so its zenity is found before an installed one.
 */
const options = { settings: { onboardingDone: true, autosaveSeconds: 10 }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } };

/** What the next dialogs answer: a chosen file, or the button that is pressed. */
const answerWith = (answer: string) => writeFileSync(at('answer'), answer);
const textOf = (name: string) => readFileSync(at(name), 'utf8');

beforeAll(() => {
  mkdirSync(at('Videos'));
  // The first button is the accepting one. Once the question is known, the test may already write down the next answer.
  writeFileSync(at('zenity'), `#!/bin/sh
answer=$(cat '${home}/answer')
echo "$*" >> '${home}/asked'
echo "$answer"
case "$*" in *--question*) [ "$answer" = Save ];; esac
`);
  // It must be executable to be started by its name. To a question it exits with 0 only if the
  // answer is Save; with Cancel or Don't Save it prints the words and exits with 1. Dialogs
  // without --question match no case and exit with 0.
  chmodSync(at('zenity'), 0o755);
  // Both hold the same bytes, so one import can be told from another only by its name.
  for (const name of ['one.png', 'two.png']) writeFileSync(at(name), Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'));
});
// The tests save into these films, so each one starts from new text. Files saved under other
// names, such as C.corvel, are not cleared in between.
beforeEach(() => {
  writeFileSync(at('A.movrivid'), toText(newProject('A', '16:9'), '1.0.0'));
  writeFileSync(at('B.corvel'), toText(createProject('B'), '1.0.0'));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const inMode = ({ page }: Program, name: 'Simple' | 'Advanced') => page.getByRole('radio', { name, checked: true }).waitFor();
async function mode(program: Program, name: 'Simple' | 'Advanced'): Promise<void> {
  await program.page.getByRole('radio', { name, exact: true }).click();
  await inMode(program, name);
}
const back = ({ page }: Program) => page.getByRole('button', { name: /^Back to projects/ }).click();
const atHome = ({ page }: Program) => page.getByRole('button', { name: 'Create project' }).waitFor();
/**
 * More than one notice may hold the text, and waiting on several matches at once would fail, hence
 * the first.
 */
const status = ({ page }: Program, text: string | RegExp) => page.getByRole('status').getByText(text).first().waitFor();

/** Chooses from the File menu, by the names on the way. */
async function menu({ page }: Program, ...path: string[]): Promise<void> {
  // For New and Project… the clicks are File, New, Project…. Here path is the list of names and
  // hides the module.
  for (const name of ['File', ...path]) await page.getByRole('menuitem', { name, exact: true }).click();
}

async function importPhoto(program: Program, photo: string): Promise<void> {
  // Must be written before the shortcut, since the script reads it as soon as the dialog opens.
  answerWith(at(photo));
  await program.page.keyboard.press('Control+i');
  // The notice of an import before may still be there.
  await program.page.getByText(photo, { exact: true }).first().waitFor();
  await status(program, 'Imported 1 item');
}

test('a film that was open before keeps its file, whatever took its place in the advanced editor', async () => {
  const program = await startProgram({ ...options, args: [at('A.movrivid')] });
  const before = textOf('A.movrivid');
  // Each row has the film that should be open afterwards, the way to it, and the file that must
  // then receive the photo. Without a file there is none to look into.
  const films: [name: string, open: () => Promise<void>, file?: string][] = [
    ['B', async () => {
      answerWith(at('B.corvel'));
      await menu(program, 'Open Project…');
    }, 'B.corvel'],
    ['Untitled Project', async () => {
      await menu(program, 'New', 'Project…');
      await program.page.getByRole('button', { name: 'Create', exact: true }).click();
    }],
    ['Untitled Project', () => menu(program, 'Close Project')],
    ['C', async () => {
      answerWith(at('C'));
      await program.page.keyboard.press('Control+Shift+s');
    }, 'C.corvel'],
  ];
  // A plain string would be sought anywhere and in either case, so C would be found in Untitled
  // Project.
  const isOpen = (name: string) => program.page.locator('.advanced-project', { hasText: new RegExp(`^${name}`) }).waitFor();
  for (const [name, open, file] of films) {
    await mode(program, 'Advanced');
    await isOpen('A');
    await open();
    await isOpen(name);
    await importPhoto(program, 'two.png');
    await back(program);
    await atHome(program);
    // Only when the photo has reached the other film's file has a save taken place, so the
    // comparison with A below doesn't come too early.
    if (file) await until(() => textOf(file).includes('two.png'), file);
    expect(textOf('A.movrivid'), name).toBe(before);
    await program.startAgain([at('A.movrivid')]);
  }
});

/**
 * Before the first recovery copy the folder may be missing, which counts as no copies.
 */
const copies = ({ userData }: Program) => {
  const folder = path.join(userData, 'autosave');
  return existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.movrivid')) : [];
};

test('a project remembers its editor, and unsaved work of it comes back there after a crash', async () => {
  const program = await startProgram({ ...options, settings: { ...options.settings, mode: 'advanced' } });
  await program.page.getByRole('button', { name: 'Create project' }).click();
  await inMode(program, 'Advanced');
  // A second start hands its files to the editor in front.
  await program.startAgain([at('one.png')]);
  await status(program, 'Imported 1 item');
  // A crash before this copy exists would leave nothing to recover.
  await until(() => copies(program).length > 0, 'the recovery copy');
  await program.crash();

  await program.start();
  await program.page.getByRole('button', { name: 'Recover' }).click();
  await inMode(program, 'Advanced');
  answerWith(at('Recovered'));
  await program.page.keyboard.press('Control+s');
  await status(program, 'Saved ');
  expect([textOf('Recovered.corvel').includes('one.png'), copies(program)]).toEqual([true, []]);
  await back(program);
  await program.page.getByRole('row', { name: 'Recovered' }).dblclick();
  await inMode(program, 'Advanced');
});

/** What lies on the tracks of a saved film. */
function tracksIn(name: string): unknown {
  const { project: { sequences, activeSequenceId } } = JSON.parse(textOf(name)) as { project: Project };
  const { videoTracks, audioTracks } = sequences[activeSequenceId!]!;
  // Only clips and transitions are compared, so other differences between two saves don't count.
  return [...videoTracks, ...audioTracks].map(({ clips, transitions }) => ({ clips, transitions }));
}

async function saved({ page }: Program): Promise<unknown> {
  // The save is noticed by a change in the text. One that writes the very same text would be
  // waited for in vain.
  const before = textOf('A.movrivid');
  await page.keyboard.press('Control+s');
  await until(() => textOf('A.movrivid') !== before, 'the saved film');
  return tracksIn('A.movrivid');
}

async function press({ page }: Program, key: string, times = 1): Promise<void> {
  for (let i = 0; i < times; i++) await page.keyboard.press(key);
}

test('a film keeps its cuts, titles and looks from editor to editor, with every step taken back and made again, and after a kill', async () => {
  const film = testFilm(0, 0);
  setFx(mainTrack(seqOf(film)).clips[0]!, 'old-film', true);
  setTransition(film, clipEnd(mainTrack(seqOf(film)).clips[0]!), 'dissolve');
  addText(film, 'title-clean', 0, 60);
  // Paths such as /media/a.jpg in the film's text become the path of a photo that exists.
  writeFileSync(at('A.movrivid'), toText(film, '1.0.0').replaceAll(/\/media\/\w\.jpg/g, at('one.png')));
  const program = await startProgram({ ...options, args: [at('A.movrivid')] });
  await program.page.locator('[data-clip]').first().waitFor();
  let last = tracksIn('A.movrivid');
  for (const [editor, cut, frame] of [['Advanced', 'Control+k', 10], ['Simple', 's', 20], ['Advanced', 'Control+k', 30]] as const) {
    await mode(program, editor);
    expect(await saved(program)).toEqual(last);
    await press(program, 'Home');
    // From the start it is 10, 20, then 30 steps, so each round cuts at a place of its own.
    await press(program, 'ArrowRight', frame);
    await press(program, cut);
    const after = await saved(program);
    expect(after).not.toEqual(last);
    // One cut, but three steps back: the two to spare must not undo the cut of the round before,
    // which belongs to last. The three steps forward must likewise end at this round's cut.
    await press(program, 'Control+z', 3);
    expect(await saved(program)).toEqual(last);
    await press(program, 'Control+Shift+z', 3);
    expect(await saved(program)).toEqual(after);
    last = after;
  }
  await press(program, 'Control+z');
  await until(() => copies(program).length > 0, 'the recovery copy');
  await program.crash();
  await program.start();
  await program.page.getByRole('button', { name: 'Recover' }).click();
  await inMode(program, 'Advanced');
  // The file still holds the third cut, as its undo was not saved. Tracks that differ show that
  // the recovered work was opened and not the file.
  expect(await saved(program)).not.toEqual(last);
});

test('a film that was only looked at, or put back by undo, keeps its magnetic track; one without a sequence gets one in the simple editor', async () => {
  const program = await startProgram({ ...options, args: [at('A.movrivid')] });
  const note = program.page.getByText('This project was edited in Advanced mode.');
  const comesBackMagnetic = async () => {
    await mode(program, 'Simple');
    await program.page.getByText('Drag clips here').waitFor();
    // count doesn't wait, so the empty timeline must be on the page first; otherwise this could
    // look before the editor is drawn.
    expect(await note.count()).toBe(0);
  };
  await mode(program, 'Advanced');
  await comesBackMagnetic();
  await mode(program, 'Advanced');
  await importPhoto(program, 'one.png');
  await press(program, 'Control+z');
  await comesBackMagnetic();
  await mode(program, 'Advanced');
  await importPhoto(program, 'one.png');
  await mode(program, 'Simple');
  await note.waitFor();
  await mode(program, 'Advanced');
  answerWith('Don\'t Save');
  await menu(program, 'Close Project');
  await program.page.locator('.advanced-project', { hasText: 'Untitled Project' }).waitFor();
  await mode(program, 'Simple');
  await program.page.getByText('Drag clips here').waitFor();
});

test('Exit and the window\'s own button ask, and changes that are given up leave nothing behind', async () => {
  const program = await startProgram({ ...options, args: [at('A.movrivid')] });
  await mode(program, 'Advanced');
  await importPhoto(program, 'one.png');
  await until(() => copies(program).length > 0, 'the recovery copy');
  answerWith('Cancel');
  await menu(program, 'Exit');
  await until(() => textOf('asked').includes('Save changes to A?'), 'the question');
  // By default, close would pass over the page's objections. Asked this way it runs them, and
  // returns without waiting for the page to go.
  await program.page.close({ runBeforeUnload: true });
  await until(() => textOf('asked').includes('Your latest changes are not saved.'), 'the other question');
  answerWith('Don\'t Save');
  await menu(program, 'Exit');
  expect([await program.ended(), copies(program)]).toEqual([0, []]);
});
