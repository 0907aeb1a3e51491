/*
 * Proves that stabilising works from the imported film to the exported one, in both editors.
 * FFmpeg makes a film with a known shake, the program opens it, and a table supplies the steps
 * that steady it in the simple or the advanced editor. The export is the same for both, which is
 * why the advanced steps finish by going back to the simple editor. The shake is then measured in
 * the original and in the export with the same filter, and the two are compared.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const home = mkdtempSync(path.join(tmpdir(), 'movri-tools-'));
const at = (name: string) => path.join(home, name);
/**
 * Runs in the test folder, so plain file names work and the files that filters write land there.
 * Overwriting is allowed because each measurement writes its results under the same names.
 */
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { cwd: home });

beforeAll(() => {
  // Exports are looked for in this folder, which lies in the home directory that the program is
  // given.
  mkdirSync(at('Videos'));
  // A detailed picture, filmed from an unsteady hand.
  ffmpeg('-f', 'lavfi', '-i', 'mandelbrot=s=1600x900', '-frames:v', '1', 'still.png');
  // The window of 1280 by 720 wanders inside 1600 by 900. Its left edge stays between 132 and 188
  // of at most 320 and its top between 70 and 110 of at most 180, so it does not leave the
  // picture.
  const shake = "rotate=a='0.006*sin(n*0.9)',crop=1280:720:x='160+28*sin(n*1.3)':y='90+20*cos(n*1.7)'";
  ffmpeg('-loop', '1', '-framerate', '30', '-t', '2', '-i', 'still.png', '-vf', shake, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', 'shaky.mp4');
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** By how many pixels a film moves from frame to frame on average, as FFmpeg's stabiliser sees it. */
function shakeOf(film: string): number {
  // Two passes: this one writes the movements to a file, the next reads it and, with debugging on,
  // writes the global motions that are parsed below.
  ffmpeg('-i', film, '-vf', 'vidstabdetect=shakiness=8:result=shake.trf', '-f', 'null', '-');
  ffmpeg('-i', film, '-vf', 'vidstabtransform=input=shake.trf:debug=1', '-f', 'null', '-');
  const motions = readFileSync(at('global_motions.trf'), 'utf8').split('\n').filter((line) => /^\d/.test(line));
  // The first frame has none before it to move from and is left out. The second and third columns
  // are the way across and down, so 3 and 4 count as 5 pixels.
  const ways = motions.slice(1).map((line) => Math.hypot(...line.split(/\s+/).slice(1, 3).map(Number)));
  // Without any motions this is 0 / 0, which is not a number, and then both comparisons in the
  // test fail.
  return ways.reduce((sum, way) => sum + way, 0) / ways.length;
}

/** In the simple editor a switch steadies a film, in the advanced one an effect. */
const steadied: Record<string, (page: Program['page']) => Promise<void>> = {
  async simple(page) {
    await page.getByRole('group', { name: 'Video', exact: true }).getByRole('button', { name: /^shaky/ }).first().click();
    await page.getByRole('switch', { name: 'Stabilise shaky video' }).click();
    // Waits for the result to be reported, so the export does not start before the analysis is
    // done.
    await page.getByText(/^Stabilised: the largest shake was \d+ px/).waitFor();
  },
  async advanced(page) {
    // The editor is switched once the film has been imported and shows up here.
    await page.getByRole('group', { name: 'Video', exact: true }).getByRole('button', { name: /^shaky/ }).first().waitFor();
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    await page.locator('[data-kind="clip"]').first().click();
    await page.getByRole('tab', { name: 'Effect Controls' }).click();
    await page.getByRole('region', { name: 'Project' }).getByRole('tab', { name: 'Effects' }).click();
    await page.getByRole('searchbox').first().fill('Warp');
    await page.getByRole('option', { name: /Warp Stabilizer/ }).click();
    await page.getByRole('button', { name: 'Analyse', exact: true }).click();
    await page.getByText(/^Analysed/).waitFor();
    await page.getByRole('radio', { name: 'Simple', exact: true }).click();
  },
};

test.each(Object.entries(steadied))('a shaken film leaves the %s editor steadied', async (name, steady) => {
  const { page } = await startProgram({ args: [at('shaky.mp4')], env: { HOME: home }, settings: { onboardingDone: true } });
  await steady(page);
  await page.getByRole('button', { name: 'Export video' }).click();
  await page.getByRole('radio', { name: 'Small file' }).click();
  await page.getByLabel('File name').fill(name);
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const film = `Videos/${name}.mp4`;
  // The export runs in the program, so the test looks for the file, for up to two minutes.
  await until(() => existsSync(at(film)), 'the film', 120_000);
  const [before, after] = [shakeOf('shaky.mp4'), shakeOf(film)];
  // Guards the comparison: if the film made above did not shake, a small value after the export
  // would prove nothing. With 20 pixels before, less than 2 may be left.
  expect(before).toBeGreaterThan(10);
  expect(after).toBeLessThan(before / 10);
});
