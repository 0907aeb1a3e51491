/*
 * Takes a new film from the start page through both editors with real mouse and key presses, and
 * checks after each step what the program still remembers. It is one long test whose steps build
 * on each other: the playhead and the selection that one leaves are what the next expects. Two
 * made clips of four seconds at 25 frames per second give the times below, 200 frames together.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { makeShot, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram } from './program';
import { keys, menu } from './rushes';

/** The way from the start page into the first cut, by mouse and keys. */

const folder = mkdtempSync(path.join(tmpdir(), 'movri-first-cut-'));
const names = ['Talk.mp4', 'Walk.mp4'];
// 25 frames per second: so has the film that begins with them.
beforeAll(() => Promise.all(names.map((file) => makeShot(folder, { ...SHOTS.lecture, file, size: [320, 180], seconds: 4 }))));
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const switchTo = ({ page }: Program, editor: string) => page.getByRole('radio', { name: editor, exact: true }).click();
/**
 * Finds any cell of the list by its exact text, a rate as well as a name. Counting the cells
 * "25.000" therefore counts the entries with that rate.
 */
const item = ({ page }: Program, name: string) => page.getByRole('gridcell', { name, exact: true });
const time = ({ page }: Program) => page.getByRole('spinbutton', { name: 'Current time' }).last();
const titled = ({ page }: Program, title: string) => page.getByRole('dialog', { name: title, exact: true }).waitFor();

/** Presses the picture of a clip in the timeline. */
async function press({ page }: Program, name: string, modifier?: 'Shift'): Promise<void> {
  const { x, y, width, height } = (await page.locator(`[data-kind="clip"][aria-label^="${name}"]`).first().boundingBox())!;
  if (modifier) await page.keyboard.down(modifier);
  await page.mouse.click(x + width / 2, y + height * 0.7);
  if (modifier) await page.keyboard.up(modifier);
}

/**
 * Types into the time field and waits for what it shows then. A sign in front moves the playhead
 * by that many frames from where it is.
 */
async function typeTime(program: Program, typed: string, shown: string): Promise<void> {
  await time(program).click();
  await program.page.keyboard.type(typed);
  await keys(program, 'Enter');
  await expect.poll(() => time(program).inputValue()).toBe(shown);
}

test('the shape that was chosen, the place in the film and what was pressed last hold on the way into the first cut', async () => {
  const program = await startProgram({ settings: { onboardingDone: true }, size: [1600, 1000] });
  const { page } = program;
  await page.getByRole('radio', { name: /9:16/ }).click();
  await page.getByText('Photo slideshow').click();
  expect(await page.getByRole('dialog').getByRole('radio', { name: /9:16/ }).isChecked()).toBe(true);
  await keys(program, 'Escape');
  await program.dropFiles(500, 400, names.map((name) => path.join(folder, name)));
  // The shape comes from the choice on the start page, the rate from the dropped files, which are
  // themselves 320 × 180.
  await page.getByText('1080 × 1920, 25 fps').waitFor();
  await page.locator('[data-clip]').nth(3).waitFor();

  await keys(program, 'End');
  await switchTo(program, 'Advanced');
  // The last of 200 frames is 199, or 7 × 25 + 24. From there −30 gives 169, which is 6:19, and
  // +15 gives 184, which is 7:09.
  await expect.poll(() => time(program).inputValue()).toBe('00:00:07:24');
  await typeTime(program, '-30', '00:00:06:19');
  await typeTime(program, '+15', '00:00:07:09');
  await switchTo(program, 'Simple');
  await expect.poll(() => page.getByRole('slider', { name: 'Playhead' }).getAttribute('aria-valuetext')).toContain('0:07');
  await switchTo(program, 'Advanced');

  await item(program, 'Walk.mp4').click();
  await press(program, 'Talk');
  await menu(program, 'Clip', 'Modify', 'Timecode…');
  // Walk.mp4 was clicked in the list before, but the clip pressed in the timeline came later, and
  // the menu has to follow that one.
  await titled(program, 'Timecode — Talk.mp4');
  await keys(program, 'Escape');
  await press(program, 'Walk', 'Shift');
  await menu(program, 'Clip', 'Modify', 'Interpret Footage…');
  await titled(program, 'Interpret Footage — Walk.mp4 +1');
  await page.getByRole('checkbox', { name: 'Use frame rate from file (25.000 fps)' }).click();
  await page.getByLabel('Assume this frame rate').click();
  await page.keyboard.type('50');
  await keys(program, 'Enter');
  // The new rate has to reach both selected clips, and the one undo below has to take it back from
  // both.
  await expect.poll(() => item(program, '50.000').count()).toBe(2);
  await press(program, 'Talk');
  await keys(program, 'Control+z');
  // The clips, and the film.
  await expect.poll(() => item(program, '25.000').count()).toBe(3);
  await keys(program, 'x', 'Shift+i');
  // The second clip covers frames 100 to 199, and the playhead was left at 184, within it. Its
  // beginning, frame 100, is 4:00.
  await expect.poll(() => time(program).inputValue()).toBe('00:00:04:00');

  await keys(program, 'Control+a', 'Delete');
  await item(program, 'Talk.mp4').dblclick();
  await keys(program, ',');
  await page.getByText('This clip is 320 × 180 at 25 fps, and the sequence 1080 × 1920 at 25 fps.').waitFor();
  await page.getByRole('button', { name: 'Sequence From Clip' }).click();
  // Two clips and two films: the new one takes its rate from the clip as well.
  await expect.poll(() => item(program, '25.000').count()).toBe(4);
});
