/*
 * Drives the real program through a close, a kill, a foreign save and failing disks, then checks
 * what stands in the film's file and among the recovery copies. The tests share one temporary
 * home, which also leads PATH, so the script "zenity" in it answers the program's dialogs. A test
 * that saves elsewhere changes that script before its first save. Expected numbers build on each
 * other: every piece of work adds one title or comment, counted in the window or by its "kind" in
 * the file's text.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { asRoot, fill, withDisk, withSilentDisk } from './disk';
import { closePrograms, Program, startProgram, until } from './program';

/** Whatever happens to the program or its files, a person's work is there afterwards. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-saving-'));
/**
 * The base name matters: tests look for "Holiday" in the recovery question, in a row and in the
 * file's text.
 */
const film = path.join(home, 'Holiday.movrivid');
/**
 * With the home folder first in PATH, the script there is found before an installed zenity.
 */
const options = { settings: { onboardingDone: true, autosaveSeconds: 10 }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } };

/** What the program for dialogs does in place of asking: `"$@"` is the question. */
const answerWith = (script: string) => {
  writeFileSync(path.join(home, 'zenity'), `#!/bin/sh\n${script}\n`);
  // A newly written file may not be executed, and a search through PATH would pass it by.
  chmodSync(path.join(home, 'zenity'), 0o755);
};

// The home outlives each test, so a film left by the last one has to go, and an answer that test
// put in place has to be set back.
beforeEach(() => {
  rmSync(film, { force: true });
  // The film for the question where to save, and the first button for any other.
  answerWith(`case "$*" in *--save*) echo '${film}';; esac`);
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** File names of the recovery copies. */
function copiesOf({ userData }: Program): string[] {
  const folder = path.join(userData, 'autosave');
  // Before the first copy there may be no folder, which counts as none. The ending leaves out
  // half-written files such as "x.movrivid.movri-saving".
  return existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.movrivid')) : [];
}

const button = ({ page }: Program, name: string) => page.getByRole('button', { name, exact: true });
const titles = ({ page }: Program) => page.locator('[data-clip]').count();

/** Puts one more title at the film's end. */
async function addTitle(program: Program): Promise<void> {
  // Waits for exactly one more than before, so the next keys come only once the window shows this
  // title.
  const before = await titles(program);
  await program.page.keyboard.press('Escape');
  await program.page.keyboard.press('End');
  await program.page.keyboard.press('t');
  await until(async () => await titles(program) === before + 1, 'the title');
}

/**
 * Leaves the program open on a film with one title, saved under its name; later counts start from
 * that one.
 */
async function saveFilmWithTitle(program: Program): Promise<void> {
  await button(program, 'Create project').click();
  await program.page.getByText('Drag clips here').waitFor();
  await addTitle(program);
  await program.page.keyboard.press('Escape');
  await program.page.keyboard.press('Control+s');
  // Compares whole names, so "Holiday.movrivid.movri-saving" does not pass for the film.
  await until(() => readdirSync(home).includes(path.basename(film)), 'the file');
}

test('work that was closed without saving is offered wherever its film is opened, and kept until that is answered', async () => {
  const program = await startProgram(options);
  await saveFilmWithTitle(program);
  await addTitle(program);
  // Playwright skips the page's own handlers for leaving unless told to run them. The second title
  // is in no saved file at this point.
  await program.page.close({ runBeforeUnload: true });
  expect(await program.ended()).toBe(0);
  expect(copiesOf(program)).toHaveLength(1);

  // A double-click on the film, answered by Escape: nothing opens, nothing is lost.
  await program.start([film]);
  await program.page.getByText('It holds your work on Holiday.').waitFor();
  await program.page.keyboard.press('Escape');
  await button(program, 'Create project').waitFor();
  expect(copiesOf(program)).toHaveLength(1);

  await program.page.getByRole('row', { name: 'Holiday' }).dblclick();
  await button(program, 'Recover').click();
  // One title from the saved film and one that only the copy had.
  await until(async () => await titles(program) === 2, 'the second title');
  await program.page.keyboard.press('Control+s');
  await until(() => copiesOf(program).length === 0, 'the copy to be settled');
  expect(readFileSync(film, 'utf8').match(/"kind": "graphic"/g)).toHaveLength(2);
});

test('killed in the middle of steady work, the program has all but the last moments', async () => {
  const program = await startProgram(options);
  await saveFilmWithTitle(program);
  // Six rounds with two seconds of waiting each take at least 12 seconds, longer than the 10
  // between autosaves, so one falls due on the way.
  for (let n = 0; n < 6; n++) {
    await addTitle(program);
    await program.page.waitForTimeout(2000);
  }
  await program.crash();
  // As a kill in the middle of a save leaves them.
  const [half, ownHalf] = [`${film}.movri-saving`, path.join(program.userData, 'autosave/x.movrivid.movri-saving')];
  // A lone brace is JSON broken off at its start. The second file can only be written if the
  // folder for autosaves is there already.
  for (const file of [half, ownHalf]) writeFileSync(file, '{');
  mkdirSync(path.join(program.userData, 'unfinished'), { recursive: true });
  // The note's text is the path of the half file beside the film, which lies outside the program's
  // own folder.
  writeFileSync(path.join(program.userData, 'unfinished/note'), half);
  await program.start();
  await button(program, 'Recover').click();
  await program.page.locator('[data-clip]').first().waitFor();
  // Seven were made, one before the loop and six in it; at least four have to come back.
  expect(await titles(program)).toBeGreaterThan(3);
  expect([half, ownHalf].filter(existsSync)).toEqual([]);
});

test('a film that somebody else saved meanwhile is neither lost nor written over unasked', async () => {
  const program = await startProgram(options);
  await saveFilmWithTitle(program);
  // Only the name differs, so the text is still a whole film and can be told from what the program
  // writes.
  const theirs = readFileSync(film, 'utf8').replace('"name": "Holiday"', '"name": "Theirs"');
  writeFileSync(film, theirs);
  await addTitle(program);
  // No key for saving is pressed after the foreign change: the question comes by itself, and the
  // click waits for it.
  await button(program, 'Save over it').click();
  await until(() => readFileSync(film, 'utf8') !== theirs, 'the decision');
  const versions = path.join(program.userData, 'backups');
  // Searches subfolders too, so it doesn't matter how the versions are arranged.
  const kept = readdirSync(versions, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.movrivid'));
  expect(kept.map((name) => readFileSync(path.join(versions, name), 'utf8'))).toContain(theirs);
});

asRoot('where the program may not write, it says so in place of a window', async () => {
  // Not started yet, because its folder must lie on the small disk before the program first uses
  // it.
  const program = new Program({ env: { PATH: `${home}:${process.env.PATH}` } });
  const said = path.join(home, 'said');
  answerWith(`echo "$@" > '${said}'`);
  await withDisk(program, program.userData, '1m', async () => {
    // Read-only as a mount, since file permissions alone would not hold back root.
    execFileSync('mount', ['-o', 'remount,ro', program.userData]);
    await expect(program.start()).rejects.toThrow('ended with code 1');
  });
  expect(readFileSync(said, 'utf8')).toContain(`It can’t write into its own folder, ${program.userData}.`);
});

asRoot('a film is saved while the home disk is full, and its work is safe while its own disk is full or gone', async () => {
  const program = new Program(options);
  const drive = path.join(home, 'drive');
  const file = path.join(drive, 'Trip.movrivid');
  answerWith(`echo '${file}'`);
  /** Saves until the message comes: the window's own files come and go on a full disk. */
  const save = (message: string, prepare = () => {}) => until(async () => {
    prepare();
    await program.page.keyboard.press('Escape');
    await program.page.keyboard.press('Control+s');
    // A message that stays away for three seconds becomes false instead of an error, which leads
    // to another try with the disk filled anew.
    return program.page.getByText(message).waitFor({ timeout: 3000 }).then(() => true, () => false);
  }, `“${message}”`);
  // Two disks, so that either can be full while the other has room.
  await withDisk(program, program.userData, '60m', () => withDisk(program, drive, '1m', async () => {
    await program.start();
    const { userData } = program;
    await button(program, 'Create project').click();
    await program.page.getByText('Drag clips here').waitFor();
    await addTitle(program);
    await save('The project is saved, but no version of it could be kept: The disk is full.', () => fill(userData));
    expect(existsSync(file)).toBe(true);
    // Makes room again on the program's own disk, which the recovery copy further down needs.
    for (const name of readdirSync(userData).filter((entry) => entry.startsWith('filler'))) rmSync(path.join(userData, name));

    await addTitle(program);
    await save('The project could not be saved: The disk is full. Make room on it and try again.', () => fill(drive));
    execFileSync('umount', ['-l', drive]);
    // With the mount point gone too, a save can't end up in an empty folder on the disk beneath.
    rmSync(drive, { recursive: true });
    await save('Is its disk still connected?');
    await until(() => copiesOf(program).length === 1, 'the recovery copy');
  }));
});

asRoot.each([
  ['Simple', addTitle, /"kind": "graphic"/g],
  ['Advanced', async ({ page }: Program) => { for (const key of ['m', 'ArrowRight']) await page.keyboard.press(key); }, /"kind": "comment"/g],
] as const)('in the %s editor nothing is lost on a disk that falls silent, whether it answers again or the program is killed', async (editor, work, pieces) => {
  // Replaces the settings as a whole, so the ten seconds between autosaves don't apply here.
  const program = new Program({ ...options, settings: { onboardingDone: true } });
  const drive = path.join(home, `${editor} drive`);
  const file = path.join(drive, 'Trip.movrivid');
  answerWith(`echo '${file}'`);
  const inFile = () => readFileSync(file, 'utf8').match(pieces)?.length ?? 0;
  await withSilentDisk(program, drive, async (fallSilent, answer) => {
    await program.start();
    const save = () => program.page.keyboard.press('Control+s');
    const told = () => program.page.getByText('The disk does not answer. Is it still connected?');
    await button(program, 'Create project').click();
    await program.page.getByText('Drag clips here').waitFor();
    await program.page.getByRole('radio', { name: editor, exact: true }).click();
    await program.page.getByRole('radio', { name: editor, checked: true }).waitFor();
    await work(program);
    await save();
    await until(() => existsSync(file), 'the file');

    await work(program);
    fallSilent();
    await save();
    await told().waitFor({ timeout: 15_000 });
    await until(() => copiesOf(program).length === 1, 'the recovery copy', 2000);
    await work(program);
    await save();
    // Still the first piece alone: the second and third were made while the disk was silent.
    expect(inFile()).toBe(1);
    answer();
    await program.page.getByText('Saved Trip', { exact: true }).waitFor();
    // Nobody saves again after the disk answers, yet the third piece, made while the second was
    // waiting to be written, must arrive as well.
    await until(() => inFile() === 3 && copiesOf(program).length === 0, 'all of it in the file');
    expect(await told().count()).toBe(0);

    await work(program);
    fallSilent();
    await save();
    await told().waitFor();
    await until(() => copiesOf(program).length === 1, 'the recovery copy', 2000);
    // Awaited only after the disk answers, since a process that is stuck in a call to a disk may
    // not end before that.
    const killed = program.crash();
    answer();
    await killed;
    // The fourth piece is not in the file, so it can only come from the recovery copy.
    expect(inFile()).toBe(3);
    await program.start();
    await button(program, 'Recover').click();
    await program.page.getByText('Trip •').waitFor();
    await save();
    await until(() => inFile() === 4, 'the last work in the file');
  });
});
