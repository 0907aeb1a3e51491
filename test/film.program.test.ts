/*
 * Plays through a whole edit with real input and then checks the exported film frame by frame and
 * beep by beep. The generated shots are dropped into the window, cut, reordered, titled, joined by
 * a transition and saved; the program is quit and started again with the saved file before it
 * exports. What the film should hold is worked out from that same saved project and the list of
 * shots, so the checks follow the cuts actually made and not the pixels that were clicked.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { fromText } from '../renderer/model/saving/projectText';
import { mainTrack, seqOf } from '../renderer/model/simple/lanes';
import { transitionAtCut } from '../renderer/model/simple/transitions';
import type { Shot } from './footage';
import { beepsDue, beepsIn, makeShot, SHOTS, wrongFrames } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** A person makes a film of what different devices filmed, by mouse and keys, and gets every frame and sound in its place. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-film-'));
const at = (name: string) => path.join(home, name);
const saved = at('Our summer.movrivid');

/**
 * The order matters: files are dropped in it, and the test later expects the sixth in front of the
 * first five. Sizes and lengths are set here to keep the films small and short.
 */
const shots: readonly Shot[] = [
  { ...SHOTS.upright, size: [540, 960], seconds: 3 },
  { ...SHOTS.camcorder, size: [1280, 720], seconds: 3 },
  { ...SHOTS.web, size: [640, 360], seconds: 3 },
  { ...SHOTS.oldCamera, seconds: 3 },
  { ...SHOTS.phone, size: [640, 360], seconds: 4, darkFrom: 2 },
  { ...SHOTS.slowMotion, size: [640, 360], seconds: 3 },
];

beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question where to save.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${saved}'\n`);
  // The program is started with this folder first in its PATH, so it runs this script in place of
  // the real dialog, which nobody would answer.
  chmodSync(at('zenity'), 0o755);
  await Promise.all(shots.map((shot) => makeShot(home, shot)));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/**
 * Only the group named Video, so that the title added later isn't counted.
 */
const clipsOn = ({ page }: Program) => page.getByRole('group', { name: 'Video', exact: true }).locator('[data-clip]');

/**
 * Where a shot has been cut in two, this is its first piece. The box is a snapshot: it has to be
 * taken anew once clips have moved.
 */
async function boxOf(program: Program, name: string): Promise<{ x: number; y: number; width: number }> {
  const box = await clipsOn(program).filter({ hasText: name }).first().boundingBox();
  if (!box) throw new Error(`${name} isn't in sight`);
  return box;
}

async function edit(program: Program): Promise<void> {
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).click();
  await page.getByText('Drag clips here').waitFor();
  await program.dropFiles(700, 300, shots.map(({ file }) => at(file)));
  // Of the camcorder and the old camera, the window only shows copies.
  await page.getByRole('button', { name: 'Prepare', exact: true }).click();
  // The window can only show this one after its copy is made, which takes longer than the usual
  // wait.
  await page.getByText('Old camera.avi is ready to edit.').waitFor({ timeout: 60_000 });
  await page.keyboard.press('Shift+Z');
  await until(async () => await clipsOn(program).count() === shots.length, 'the clips');

  // Cut off the beginning of one film.
  const web = await boxOf(program, 'From the web');
  const ruler = (await page.getByRole('slider', { name: 'Playhead' }).boundingBox())!;
  // A click in the ruler sets where the cut will be: 30% into a shot of 3 seconds, so about 0.9
  // seconds from its start.
  await page.mouse.click(web.x + web.width * 0.3, ruler.y + 12);
  await page.keyboard.press('s');
  // One shot in two pieces makes seven clips. Without the wait, the next click could select the
  // whole shot and Delete would remove all of it.
  await until(async () => await clipsOn(program).count() === shots.length + 1, 'the cut');
  // 15% lies in the left piece, which ends at 30%. The old box still holds, since a cut moves
  // nothing.
  await page.mouse.click(web.x + web.width * 0.15, web.y + 10);
  await page.keyboard.press('Delete');
  await until(async () => await clipsOn(program).count() === shots.length, 'the rest');

  // Carry the last one to the front.
  const [last, first] = [await boxOf(program, 'Slow motion'), await boxOf(program, 'Phone upright')];
  await page.mouse.move(last.x + last.width / 2, last.y + 10);
  await page.mouse.down();
  // A short pull first, so the drag is under way before the long way to the front, which goes in
  // steps as a hand would.
  await page.mouse.move(last.x + last.width / 2 - 12, last.y + 10, { steps: 3 });
  await page.mouse.move(first.x + 8, last.y + 10, { steps: 8 });
  await page.mouse.up();
  // The cut at 0:03 used below is the end of this shot of 3 seconds, so the new order has to be
  // there first.
  await until(async () => (await clipsOn(program).first().getAttribute('aria-label'))?.startsWith('Slow'), 'the new order');

  await page.keyboard.press('Home');
  await page.keyboard.press('t');
  const words = page.getByRole('textbox', { name: 'Text', exact: true });
  // Typing goes to whatever has the focus. Too early, letters of the title would act as shortcuts,
  // such as the `s` that cuts.
  await until(() => words.evaluate((field) => field === document.activeElement), 'the field for the title');
  await page.keyboard.type('Our summer');

  await page.getByRole('button', { name: 'Cut at 0:03' }).click();
  await page.getByRole('navigation', { name: 'Library' }).getByRole('button', { name: 'Transitions' }).click();
  await page.getByRole('option', { name: 'Cross dissolve' }).click();
  // The button at the cut changes its name once the transition is there, so the project isn't
  // saved without it.
  await page.getByRole('button', { name: 'Transition at 0:03' }).waitFor();
  await page.keyboard.press('Control+s');
  await until(() => existsSync(saved), 'the saved film');
}

/**
 * Answers with the path of the first export listed. The list doesn't exist before an export has
 * ended, so its appearance is what is waited for.
 */
async function exportSmall({ page, userData }: Program): Promise<string> {
  await page.getByRole('button', { name: 'Export video' }).click();
  await page.getByRole('radio', { name: 'Small file' }).click();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const list = path.join(userData, 'exports.json');
  await until(() => existsSync(list), 'the export', 120_000);
  return (JSON.parse(readFileSync(list, 'utf8')) as { path: string }[])[0]!.path;
}

test('a film of mixed material is cut, saved, opened again and exported with every frame and beep in its place', async () => {
  const program = await startProgram({ settings: { onboardingDone: true }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
  await edit(program);
  // From here on, only what was written to the file can reach the film.
  await program.quit();
  await program.start([saved]);
  await program.page.getByText(/long, 6 clips/).waitFor();
  const film = await exportSmall(program);

  const sequence = seqOf(fromText(readFileSync(saved, 'utf8')));
  const { clips } = mainTrack(sequence);
  // Slow motion was carried to the front, and the others keep the order in which they were
  // dropped.
  expect(clips.map(({ name }) => name)).toEqual([shots[5], ...shots.slice(0, 5)].map((shot) => shot!.file));
  const { num, den } = sequence.settings.timebase;
  // The timebase is a fraction: 30000 over 1001, for instance, gives about 29.97.
  const fps = num / den;
  const cut = clips[1]!.start;
  expect(transitionAtCut(sequence, cut)).toBeTruthy();
  // Frames within half a second of the cut show two shots at once and can't be matched with one.
  // At 30 frames a second and a cut at 90, these are frames 75 to 104.
  const isMixed = (frame: number) => Math.abs(frame + 0.5 - cut) < fps / 2;
  expect(await wrongFrames(film, clips, shots, fps, isMixed)).toEqual([]);

  const expected = beepsDue(clips, shots, fps);
  const beeps = await beepsIn(film);
  // Checked before the distances, as beeps are paired by index and one missing would shift all
  // that follow.
  expect(beeps.length).toBe(expected.length);
  // The worst beep counts: at 30 frames a second it may be up to 20 milliseconds off.
  expect(Math.max(...beeps.map((beep, i) => Math.abs(beep - expected[i]!)))).toBeLessThan(0.6 / fps);
});
