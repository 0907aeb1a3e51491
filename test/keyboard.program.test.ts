/*
 * Makes a whole film in the running program by key presses alone, from creating the project to the
 * exported file. The steps build on each other in one test: walk presses a key until the focus
 * reaches a named control or panel, and the clip counts confirm an edit before the next begins. At
 * the end the numbers in the exported pictures show which frames of the shot were kept.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Shot } from './footage';
import { makeShot, numbersOn } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';
import { forward, keys } from './rushes';

/** Somebody who can't use a mouse makes a film in the advanced editor. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-keyboard-'));
const at = (name: string) => path.join(home, name);
const shot: Shot = { file: 'Walk.mp4', rate: '25', size: [320, 180], seconds: 4, codec: ['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-c:a', 'aac'] };

beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question which file to import.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${at(shot.file)}'\n`);
  chmodSync(at('zenity'), 0o755);
  await makeShot(home, shot);
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/**
 * The name is the aria-label, else the text of the element's label, else its own text. The panel
 * is the nearest one around it, or undefined outside of panels.
 */
const focused = ({ page }: Program) => page.evaluate(() => {
  const { activeElement: element } = document;
  return { name: element?.ariaLabel ?? (element as HTMLInputElement).labels?.[0]?.textContent ?? element?.textContent, panel: element?.closest<HTMLElement>('[data-panel]')?.dataset.panel };
});

/** Presses a key until the focus is where it should be. */
async function walk(program: Program, key: string, isThere: (place: Awaited<ReturnType<typeof focused>>) => boolean): Promise<void> {
  // Looks before pressing, so a focus already in place costs no key. After 61 presses it gives up,
  // which turns a focus caught in a circle into an error that tells where it stands.
  for (let pressed = 0; !isThere(await focused(program)); pressed++) {
    if (pressed > 60) throw new Error(`${key} leads nowhere; last to ${JSON.stringify(await focused(program))}`);
    await keys(program, key);
  }
}

const toControl = (program: Program, name: string) => walk(program, 'Tab', (place) => place.name === name);
const toPanel = (program: Program, panel: string) => walk(program, 'F6', (place) => place.panel === panel);
const told = ({ page }: Program, text: string) => page.getByText(text).first().waitFor({ timeout: 20_000 });

test('a film is imported, cut, trimmed, titled, graded and exported without the mouse', async () => {
  const program = await startProgram({ settings: { onboardingDone: true, mode: 'advanced' }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).waitFor();
  await toControl(program, 'Create project');
  await keys(program, 'Enter');
  await page.getByRole('menubar').waitFor();

  await keys(program, 'Control+i');
  await told(program, 'Imported 1 item(s).');
  await toPanel(program, 'project');
  await keys(program, 'End', 'Shift+F10');
  await walk(program, 'ArrowDown', ({ name }) => name === 'New Sequence From Clip');
  await keys(program, 'Enter');
  const clips = page.locator('[data-kind="clip"]');
  // One shot gives two clips, its picture and its sound.
  await expect.poll(() => clips.count()).toBe(2);

  // Frames 25 to 49 go, and so do the last ten.
  await toPanel(program, 'timeline');
  // Cuts at frames 25 and 50 make three pieces of two clips. One frame back, at 49, the playhead
  // is on the middle piece, which d selects and Shift+Delete takes out, closing the gap: six clips
  // become four.
  await keys(program, 'Home', ...forward(25), 'Control+k', ...forward(25), 'Control+k', 'ArrowLeft', 'd', 'Shift+Delete');
  await expect.poll(() => clips.count()).toBe(4);
  // Two presses of five frames take ten from the end, so the second piece keeps the shot's frames
  // 50 to 89.
  await keys(program, 'd', 'Control+Shift+ArrowLeft', 'Control+Shift+ArrowLeft');

  await keys(program, 'Home', 'Control+t');
  await page.keyboard.type('On foot');
  await keys(program, 'Enter');
  await expect.poll(() => clips.count()).toBe(5);

  await keys(program, 'd', 'F10');
  await walk(program, 'ArrowRight', ({ name }) => name === 'Window');
  await keys(program, 'ArrowDown', 'ArrowRight');
  await walk(program, 'ArrowDown', ({ name }) => name?.startsWith('Color') === true);
  await keys(program, 'Enter');
  await toPanel(program, 'ruzudod-color');
  await toControl(program, 'Saturation');
  await keys(program, 'Home');

  await keys(program, 'Control+m');
  await toControl(program, 'Output path');
  await page.keyboard.type(at('Walk, cut.mp4'));
  await keys(program, 'Enter');
  await until(() => existsSync(at('Walk, cut.mp4')), 'the film', 60_000);
  // Film frame 25 shows the shot's 50, as 25 to 49 are gone. Frame 64 shows 50 + 39 = 89, the last
  // one kept; at 65 just the title is left, and the reading is 0.
  const numbers = await numbersOn(at('Walk, cut.mp4'));
  // The title lasts longer than the shot.
  expect([0, 24, 25, 64, 65].map((frame) => numbers[frame])).toEqual([0, 24, 50, 89, 0]);
});
