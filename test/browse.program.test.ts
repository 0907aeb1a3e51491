/*
 * Walks through one long piece of work in the running program, with generated films of two
 * seconds: browse, import, drag, drop from outside, add an effect, undo everything from the
 * History panel and redo it. The stages build on each other. The history expected near the end
 * records the steps of the earlier ones, so a step added or moved above changes that list and the
 * number of redos after it.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { createProject } from '../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { closePrograms, startProgram } from './program';

afterEach(closePrograms);

test('films are found on disk, brought into a bin, put on the timeline, given an effect, and every step is taken back', async () => {
  const program = await startProgram({ settings: { onboardingDone: true }, size: [1900, 1000] });
  const { page, folder } = program;
  const films = path.join(folder, 'films');
  mkdirSync(path.join(films, 'Day 1'), { recursive: true });
  // Two seconds at 25 frames make clips of 50 frames, the distance checked on the timeline below.
  // There is no sound in them, so each film adds a single clip.
  for (const name of ['Lake', 'Sea', 'Shore', 'Gone']) {
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=2', '-pix_fmt', 'yuv420p', path.join(films, 'Day 1', `${name}.mp4`)]);
  }
  const project = createProject('Film');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  Object.assign(project, { activeSequenceId: sequence.id, sequences: { [sequence.id]: sequence }, movri: { mode: 'advanced' } });
  const file = path.join(folder, 'Film.corvel');
  writeFileSync(file, toText(project, '1.0.0'));
  await program.startAgain([file]);

  const region = (name: string) => page.getByRole('region', { name, exact: true });
  const tab = (name: string) => page.locator('[data-frame="left"]').getByRole('tab', { name, exact: true });
  const row = (name: string): Locator => page.getByRole('row').getByText(name, { exact: true });
  await tab('Media Browser').click();
  await page.getByRole('textbox', { name: 'Path' }).fill(films);
  await row('Day 1').dblclick();
  await row('Lake.mp4').dblclick();
  await page.getByRole('status').getByText('Imported 1 item').first().waitFor();
  // One that vanished since it was listed is told of, and the others come in.
  rmSync(path.join(films, 'Day 1', 'Gone.mp4'));
  await row('Gone.mp4').click();
  await row('Sea.mp4').click({ modifiers: ['Control'] });
  await page.getByRole('button', { name: /^Import \(/ }).click();
  await page.getByText('1 file(s) could not be imported.').first().waitFor();

  await tab('Project').click();
  // count() answers at once, so the row of Sea.mp4 is awaited first; without that, zero could mean
  // that the import is not shown yet.
  await row('Sea.mp4').waitFor();
  expect(await row('Gone.mp4').count()).toBe(0);
  const lanes = (await region('Timeline').boundingBox())!;
  await row('Lake.mp4').hover();
  await page.mouse.down();
  await page.mouse.move(lanes.x + 400, lanes.y + 160, { steps: 8 });
  await page.mouse.up();

  // From outside, files land where they are dropped, one after the other, whether the project has them already or not.
  const clips = () => page.locator('[data-kind="clip"]').evaluateAll((buttons) => buttons.map(({ ariaLabel }) => {
    // Takes the name and the last two pairs of digits before the word to, which are seconds and
    // frames of the start: 00:00:05:10 gives 5 * 25 + 10 = 135. Minutes are dropped, so the clips
    // have to start within the first minute.
    const [, name, ...time] = /^(\w+).*(\d\d):(\d\d) to/.exec(ariaLabel!)!;
    return [name, Number(time[0]) * 25 + Number(time[1])];
  }));
  await expect.poll(clips).toHaveLength(1);
  const { x, y, width, height } = (await page.locator('[data-kind="clip"]').boundingBox())!;
  await program.dropFiles(x + width + 2, y + height / 2, ['Shore.mp4', 'Lake.mp4'].map((name) => path.join(films, 'Day 1', name)));
  await expect.poll(clips).toHaveLength(3);
  const first = (await clips())[0]![1] as number;
  expect(await clips()).toEqual([['Lake', first], ['Shore', first + 50], ['Lake', first + 100]]);

  await tab('Effects').click();
  await page.getByRole('searchbox', { name: 'Search effects' }).fill('gaussian');
  await page.getByRole('option', { name: 'Gaussian Blur' }).click();

  await tab('History').click();
  const steps = page.getByRole('listbox', { name: 'History' }).getByRole('option');
  // Newest first, with the • and the time cut off. The drop from outside accounts for two of the
  // six steps, an Import and a Drag to Timeline.
  expect((await steps.allTextContents()).map((text) => text.replace(/^•/, '').replace(/\d+:.*$/, ''))).toEqual([
    'Apply Gaussian Blur', 'Drag to Timeline', 'Import', 'Drag to Timeline', 'Import', 'Import',
  ]);
  // The last entry is the oldest step, and a click on it takes back that step too, so the list
  // ends up empty.
  await steps.last().click();
  await page.getByText('Nothing yet').waitFor();
  await tab('Project').click();
  await row('Sea.mp4').waitFor({ state: 'detached' });
  for (let n = 0; n < 6; n++) await page.keyboard.press('Control+Shift+z');
  await row('Sea.mp4').waitFor();
});
