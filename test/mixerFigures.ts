/*
 * Measures how soon an audio track mixer of 50 tracks is drawn after a click on its tab, and how
 * much page work it adds to a displayed frame during playback. It writes a film with one long
 * noise clip, opens it in a running program and switches the tab back and forth while nothing
 * plays. Then it starts playback and measures with the mixer hidden and shown by turns. The
 * medians are returned beside their limits, and comparing them is left to the caller.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { CDPSession, Page } from 'playwright-core';
import { toText } from '../renderer/model/saving/projectText';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import { createProject } from '../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../src/core/model/sequence';
import { drawnTimes, spread } from './drawnTimes';
import { startProgram } from './program';

const TRACKS = 50;
const SECONDS = 120;
const OPENINGS = 15;
/** Milliseconds for which the meters are watched, and how often. */
const [WATCHED, TURNS] = [4000, 4];

/** What the page does by itself. Painting depends on the graphics card. */
const WORK = new Set(['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration']);

/** Milliseconds that the page works for each frame of the display. */
async function workPerFrame(page: Page, session: CDPSession): Promise<number> {
  // The browser gives running totals in seconds, so only the difference of two readings tells
  // anything. Times 1000 makes milliseconds.
  const taken = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.reduce((sum, { name, value }) => (WORK.has(name) ? sum + value * 1000 : sum), 0);
  };
  const before = await taken();
  const frames = await page.evaluate((watched) => new Promise<number>((resolve) => {
    const start = performance.now();
    let count = 0;
    const next = () => {
      // Counting before the clock is read makes the answer at least 1, so the division below never
      // meets zero.
      count++;
      if (performance.now() - start < watched) requestAnimationFrame(next);
      else resolve(count);
    };
    requestAnimationFrame(next);
  }), WATCHED);
  // For example, 1200 ms of work over 240 frames is 5 ms a frame. The counting loop adds to it,
  // but does so with and without the mixer and so drops out of the difference.
  return (await taken() - before) / frames;
}

/** How soon the mixer of a large film is there, and what its meters cost while the film plays. */
export async function mixerFigures(): Promise<{ name: string; ms: number; limit: number }[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.wav');
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `anoisesrc=c=pink:a=0.3:d=${SECONDS}`, take]);
    const project = createProject('Mixed');
    const sequence = createSequence('Cut', defaultSequenceSettings(), 1, TRACKS);
    const item = testItem(project, 'take', { length: SECONDS * 25, picture: false });
    item.media!.path = take;
    sequence.audioTracks[0]!.clips = [createClip({ kind: 'audio', itemId: item.id, duration: SECONDS * 25, sourceDuration: SECONDS * 25 })];
    project.sequences[sequence.id] = sequence;
    Object.assign(project, { activeSequenceId: sequence.id, movri: { mode: 'advanced', advancedEdited: true } });
    const film = path.join(program.folder, 'Mixed.corvel');
    writeFileSync(film, toText(project, '1.0.0'));
    await program.startAgain([film]);
    const { page } = program;
    const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click();
    await tab('Effect Controls');
    for (const name of ['Window', 'Audio Track Mixer']) await page.getByRole('menuitem', { name, exact: true }).or(page.getByRole('menuitemcheckbox', { name, exact: true })).click();
    await tab('Effect Controls');
    const press = await drawnTimes(page, 'pointerdown', 'heard');
    const opened: number[] = [];
    for (let opening = 0; opening < OPENINGS; opening++) {
      // The answer is dropped: it would hold the earlier click on the other tab.
      await press();
      await tab('Audio Track Mixer');
      await page.waitForTimeout(300);
      opened.push(...await press());
      await tab('Effect Controls');
      await page.waitForTimeout(100);
    }
    const session = await page.context().newCDPSession(page);
    await session.send('Performance.enable');
    await page.keyboard.press('Space');
    // From here, playback takes about 3 + 4 * 9 = 39 s, well within the 120 s of the take.
    await page.waitForTimeout(3000);
    const costs: number[] = [];
    for (let turn = 0; turn < TURNS; turn++) {
      // Both states are measured in each turn, so that a slow drift during playback weighs on both
      // alike.
      const without = await workPerFrame(page, session);
      await tab('Audio Track Mixer');
      await page.waitForTimeout(500);
      costs.push(await workPerFrame(page, session) - without);
      await tab('Effect Controls');
      await page.waitForTimeout(500);
    }
    return [
      { name: `open the mixer of ${TRACKS} tracks`, ms: spread(opened).median, limit: 200 },
      { name: 'its meters, for each frame of the display', ms: spread(costs).median, limit: 1 },
    ];
  } finally {
    await program.close();
  }
}
