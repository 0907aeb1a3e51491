/*
 * Measures how many pictures a second the program monitor shows while a 1080p film plays, and how
 * long a step of one frame takes. It makes two test videos, builds a project from them and opens
 * it in a running program. A hook in the page then notes when each picture is drawn. Playing and
 * stepping both read that shared list, so the hook must be set before either.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { benchFilm } from '../renderer/bench/benchProject';
import { toText } from '../renderer/model/saving/projectText';
import { startProgram } from './program';

/**
 * A time should stay below its limit, a rate should reach its target.
 */
type Figure = { name: string } & ({ ms: number; limit: number } | { framesPerSecond: number; target: number });

const [FPS, WIDTH, HEIGHT, SECONDS] = [30, 1920, 1080, 10];
const STEPS = 15;

/** Counts the pictures that the program monitor shows from now on, and when. */
const countPictures = (page: Page): Promise<void> => page.evaluate(() => {
  const times: number[] = [];
  Object.assign(globalThis, { pictureTimes: times });
  // The program monitor's canvas is the last in the page. It is looked up once, so a source
  // monitor opened later isn't counted.
  const program = [...document.querySelectorAll('canvas.monitor-picture')].at(-1);
  const { prototype } = CanvasRenderingContext2D;
  const put = prototype.putImageData as (...given: unknown[]) => void;
  // Not an arrow function, because it needs the drawing context as its own this.
  prototype.putImageData = function putAndCount(this: CanvasRenderingContext2D, ...given: unknown[]) {
    put.apply(this, given);
    if (this.canvas === program) times.push(performance.now());
  };
});

/** Pictures a second, from their times. The first and the last may be a little early or late. */
const rateOf = (times: readonly number[]): number => FPS * (times.length - 1) / Math.max(1, Math.round((times.at(-1)! - times[0]!) * FPS / 1000));

/** Pictures a second while the film plays across its dissolve. */
async function playedRate(page: Page, meanwhile?: () => Promise<unknown>): Promise<number> {
  await page.keyboard.press('Home');
  await page.waitForTimeout(1000);
  await page.keyboard.press('Space');
  // Playback gets 4 seconds to settle. Their pictures are left out by the count taken next.
  await page.waitForTimeout(4000);
  const taken = () => page.evaluate(() => (globalThis as unknown as { pictureTimes: number[] }).pictureTimes);
  const before = (await taken()).length;
  const end = Date.now() + 8000;
  while (Date.now() < end) {
    await meanwhile?.();
    await page.waitForTimeout(50);
  }
  const times = await taken();
  await page.keyboard.press('Space');
  // 240 pictures over 7967 ms span 239 frames and give 30 * 239 / 239 = 30. With every second one
  // missing, 120 over 7933 ms give 30 * 119 / 238 = 15.
  return rateOf(times.slice(before));
}

/** Milliseconds from a click until the next frame is shown: the middle one of several. */
async function stepTime(page: Page): Promise<number> {
  const taken: number[] = [];
  // Capturing at the window starts the clock before the button's own handler runs.
  await page.evaluate(() => addEventListener('click', () => Object.assign(globalThis, { pressed: performance.now() }), { capture: true }));
  for (let step = 0; step < STEPS; step++) {
    await page.getByRole('button', { name: /^Step forward/ }).last().click();
    await page.waitForTimeout(400);
    taken.push(await page.evaluate(() => {
      const { pictureTimes, pressed } = globalThis as unknown as { pictureTimes: number[]; pressed: number };
      // The first picture at or after the click. If none came during the wait, the step counts as
      // endless.
      return (pictureTimes.find((time) => time >= pressed) ?? Infinity) - pressed;
    }));
  }
  // Index 15 >> 1 = 7 is the eighth of 15 sorted times, so a few endless steps don't spoil the
  // result.
  return taken.sort((a, b) => a - b)[STEPS >> 1]!;
}

/** How smoothly the advanced editor's monitors play and step. */
export async function monitorFigures(): Promise<Figure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const facts = {
      duration: SECONDS, hasVideo: true, hasAudio: true, width: WIDTH, height: HEIGHT, frameRate: FPS, videoCodec: 'avc', audioCodec: 'aac',
      sampleRate: 48_000, channels: 1, sounds: [{ codec: 'aac', channels: 1, sampleRate: 48_000 }], decodable: true,
    };
    const files = ['testsrc2', 'mandelbrot'].map((picture) => {
      const file = path.join(program.folder, `${picture}.mp4`);
      execFileSync('ffmpeg', [
        '-v', 'error', '-f', 'lavfi', '-i', `${picture}=s=${WIDTH}x${HEIGHT}:r=${FPS}`, '-f', 'lavfi', '-i', 'sine', '-t', String(SECONDS),
        '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', file,
      ]);
      return { path: file, facts };
    });
    const { project } = benchFilm(files, { fps: FPS, width: WIDTH, height: HEIGHT });
    Object.assign(project, { movri: { mode: 'advanced', advancedEdited: true } });
    const film = path.join(program.folder, 'Played.corvel');
    writeFileSync(film, toText(project, '1.0.0'));
    await program.startAgain([film]);
    const { page } = program;
    await page.locator('.monitor-area').last().click();
    await countPictures(page);
    // The rate of this first run is dropped, so that work done only once doesn't count.
    await playedRate(page);
    const alone = await playedRate(page);
    const step = await stepTime(page);
    const muted = page.getByRole('button', { name: /^Mute/ }).first();
    const edited = await playedRate(page, () => muted.click());
    await page.getByText('mandelbrot.mp4').first().dblclick();
    await page.getByRole('button', { name: 'Gang' }).first().click();
    await page.locator('.monitor-area').last().click();
    const ganged = await playedRate(page);
    return [
      { name: 'play 1080p with a dissolve and a title at half size', framesPerSecond: alone, target: FPS },
      { name: 'the same while its sound is edited all the time', framesPerSecond: edited, target: FPS },
      { name: 'the same beside a source monitor that moves along', framesPerSecond: ganged, target: 0.9 * FPS },
      { name: 'step to the next frame in 1080p', ms: step, limit: 50 },
    ];
  } finally {
    await program.close();
  }
}
