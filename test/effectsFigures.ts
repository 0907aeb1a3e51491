import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { newEffect } from '../renderer/model/effects/effects';
import { toText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { testItem } from '../renderer/model/simple/testFilm';
import { createMask } from '../renderer/render/masks/mask';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { startProgram } from './program';
import { stepToShown } from './stepToShown';

type Figure = { name: string } & ({ ms: number; limit: number } | { speed: number; target: number } | { framesPerSecond: number; target: number });

const [SECONDS, RATE] = [12, 30];

/** A full grade on a film in 1080p. What is analysed, a mask and a shaky camera, isn't drawn. */
function gradedFilm(file: string): Project {
  const project = newProject('Graded', '16:9');
  const length = SECONDS * RATE;
  const item = testItem(project, 'take', { length, width: 1920 });
  Object.assign(item.media!, { path: file });
  const grade = newEffect('ruzudod', undefined, { exposure: 0.2, contrast: 10, temperature: 8, vibrance: 10, shadowsLuma: 5 });
  const blur = { ...newEffect('gaussian-blur', undefined, { blurriness: 4 }), masks: [createMask('ellipse')], enabled: false };
  mainTrack(seqOf(project)).clips.push(createClip({
    kind: 'video', itemId: item.id, name: 'take', duration: length, sourceDuration: length, effects: [{ ...newEffect('warp-stabilizer'), enabled: false }, grade, blur],
  }));
  return project;
}

/** How often the program monitor shows another picture in a second while the film plays. */
const playedRate = (page: Page): Promise<number> => page.evaluate(async () => {
  const canvas = document.querySelector<HTMLCanvasElement>('canvas.monitor-picture')!;
  const small = new OffscreenCanvas(16, 9).getContext('2d', { willReadFrequently: true })!;
  let [last, count] = ['', 0];
  const start = performance.now();
  while (performance.now() - start < 4000) {
    await new Promise(requestAnimationFrame);
    small.drawImage(canvas, 0, 0, 16, 9);
    const now = small.getImageData(0, 0, 16, 9).data.join();
    if (now !== last) count++;
    last = now;
  }
  return count / 4;
});

/** How quickly effects follow the hand in the advanced editor, and how long its analyses take. */
export async function effectsFigures(): Promise<Figure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.mp4');
    const film = path.join(program.folder, 'Graded.movrivid');
    // A slow pan over one picture, so that what is followed never leaves it.
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', `mandelbrot=s=1920x1080:r=${RATE}`, '-vf', `trim=end_frame=1,loop=-1:1:0,setpts=N/${RATE}/TB,scroll=h=0.0007`,
      '-t', String(SECONDS), '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', take,
    ]);
    writeFileSync(film, toText(gradedFilm(take), '1.0.0'));
    const { page } = program;
    await program.startAgain([film]);
    await page.waitForSelector('[data-clip]');
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    await page.locator('[data-kind="clip"]').first().click();
    const tab = (name: string) => page.getByRole('tab', { name, exact: true });
    const play = page.getByRole('region', { name: 'Program Monitor' }).getByRole('button', { name: 'Play/Stop' });
    const played = async () => {
      await page.keyboard.press('Home');
      await play.click();
      const rate = await playedRate(page);
      await play.click();
      return rate;
    };
    await tab('Info').or(tab('Project')).first().click();
    await played();
    const alone = await played();
    await tab('Effect Controls').click();
    const withPanel = await played();
    const step = await stepToShown(page.getByRole('slider', { name: 'Exposure' }), ['-1', '2']);
    const timed = async (begin: Locator, end: Locator) => {
      const start = performance.now();
      await begin.click();
      await end.waitFor({ timeout: 120_000 });
      return SECONDS * 1000 / (performance.now() - start);
    };
    const steadied = await timed(page.getByRole('button', { name: 'Analyse', exact: true }), page.getByText(/^Analysed\./));
    await page.keyboard.press('Home');
    await page.getByRole('button', { name: 'Expand Gaussian Blur' }).click();
    const tracked = await timed(page.getByRole('button', { name: /^Track on/ }), page.getByText(/^Tracked \d+ frames/).first());
    return [
      { name: 'a slider of a grade in 1080p, from its step to the monitor', ms: step, limit: 50 },
      { name: 'play a graded film while its effects are shown', framesPerSecond: withPanel, target: alone },
      { name: 'measure how the camera shook in 1080p', speed: steadied, target: 1 },
      { name: 'let a mask follow a film in 1080p', speed: tracked, target: 1 },
    ];
  } finally {
    await program.close();
  }
}
