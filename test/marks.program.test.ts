import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { fromText } from '../renderer/model/saving/projectText';
import { makeShot, numbersOn, SHOTS } from './footage';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';
import { forward, keys, pressClip, showsClips } from './rushes';

/** What is marked by eye, at cuts and by X goes into the film and out of it frame by frame, and is still marked on the next day. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-marks-'));
const at = (name: string) => path.join(home, name);
/** Their frames have the numbers from 1000, 2000 and 3000 on. */
const shots = [['Base.mp4', 4], ['Walk.mp4', 2], ['Sea.mp4', 2]] as const;
beforeAll(async () => {
  mkdirSync(at('Videos'));
  // Answers the question where to save.
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${at('Cut.corvel')}'\n`);
  chmodSync(at('zenity'), 0o755);
  await Promise.all(shots.map(([file, seconds], i) => (
    makeShot(home, { file, rate: '25', size: [320, 180], seconds, scene: { name: file, from: 40 * (i + 1) }, codec: SHOTS.phone.codec }))));
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const start = (...args: string[]) =>
  startProgram({ args, settings: { onboardingDone: true, mode: 'advanced' }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } });
const item = ({ page }: Program, name: string) => page.getByRole('gridcell', { name, exact: true });
const from = (first: number, count: number) => Array.from({ length: count }, (_, i) => first + i);

async function exported(program: Program, name: string, range: string): Promise<number[]> {
  const { page } = program;
  await keys(program, 'Control+m');
  await page.getByRole('textbox', { name: 'Output' }).fill(at(`Videos/${name}`));
  await page.getByRole('combobox', { name: 'Source range' }).selectOption({ label: range });
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await until(() => existsSync(at(`Videos/${name}`)), name, 60_000);
  return numbersOn(at(`Videos/${name}`));
}

test('the frame on screen is in the range, wherever that was marked, and no sliver of another shot', async () => {
  const program = await start();
  const { page } = program;
  await page.getByRole('button', { name: 'Create project' }).click();
  await item(program, 'Untitled project').waitFor();
  await program.dropFiles(200, 350, shots.map(([file]) => at(file)));
  await page.getByText('Imported 3 item(s).').waitFor();
  await item(program, 'Base.mp4').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'New Sequence From Clip' }).click();

  let before = ['Base 0-100'];
  /** Marks a shot and the film, puts that in, and once more after an undo. */
  const add = async (shot: string, inShot: string[], inFilm: string[], put: string, clips: string[]) => {
    await item(program, shot).click({ clickCount: 2 });
    await keys(program, ...inShot);
    await pressClip(program, 'Base');
    await keys(program, 'Home', ...inFilm, put);
    await showsClips(program, 'V1', clips);
    await keys(program, 'Control+z');
    await showsClips(program, 'V1', before);
    await keys(program, put);
    await showsClips(program, 'V1', clips);
    before = clips;
    // What follows at once would be the same step.
    await page.waitForTimeout(400);
  };
  await add('Walk.mp4', [], [...forward(50), 'i', 'End'], ',', ['Base 0-50', 'Walk 50-100', 'Base 100-150']);
  await add('Sea.mp4', [], ['ArrowDown', 'ArrowRight', 'x', 'Home'], '.', ['Base 0-50', 'Sea 50-100', 'Base 100-150']);
  await add('Sea.mp4', ['End', 'o'], ['i', 'ArrowDown', 'o'], '.', ['Sea 0-50', 'Sea 50-100', 'Base 100-150']);
  await add('Walk.mp4', ['Home', ...forward(10), 'i'], ['ArrowDown', 'ArrowDown', 'i', ...forward(19), 'o'], '.', ['Sea 0-50', 'Sea 50-100', 'Walk 100-120', 'Base 120-150']);
  await add('Walk.mp4', ['Home', ...forward(20), 'i', ...forward(9), 'o'], ['i', ...forward(9), 'o'], ',', ['Walk 0-10', 'Sea 10-60', 'Sea 60-110', 'Walk 110-130', 'Base 130-160']);
  const film = [...from(2020, 10), ...from(3000, 50), ...from(3000, 50), ...from(2010, 20), ...from(1070, 30)];
  expect(await exported(program, 'whole.mp4', 'Entire Sequence')).toEqual(film);
}, 300_000);
