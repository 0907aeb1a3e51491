/*
 * Checks titles in the running program, once by the pixels of an exported film and once by hand on
 * the monitor. Both tests open a project written by the same helper: a red matte of 25 frames,
 * with one title for each picture file that is named. The first test has the simple editor export
 * that film and reads colours back with FFmpeg. The second opens it without titles in the advanced
 * editor, types one, drags it and reads its text and position from the panel.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { createGraphic, createLayer } from '../renderer/model/titles/graphic';
import { placeTitle } from '../renderer/model/titles/placeTitle';
import { exportedFilm } from './exportedFilm';
import { closePrograms, startProgram, until } from './program';

/**
 * One folder serves both tests for projects and pictures. It goes away after the last test, while
 * programs are closed after each one.
 */
const home = mkdtempSync(path.join(tmpdir(), 'movri-titles-'));
const at = (name: string) => path.join(home, name);
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** The film is red; its titles add what the test looks for. */
function redFilm(mode: 'simple' | 'advanced', ...pictures: string[]): string {
  // The second track starts empty, above the red clip.
  const context = testTimeline({ V1: [testClip(0, 25, { itemId: 'red' })], V2: [] });
  addTestItem(context, { id: 'red', kind: 'color-matte', color: '#ff0000' });
  pictures.forEach((file, i) => {
    // The project holds just the path, so the picture file has to be written before the program
    // opens it. The first picture sits at 0.25 of the width and the second at 0.75, each 0.3 in
    // size, which leaves red at 0.5 between them.
    const layer = createLayer('file', { filePath: at(file), size: [0.3, 0.3], position: [0.25 + 0.5 * i, 0.5] });
    placeTitle(context, { ...createGraphic(file), layers: [layer] }, { at: 0, seconds: 1 });
  });
  writeFileSync(at('Film.corvel'), toText({ ...context.project, movri: { mode } }, '1.0.0'));
  return at('Film.corvel');
}

test('the pictures of titles are in the film that the simple editor exports, whatever their format', async () => {
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=c=0x0000ff:s=64x64', '-frames:v', '1', at('blue.tif')]);
  writeFileSync(at('green.svg'), '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10"><path fill="#0f0" d="M0 0h10v10H0z"/></svg>');
  const film = await exportedFilm(home, redFilm('simple', 'blue.tif', 'green.svg'), 'Pictures');
  // The crop gives four pixels of three bytes, and the first pixel is enough. The strongest
  // channel is compared, not exact values, because encoding a film shifts its colours a little.
  const strongestAt = (x: number) => {
    const [red = 0, green = 0, blue = 0] = execFileSync('ffmpeg', [
      '-v', 'error', '-i', film, '-frames:v', '1', '-vf', `crop=2:2:iw*${x}:ih/2`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-',
    ]);
    // The index of the largest channel picks its letter: 10, 20, 240 gives index 2, so B. On a tie
    // the earlier channel wins.
    return 'RGB'[[red, green, blue].indexOf(Math.max(red, green, blue))];
  };
  // Blue and green prove that the TIFF and the SVG were drawn, and red in the middle that neither
  // covers the whole film.
  expect([0.25, 0.5, 0.75].map(strongestAt)).toEqual(['B', 'R', 'G']);
});

test('somebody types on the picture, moves the title there, and sees what is selected', async () => {
  const { page } = await startProgram({ args: [redFilm('advanced')], settings: { onboardingDone: true } });
  await page.getByText('Captions and Graphics').first().click();
  const picture = page.getByRole('img', { name: 'program monitor picture' });
  await picture.waitFor();
  await page.getByRole('button', { name: /^Type Tool/ }).click();
  const { x, y, width, height } = (await picture.boundingBox())!;
  // The click sets where the title begins, at 0.2 of the width and of the height.
  await page.mouse.click(x + width * 0.2, y + height * 0.2);
  await page.keyboard.type('Above the fjord');
  await page.getByRole('button', { name: /^Selection Tool/ }).click();
  // Grabs the text a little to the right of where it begins, so the press lands on letters.
  await page.mouse.move(x + width * 0.25, y + height * 0.2);
  await page.mouse.down();
  // The hand goes 0.2 to the right and 0.3 down, which takes the title from 0.2, 0.2 to 0.4, 0.5.
  // In steps, since a drag needs movements between press and release.
  await page.mouse.move(x + width * 0.45, y + height * 0.5, { steps: 4 });
  await page.mouse.up();
  const text = await page.getByRole('textbox', { name: 'Text', exact: true }).inputValue();
  const positions = await Promise.all(['Position X', 'Position Y'].map((name) => page.getByRole('spinbutton', { name }).inputValue()));
  // Positions are compared in tenths: 0.4 becomes 4, and 0.41 still does, so rounding to whole
  // pixels on the monitor does not fail the test.
  expect([text, ...positions.map((value) => Math.round(Number(value) * 10))]).toEqual(['Above the fjord', 4, 5]);
  await until(() => page.locator('.drawing-frame').isVisible(), 'the frame around it');
});
