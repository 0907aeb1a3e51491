/*
 * Drives the program through the end of a film's making and measures the films that come out. The
 * steps share one temporary folder, which holds the rushes, the scripted answers to file
 * questions, the exports and the "disks". Their order matters: the master is delivered while the
 * first rushes still exist, each exchange undoes its import so that the next begins from the same
 * cut, and the move comes last because it closes the program and deletes those rushes. The copy,
 * made from the moved film, is then compared with the master.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { numbersOn } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';
import { CUT, cutRushes, forward, keys, menu, pressClip, showsClips } from './rushes';

/** Somebody finishes a film that is cut: titles, grade, captions. It is delivered, handed to other programs, and moved to another disk. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-finish-'));
const at = (name: string) => path.join(home, name);
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** Answers the next questions for a file or a folder. */
const answer = (name: string) => writeFileSync(at('zenity'), `#!/bin/sh\necho '${at(name)}'\n`);
/**
 * The folder stands first in PATH, so the program finds the `zenity` script that `answer` writes
 * before any installed one. HOME lies there too, which keeps the user's own settings out of the
 * test.
 */
const open = (file: string) => startProgram({ settings: { onboardingDone: true }, args: [file], env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
const tab = async ({ page }: Program, name: string) => page.getByRole('tab', { name, exact: true }).click();

async function addTitleAndCaption(program: Program): Promise<void> {
  const { page } = program;
  await tab(program, 'Captions and Graphics');
  await keys(program, 'Home', ...forward(130));
  await page.getByRole('radio', { name: 'Browse' }).click();
  await page.getByText('Lower Third — Clean').click();
  await page.getByRole('textbox', { name: 'Text', exact: true }).fill('Anna Berg');
  await page.getByRole('button', { name: 'Add Caption Track' }).click();
  await page.getByRole('button', { name: 'Add caption at playhead' }).click();
  // Typing goes to whatever has the focus. Begun too early, the sentence would miss the caption,
  // and its letters could act as shortcuts.
  await until(() => page.evaluate(() => document.activeElement?.matches('[role="table"] textarea')), 'the cursor in the caption');
  await page.keyboard.type('We walked all day.');
  // Neither the title nor the caption may move or cut what lies on V1.
  await showsClips(program, 'V1', CUT);
}

/** Grades one shot, thinks better of it and back, and gives another the same. */
async function grade(program: Program): Promise<void> {
  const { page } = program;
  const exposure = page.getByRole('spinbutton', { name: 'Exposure' });
  await tab(program, 'Color');
  await pressClip(program, 'Phone');
  await exposure.fill('-1');
  await keys(program, 'Enter', 'Control+z');
  // Waiting for 0 proves that the undo worked. After the redo the value is that of the beginning
  // again, so a dead undo would go unnoticed.
  await expect.poll(() => exposure.inputValue()).toBe('0');
  await keys(program, 'Control+Shift+z');
  await pressClip(program, 'Phone');
  await keys(program, 'Control+c');
  await pressClip(program, 'Landscape');
  await keys(program, 'Control+Alt+v', 'Enter');
  // Landscape is selected now, so this value can only have come by pasting. The field shows a real
  // minus sign, not the hyphen that was typed above.
  await expect.poll(() => exposure.inputValue()).toBe('−1');
}

/**
 * Exports the film and answers the path of the result. The name has to be new in the folder: the
 * wait ends as soon as a file of that name exists.
 */
async function deliver({ page }: Program, name: string, format: string): Promise<string> {
  await page.keyboard.press('Control+m');
  await page.getByLabel('Format', { exact: true }).selectOption({ label: format });
  await page.getByRole('textbox', { name: 'Output' }).fill(at(name));
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await until(() => existsSync(at(name)), name, 60_000);
  return at(name);
}

/** The scene of several cameras, as other programs get it: a clip for each that was chosen. */
const CAMERAS = ['Camera 168-198', 'Camera 198-238', 'Camera 238-268'];

/** What another program can read of the film comes back where it was. */
async function exchange(program: Program, format: string, file: string, expected: readonly string[]): Promise<void> {
  // One answer serves twice: the export asks where to write and the import what to read, and both
  // get this path.
  answer(file);
  await menu(program, 'File', 'Export', `${format}…`);
  await until(() => existsSync(at(file)), file);
  await menu(program, 'File', `Import ${format}…`);
  await showsClips(program, 'V1', expected);
  // A single undo has to take back the whole import, or the next exchange would export the
  // imported clips instead of the cut.
  await keys(program, 'Control+z');
  await showsClips(program, 'V1', CUT);
}

/** Copies the film with all its media to a disk, which is another one the next time. Answers where it lies then. */
async function moveToAnotherDisk(program: Program): Promise<string> {
  const { page } = program;
  mkdirSync(at('disk'));
  answer('disk');
  await menu(program, 'File', 'Project Manager…');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Browse…' }).click();
  await expect.poll(() => dialog.getByRole('textbox', { name: 'Destination' }).inputValue()).toBe(at('disk'));
  await dialog.getByRole('button', { name: 'OK' }).click();
  await page.getByText('Project Manager finished: 6/6 file(s).').waitFor({ timeout: 30_000 });
  // The program has to let go of the film before its folder gets another name.
  await closePrograms();
  renameSync(at('disk'), at('another disk'));
  // With the folder renamed and the first rushes gone, neither the old paths nor those of the
  // copying lead anywhere. The film can open only with the media that lie beside it.
  for (const file of ['Camera A.mp4', 'Camera B.mxf', 'Interview.mp4', 'Landscape.mov', 'Phone.mp4', 'Recorder.wav']) rmSync(at(file));
  return at('another disk/Cut.corvel');
}

/** How like each other two films are, in dB, where they differ most. */
function likeness(one: string, other: string): number {
  // The two codecs store pixels differently, and psnr compares only like with like, hence the
  // common format. `stats_file=-` writes a line for each frame to the standard output.
  const said = execFileSync('ffmpeg', ['-hide_banner', '-i', one, '-i', other, '-lavfi', '[0:v]format=yuv420p[a];[1:v]format=yuv420p[b];[a][b]psnr=stats_file=-', '-f', 'null', '-'], { encoding: 'utf8', stdio: 'pipe' });
  // The worst frame counts, as an average would hide a single wrong one. Identical frames are
  // given as "inf", which the pattern passes over; if there are no others, the answer is Infinity,
  // which is above any limit.
  return Math.min(...Array.from(said.matchAll(/psnr_avg:([\d.]+)/g), ([, decibels]) => Number(decibels)));
}

test('a cut film gets titles, captions and a grade, travels by other programs’ files, and is the same on another disk', async () => {
  const program = await open(await cutRushes(home));
  await showsClips(program, 'V1', CUT);
  await addTitleAndCaption(program);
  await grade(program);
  const master = await deliver(program, 'Master.mov', 'QuickTime (Apple ProRes)');
  // OpenTimelineIO has to bring back the first four clips, AAF only the second to the fourth. In
  // both, the scene of several cameras comes as three clips.
  await exchange(program, 'OpenTimelineIO', 'Cut.otio', [...CUT.slice(0, 4), ...CAMERAS]);
  await exchange(program, 'AAF', 'Cut.aaf', [...CUT.slice(1, 4), ...CAMERAS]);
  const moved = await open(await moveToAnotherDisk(program));
  await showsClips(moved, 'V1', CUT);
  const copy = await deliver(moved, 'Copy.mov', 'Avid DNxHR / DNxHD');

  const numbers = await numbersOn(master);
  // Numbers in the strip are binary: 525 is 512 + 8 + 4 + 1, so blocks 0, 2, 3 and 9 are white in
  // the first frame.
  expect([0, 130, 170].map((frame) => Math.round(numbers[frame]!))).toEqual([525, 612, 1037]);
  // Comparing whole lists also catches a copy that is a frame longer or shorter.
  expect(await numbersOn(copy)).toEqual(numbers);
  // Both codecs lose a little, so the pictures can't be equal to the bit.
  expect(likeness(master, copy)).toBeGreaterThan(35);
});
