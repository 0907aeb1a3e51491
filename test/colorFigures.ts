import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { toText } from '../renderer/model/saving/projectText';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { createProject } from '../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { rational } from '../src/core/time/rational';
import { startProgram } from './program';

type Figure = { name: string } & ({ ms: number; limit: number } | { framesPerSecond: number; target: number });

const [SECONDS, RATE, WIDTH, HEIGHT] = [20, 25, 1920, 1080];
const STEPS = 15;
const PLAYED_MS = 5000;

function filmOf(file: string): Project {
  const project = createProject('Graded');
  const length = SECONDS * RATE;
  const sequence = createSequence('Cut', { ...defaultSequenceSettings(), frameWidth: WIDTH, frameHeight: HEIGHT, timebase: rational(RATE) }, 1, 1);
  const item = testItem(project, 'take', { length, width: WIDTH });
  item.media!.path = file;
  Object.assign(item.media!.video!, { width: WIDTH, height: HEIGHT, frameRate: rational(RATE) });
  sequence.videoTracks[0]!.clips.push(createClip({ kind: 'video', itemId: item.id, name: 'take', duration: length, sourceDuration: length }));
  project.sequences[sequence.id] = sequence;
  Object.assign(project, { activeSequenceId: sequence.id, movri: { mode: 'advanced', advancedEdited: true } });
  return project;
}

/** Notes from now on when monitors and scopes show new pictures, and when the pointer moves. */
const watchPictures = (page: Page): Promise<void> => page.evaluate(() => {
  const times = { monitor: [] as number[], scopes: [] as number[], moved: 0 };
  Object.assign(globalThis, { shownAt: times });
  const { prototype } = CanvasRenderingContext2D;
  const put = prototype.putImageData as (...given: unknown[]) => void;
  prototype.putImageData = function putAndNote(this: CanvasRenderingContext2D, ...given: unknown[]) {
    put.apply(this, given);
    if (this.canvas.matches('.monitor-picture')) times.monitor.push(performance.now());
    if (this.canvas.matches('.scope > canvas')) times.scopes.push(performance.now());
  };
  addEventListener('pointermove', () => { times.moved = performance.now(); }, { capture: true });
});

type Shown = Record<'monitor' | 'scopes', number[]> & { moved: number };
const shownAt = (page: Page) => page.evaluate(() => (globalThis as unknown as { shownAt: Shown }).shownAt);

const middle = (times: number[]): number => times.sort((a, b) => a - b)[times.length >> 1]!;

/** Milliseconds from a step of a colour wheel until monitor and scopes show it. */
async function wheelSteps(page: Page): Promise<{ monitor: number; scopes: number }> {
  await page.getByRole('button', { name: 'Collapse Basic Correction' }).click();
  await page.getByRole('button', { name: 'Expand Color Wheels & Match' }).click();
  const { x, y, width, height } = (await page.getByRole('slider', { name: 'Midtones', exact: true }).boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  const taken: Record<'monitor' | 'scopes', number[]> = { monitor: [], scopes: [] };
  for (let step = 0; step < STEPS; step++) {
    await page.waitForTimeout(400);
    await page.mouse.move(x + width * (step % 2 ? 0.3 : 0.7), y + height / 2);
    await page.waitForTimeout(400);
    const { moved, ...times } = await shownAt(page);
    for (const what of ['monitor', 'scopes'] as const) taken[what].push((times[what].find((time) => time >= moved) ?? Infinity) - moved);
  }
  await page.mouse.up();
  return { monitor: middle(taken.monitor), scopes: middle(taken.scopes) };
}

/** Plots a second while the film plays, and the milliseconds for which the page's thread works in that time. */
async function played(page: Page): Promise<{ plots: number; busy: number }> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const busySeconds = async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value;
  await page.keyboard.press('Home');
  await page.keyboard.press('Space');
  await page.waitForTimeout(2000);
  const [before, start] = [await busySeconds(), (await shownAt(page)).scopes.length];
  await page.waitForTimeout(PLAYED_MS);
  const [after, end] = [await busySeconds(), (await shownAt(page)).scopes.length];
  await page.keyboard.press('Space');
  await session.detach();
  return { plots: (end - start) * 1000 / PLAYED_MS, busy: (after - before) * 1000 * 1000 / PLAYED_MS };
}

/** How soon a grade is seen, on the monitor and on the scopes, and what those cost a film that plays. */
export async function colorFigures(): Promise<Figure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const [take, film] = ['take.mp4', 'Graded.corvel'].map((name) => path.join(program.folder, name)) as [string, string];
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', `mandelbrot=s=${WIDTH}x${HEIGHT}:r=${RATE}`, '-t', String(SECONDS), '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', take,
    ]);
    writeFileSync(film, toText(filmOf(take), '1.0.0'));
    await program.startAgain([film]);
    const { page } = program;
    await page.getByRole('tab', { name: 'Color', exact: true }).click();
    await page.locator('.scope-lines').waitFor();
    await watchPictures(page);
    const lanes = (await page.locator('.tracks-lanes').boundingBox())!;
    await page.mouse.click(lanes.x + 30, lanes.y + 20);
    const { monitor, scopes } = await wheelSteps(page);
    const beside = await played(page);
    await page.getByRole('tab', { name: 'Effects', exact: true }).click();
    const alone = await played(page);
    return [
      { name: 'a colour wheel\'s step in 1080p, on the monitor', ms: monitor, limit: 50 },
      { name: 'the same on the scopes', ms: scopes, limit: 50 },
      { name: 'scopes beside a film that plays', framesPerSecond: beside.plots, target: 10 },
      { name: 'what each plot takes of the page\'s thread', ms: Math.max(0, beside.busy - alone.busy) / beside.plots, limit: 15 },
    ];
  } finally {
    await program.close();
  }
}
