import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { toText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf, voiceTrack } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { testItem } from '../renderer/model/simple/testFilm';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { pressToDrawn } from './pressToDrawn';
import { startProgram } from './program';

const CLIPS = 2000;
/** Frames of each clip: together they last an hour. */
const LENGTH = 54;
const SWITCHES = 5;

/** An hour of pictures with their sounds, all from one file. */
function hourOfClips(file: string): Project {
  const project = newProject('An hour', '16:9');
  const item = testItem(project, 'take', { length: 2 * LENGTH, width: 320 });
  Object.assign(item.media!, { path: file });
  for (let i = 0; i < CLIPS; i++) {
    const fields = {
      itemId: item.id, name: `Take ${i + 1}`, start: i * LENGTH, duration: LENGTH, inPoint: i % LENGTH, sourceDuration: 2 * LENGTH, linkId: `take ${i}`,
    };
    mainTrack(seqOf(project)).clips.push(createClip({ ...fields, kind: 'video' }));
    voiceTrack(seqOf(project)).clips.push(createClip({ ...fields, kind: 'audio' }));
  }
  return project;
}

/** Milliseconds from a press on the other editor's name until that editor is drawn: the middle one of several. */
async function switches(page: Page): Promise<{ toAdvanced: number; toSimple: number }> {
  const taken: Record<'Advanced' | 'Simple', number[]> = { Advanced: [], Simple: [] };
  for (let run = 0; run < SWITCHES; run++) {
    for (const [name, drawn] of [['Advanced', '.advanced'], ['Simple', '[data-clip]']] as const) {
      const pressed = performance.now();
      await page.getByRole('radio', { name, exact: true }).click();
      await page.waitForSelector(drawn);
      await page.evaluate(() => new Promise((frame) => { requestAnimationFrame(() => setTimeout(frame)); }));
      taken[name].push(performance.now() - pressed);
      await page.waitForTimeout(500);
    }
  }
  const middle = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;
  return { toAdvanced: middle(taken.Advanced), toSimple: middle(taken.Simple) };
}

/**
 * How long the whole program takes to open a film with 2,000 clips, to cut one of them, to change editors, and to show
 * menus and workspaces there.
 */
export async function editFigures(): Promise<DocumentFigure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.mp4');
    const film = path.join(program.folder, 'An hour.movrivid');
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=4', '-f', 'lavfi', '-i', 'sine=d=4', '-pix_fmt', 'yuv420p', take,
    ]);
    writeFileSync(film, toText(hourOfClips(take), '1.0.0'));
    const { page } = program;
    const asked = performance.now();
    const handedOver = program.startAgain([film]);
    await page.waitForSelector('[data-clip]');
    const opened = performance.now() - asked;
    await handedOver;
    // Until pictures and sounds are read.
    await page.waitForTimeout(2000);
    const split = await pressToDrawn(page, 's', 'Shift+ArrowRight');
    const { toAdvanced, toSimple } = await switches(page);
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    // After a click the editor would take the keys, before the menu and the clock.
    await page.keyboard.press('Tab');
    await page.getByRole('menuitem', { name: 'File' }).focus();
    const menu = await pressToDrawn(page, 'ArrowDown', 'Escape');
    await page.keyboard.press('Escape');
    const workspace = await pressToDrawn(page, 'Alt+Shift+5', 'Alt+Shift+6');
    return [
      { name: 'open an hour of 2,000 clips from the file manager', ms: opened, limit: 2000 },
      { name: 'split a clip of 2,000, from press to drawn', ms: split, limit: 25 },
      { name: 'take an hour of 2,000 clips to the advanced editor', ms: toAdvanced, limit: 1000 },
      { name: 'and back to the simple one', ms: toSimple, limit: 1000 },
      { name: 'open a menu there, from press to drawn', ms: menu, limit: 50 },
      { name: 'change to another workspace, from press to drawn', ms: workspace, limit: 200 },
    ];
  } finally {
    await program.close();
  }
}
