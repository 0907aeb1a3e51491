import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import type { DocumentFigure } from '../renderer/bench/documentFigures';
import { toText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf, voiceTrack } from '../renderer/model/simple/lanes';
import { newProject } from '../renderer/model/simple/project';
import { testItem } from '../renderer/model/simple/testFilm';
import { addText } from '../renderer/model/simple/titles/simpleText';
import { createClip } from '../src/core/model/clip';
import type { Project } from '../src/core/model/project';
import { drawnTimes, spread } from './drawnTimes';
import { editorSwitches } from './editorSwitches';
import { openToDrawn } from './openToDrawn';
import { pressToDrawn } from './pressToDrawn';
import { startProgram } from './program';

const CLIPS = 2000;
/** Names in the film for which everything over its shots goes along with these. */
const TITLES = 200;
/** Frames of each clip: together they last an hour. */
const LENGTH = 54;
/** Of the wheel, from the whole film to clips whose edges can be grabbed. */
const NOTCHES = 14;
/** Of the hand. */
const STEPS = 30;

/** An hour of pictures with their sounds, all from one file, and some titles, each over a picture. */
function hourOfClips(file: string, titles: number): Project {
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
  for (let i = 0; i < titles; i++) addText(project, 'lower-simple', Math.floor(i * CLIPS / titles) * LENGTH + 5, LENGTH - 10);
  return project;
}

const shots = (page: Page) => page.getByRole('group', { name: 'Video', exact: true }).locator('[data-clip]');

const middleOf = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }) => [x + width / 2, y + height / 2] as const;

/** Milliseconds from the press of Delete until one clip less is drawn, and the thousands behind it in their new places. */
const deletions = (page: Page): Promise<number> => pressToDrawn(page, 'Delete', async (run) => {
  await page.mouse.click(...middleOf((await shots(page).nth(run).boundingBox())!));
  // After a click the editor would take the keys, before the clock.
  await page.keyboard.press('Tab');
});

/** Milliseconds from a movement of the hand that trims a clip until that is drawn: the middle one of several. */
async function trimSteps(page: Page): Promise<number> {
  const { mouse, keyboard } = page;
  // Later others come before it.
  const clip = page.locator(`[data-clip="${await shots(page).nth(100).getAttribute('data-clip')}"]`);
  await mouse.move(...middleOf((await clip.boundingBox())!));
  await keyboard.down('Control');
  for (let notch = 0; notch < NOTCHES; notch++) await mouse.wheel(0, -100);
  await keyboard.up('Control');
  await page.waitForTimeout(2000);
  const { x, y, width, height } = (await clip.boundingBox())!;
  const [edge, down] = [x + width - 2, y + height * 0.8];
  await mouse.move(edge, down);
  await mouse.down();
  const takeTimes = await drawnTimes(page, 'pointermove', 'heard');
  for (let step = 1; step <= STEPS; step++) {
    // Each a frame of the film further.
    await mouse.move(edge - 4 - 2 * step, down);
    await page.waitForTimeout(50);
  }
  await mouse.up();
  return spread(await takeTimes()).median;
}

/** Starts the program, opens the film there and measures what is wanted. */
async function withFilm(titles: number, measure: (page: Page, opened: number) => Promise<DocumentFigure[]>): Promise<DocumentFigure[]> {
  const program = await startProgram({ settings: { onboardingDone: true } });
  try {
    const take = path.join(program.folder, 'take.mp4');
    const film = path.join(program.folder, 'An hour.movrivid');
    execFileSync('ffmpeg', [
      '-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=4', '-f', 'lavfi', '-i', 'sine=d=4', '-pix_fmt', 'yuv420p', take,
    ]);
    writeFileSync(film, toText(hourOfClips(take, titles), '1.0.0'));
    const opened = await openToDrawn(program, film, '[data-clip]');
    return await measure(program.page, opened);
  } finally {
    await program.close();
  }
}

async function cuttingFigures(page: Page, film: string): Promise<DocumentFigure[]> {
  const split = await pressToDrawn(page, 's', 'Shift+ArrowRight');
  const deleted = await deletions(page);
  const trimmed = await trimSteps(page);
  return [
    { name: `split a clip of ${film}, from press to drawn`, ms: split, limit: 25 },
    { name: 'delete one, from press to drawn', ms: deleted, limit: 50 },
    { name: 'a step of the hand that trims one', ms: trimmed, limit: 25 },
  ];
}

/**
 * How long the whole program takes to open a film with 2,000 clips, to cut, delete and trim one of them, also below titles, to change
 * editors, and to show menus and workspaces there.
 */
export async function editFigures(): Promise<DocumentFigure[]> {
  const plain = await withFilm(0, async (page, opened) => {
    const cutting = await cuttingFigures(page, '2,000');
    const { toAdvanced, toSimple } = await editorSwitches(page);
    await page.getByRole('radio', { name: 'Advanced', exact: true }).click();
    // After a click the editor would take the keys, before the menu and the clock.
    await page.keyboard.press('Tab');
    await page.getByRole('menuitem', { name: 'File' }).focus();
    const menu = await pressToDrawn(page, 'ArrowDown', 'Escape');
    await page.keyboard.press('Escape');
    const workspace = await pressToDrawn(page, 'Alt+Shift+5', 'Alt+Shift+6');
    return [
      { name: 'open an hour of 2,000 clips from the file manager', ms: opened, limit: 2000 },
      ...cutting,
      { name: 'take an hour of 2,000 clips to the advanced editor', ms: toAdvanced, limit: 1000 },
      { name: 'and back to the simple one', ms: toSimple, limit: 1000 },
      { name: 'open a menu there, from press to drawn', ms: menu, limit: 50 },
      { name: 'change to another workspace, from press to drawn', ms: workspace, limit: 200 },
    ];
  });
  return [...plain, ...await withFilm(TITLES, (page) => cuttingFigures(page, `2,000 below ${TITLES} titles`))];
}
