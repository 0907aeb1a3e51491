/*
 * Edits a film with three-point marks in the advanced editor and proves the result by frame
 * numbers. Each generated shot has its own range of numbers in its pictures, so an exported file
 * tells which frame of which shot stands where. The edits build on one another: add compares the
 * track with the state the edit before it left behind. After the exports the film is saved, the
 * program quits and starts again with that file, and a last drag shows that the marks of a shot
 * were saved too.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { makeShot, numbersOn, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';
import { forward, keys, pressClip, showsClips } from './rushes';

/** What is marked by eye, at cuts and by X goes into the film and out of it frame by frame, and is still marked on the next day. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-marks-'));
const at = (name: string) => path.join(home, name);
/** Their frames have the numbers from 1000, 2000 and 3000 on. */
const shots = [['Base.mp4', 4], ['Walk.mp4', 2], ['Sea.mp4', 2]] as const;
beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question where to save.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${at('Cut.corvel')}'\n`);
  chmodSync(at('zenity'), 0o755);
  // At 25 frames a second a scene that begins at 40, 80 or 120 seconds gives the first numbers
  // 1000, 2000 and 3000.
  await Promise.all(shots.map(([file, seconds], i) => (
    makeShot(home, { file, rate: '25', size: [320, 180], seconds, scene: { name: file, from: 40 * (i + 1) }, codec: SHOTS.phone.codec }))));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const start = (...args: string[]) =>
  startProgram({ args, settings: { onboardingDone: true, mode: 'advanced' }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
const item = ({ page }: Program, name: string) => page.getByRole('gridcell', { name, exact: true });
/**
 * For example, from(2020, 3) is 2020, 2021, 2022.
 */
const from = (first: number, count: number) => Array.from({ length: count }, (_, i) => first + i);

async function exported(program: Program, name: string, range: string): Promise<number[]> {
  const { page } = program;
  await keys(program, 'Control+m');
  await page.getByRole('textbox', { name: 'Output' }).fill(at(`Videos/${name}`));
  await page.getByRole('combobox', { name: 'Source range' }).selectOption({ label: range });
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  // The file's appearance ends the wait, so each export needs a name that is not in the folder
  // yet.
  await until(() => existsSync(at(`Videos/${name}`)), name, 60_000);
  return numbersOn(at(`Videos/${name}`));
}

test('the frame on screen is in the range, wherever that was marked, and no sliver of another shot', async () => {
  const program = await start();
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).click();
  await item(program, 'Untitled project').waitFor();
  await program.dropFiles(200, 350, shots.map(([file]) => at(file)));
  await page.getByText('Imported 3 item(s).').waitFor();
  await item(program, 'Base.mp4').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'New Sequence From Clip' }).click();

  // The state of the track before the next edit: add expects it after the undo and replaces it at
  // its end. The four seconds of Base are 100 frames.
  let before = ['Base 0-100'];
  await showsClips(program, 'V1', before);
  /** Marks a shot and the film, puts that in, and once more after an undo. */
  const add = async (shot: string, inShot: string[], inFilm: string[], put: string, clips: string[]) => {
    await item(program, shot).click({ clickCount: 2 });
    await keys(program, ...inShot);
    // The keys go to the part of the window that was used last. This press moves them from the
    // shot to the timeline, where Home and the film's marks belong.
    await pressClip(program, 'Base');
    await keys(program, 'Home', ...inFilm, put);
    await showsClips(program, 'V1', clips);
    await keys(program, 'Control+z');
    await showsClips(program, 'V1', before);
    // Only the key for putting in is pressed again, so the marks in the shot and in the film have
    // to outlast the undo.
    await keys(program, put);
    await showsClips(program, 'V1', clips);
    before = clips;
    // What follows at once would be the same step.
    await page.waitForTimeout(400);
  };
  // A comma makes room: the 50 frames of Walk split Base at 50 and the film grows from 100 to 150.
  await add('Walk.mp4', [], [...forward(50), 'i', 'End'], ',', ['Base 0-50', 'Walk 50-100', 'Base 100-150']);
  // A full stop writes over what is there. X marks the clip under the playhead, 50 to 100, and
  // Home then moves the playhead away, so the marks decide the place and not the playhead.
  await add('Sea.mp4', [], ['ArrowDown', 'ArrowRight', 'x', 'Home'], '.', ['Base 0-50', 'Sea 50-100', 'Base 100-150']);
  await add('Sea.mp4', ['End', 'o'], ['i', 'ArrowDown', 'o'], '.', ['Sea 0-50', 'Sea 50-100', 'Base 100-150']);
  // The in point is on frame 100 and the out point on frame 119. Both belong to the range, which
  // makes 20 frames, taken from Walk's frame 10 on.
  await add('Walk.mp4', ['Home', ...forward(10), 'i'], ['ArrowDown', 'ArrowDown', 'i', ...forward(19), 'o'], '.', ['Sea 0-50', 'Sea 50-100', 'Walk 100-120', 'Base 120-150']);
  await add('Walk.mp4', ['Home', ...forward(20), 'i', ...forward(9), 'o'], ['i', ...forward(9), 'o'], ',', ['Walk 0-10', 'Sea 10-60', 'Sea 60-110', 'Walk 110-130', 'Base 130-160']);
  // Four marks that differ: somebody has to say what gives way.
  await pressClip(program, 'Base');
  // ArrowUp goes back from the end to the cut at 130. Fourteen frames on, the range is 130 to 145,
  // or 15 frames, while Walk is still marked with 10, from 20 to 29. Without the in point those
  // ten end at 145 and begin at 135.
  await keys(program, 'End', 'ArrowUp', 'i', ...forward(14), 'o', '.');
  await page.getByText('The source is 10 frames but the sequence range is 15 frames.').waitFor();
  await page.getByText('Ignore Sequence In Point').click();
  await keys(program, 'Enter');
  const clips = ['Walk 0-10', 'Sea 10-60', 'Sea 60-110', 'Walk 110-130', 'Base 130-135', 'Walk 135-145', 'Base 145-160'];
  await showsClips(program, 'V1', clips);
  // What is left of Base begins at 1070: its first 50 frames were written over by Sea and the next
  // 20 by Walk. The ten frames of Walk at 135 cover 1075 to 1084, so it goes on with 1085.
  const film = [...from(2020, 10), ...from(3000, 50), ...from(3000, 50), ...from(2010, 20), ...from(1070, 5), ...from(2020, 10), ...from(1085, 15)];
  expect(await exported(program, 'whole.mp4', 'Entire Sequence')).toEqual(film);

  // ArrowDown stops at the first cut, frame 10, and X marks the Sea clip from 10 to 60.
  await keys(program, 'Home', 'ArrowDown', 'x');
  expect(await exported(program, 'part.mp4', 'Sequence In/Out')).toEqual(from(3000, 50));
  await keys(program, 'Control+m');
  // The marks are still set and the last export used them, yet the dialog begins with the entire
  // sequence again.
  expect(await page.getByRole('combobox', { name: 'Source range' }).locator('option:checked').textContent()).toBe('Entire Sequence');
  await keys(program, 'Escape', 'Control+s');
  await until(() => existsSync(at('Cut.corvel')), 'the saved film');
  await program.quit();

  await program.start([at('Cut.corvel')]);
  await showsClips(program, 'V1', clips);
  const boxOf = async (found: Locator) => (await found.boundingBox())!;
  // Asked of program.page, as page above belongs to the window that was quit.
  const lanes = program.page.locator('.tracks-lanes');
  const [around, pictures, last] = [await boxOf(lanes), await boxOf(program.page.getByRole('group', { name: 'V1', exact: true })), await boxOf(program.page.locator('[data-kind="clip"]').last())];
  // It snaps to the end of the film.
  await item(program, 'Walk.mp4').dragTo(lanes, { targetPosition: { x: last.x + last.width - around.x + 3, y: pictures.y - around.y + 5 } });
  await showsClips(program, 'V1', [...clips, 'Walk 160-170']);
});
