/*
 * Takes media files away from a running program and gives them back, and waits for what the window
 * says about it. The first test deletes and restores a single film, then deletes it again in the
 * middle of an export. The second renames the folder of two films, once in the simple editor and
 * once in the advanced one. The files are made by ffmpeg in a temporary folder of the test, apart
 * from the program's own home.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { closePrograms, startProgram } from './program';

/** Media that goes while its film is open. */

const folder = mkdtempSync(path.join(tmpdir(), 'movri-lost-'));
const at = (name: string) => path.join(folder, name);
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a film that goes meanwhile is missed at once, is back when it comes back, and fails an export', async () => {
  // Without sound, and more than the window keeps of a file.
  execFileSync('ffmpeg', ['-loglevel', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=40', '-c:v', 'libx264', '-preset', 'ultrafast',
    '-b:v', '12M', '-pix_fmt', 'yuv420p', at('kept.mp4')]);
  // The program opens the copy. The kept file stays untouched, so the same film can be put back
  // under the same name.
  copyFileSync(at('kept.mp4'), at('film.mp4'));
  const { page, home } = await startProgram({ args: [at('film.mp4')], settings: { onboardingDone: true } });
  const clip = page.locator('[data-clip]').first();
  await clip.waitFor();
  const missing = page.getByText('1 file is missing.');

  rmSync(at('film.mp4'));
  // Forty seconds at 12 Mbit/s are about 60 MB, so the end is not among what the window still
  // holds, and going there needs the file.
  await page.keyboard.press('End');
  await missing.waitFor();
  copyFileSync(at('kept.mp4'), at('film.mp4'));
  await page.keyboard.press('Home');
  await missing.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'Export video…' }).click();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  // Matches 1% to 99% but not 0%, so the file is deleted while the export is really at work.
  await page.getByText(/^Exporting .* [1-9]\d?%/).waitFor();
  rmSync(at('film.mp4'));
  await page.getByText('The export stopped: film.mp4 can\'t be opened: The file or its folder is not there any more.').waitFor();
  // The film itself lies in the other folder, so an .mp4 found in the home could only be a
  // remainder of the stopped export.
  expect(readdirSync(home, { recursive: true, encoding: 'utf8' }).filter((name) => name.includes('.mp4'))).toEqual([]);
});

test('films whose folder is renamed in front of an editor are missed there within seconds, and back with it, though none of them is shown', async () => {
  mkdirSync(at('Day 1'));
  const films = ['Lake.mp4', 'Shore.mp4'].map((name) => at(`Day 1/${name}`));
  for (const film of films) execFileSync('ffmpeg', ['-loglevel', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=4', '-pix_fmt', 'yuv420p', film]);
  const { page } = await startProgram({ args: films, settings: { onboardingDone: true } });
  await page.locator('[data-clip]').nth(1).waitFor();
  const renameFolder = async (missed: string, isBack: () => Promise<void>) => {
    renameSync(at('Day 1'), at('Friday'));
    // The message has to be seen before the folder gets its name back. Otherwise "0 offline",
    // which is already there before the renaming, would end the second wait at once.
    await page.getByText(missed).waitFor();
    renameSync(at('Friday'), at('Day 1'));
    await isBack();
  };
  await renameFolder('2 files are missing.', () => page.getByText('2 files are missing.').waitFor({ state: 'detached' }));

  await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
  await page.getByText('0 offline').waitFor();
  await page.keyboard.press('End');
  await renameFolder('2 offline', () => page.getByText('0 offline').waitFor());
});
