import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import type { Part } from './footage';
import { beepsIn, numbersOn } from './footage';
import { closePrograms, startProgram, until } from './program';
import { CUT, cutRushes, keys, showsClips } from './rushes';

/** Somebody who cuts for a living goes from the rushes to a cut, and gets every frame and sound in its place. */

const FPS = 25;
const home = mkdtempSync(path.join(tmpdir(), 'movri-rushes-'));
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/** Where an upright picture stands in the film's. */
const UPRIGHT = { left: 0.5 - (9 / 16) ** 2 / 2, top: 0, width: (9 / 16) ** 2, height: 1 };
/** What is seen: from which frame on, which number first, and how many numbers a frame. */
const SEEN: readonly [from: number, to: number, number: number, step: number, part?: Part][] = [
  [0, 40, 525, 1], [40, 108, 240 + 33 * 0.959, 0.959], [108, 128, 3596 + 30 * 2.3976, 2.3976, UPRIGHT], [128, 168, 610, 1],
  [168, 198, 1035, 1], [198, 238, 2130, 2], [238, 268, 1105, 1],
];
/** What is heard: from which frame on, and at which frame of its scene it begins. */
const HEARD = [[0, 40, 25], [40, 96, 33], [96, 128, 18], [128, 168, 110], [168, 268, 60]] as const;

test('rushes of many cameras are sorted, lined up, cut, trimmed and exported, with every frame and beep in its place', async () => {
  const program = await startProgram({ settings: { onboardingDone: true }, args: [await cutRushes(home)], env: { HOME: home } });
  const film = path.join(home, 'Videos/Cut.mp4');
  await showsClips(program, 'V1', CUT);
  await keys(program, 'Control+m');
  await program.page.getByRole('textbox', { name: 'Output' }).fill(film);
  await program.page.getByRole('button', { name: 'Export', exact: true }).click();
  await until(() => existsSync(film), 'the exported film', 60_000);

  const wrong = await Promise.all(SEEN.map(async ([from, to, first, step, part]) => {
    const numbers = (await numbersOn(film, part)).slice(from, to);
    return numbers.map((number, i) => [from + i, number, first + i * step] as const).filter(([, number, due]) => Math.abs(number - due) > 0.7);
  }));
  expect(wrong.flat()).toEqual([]);
  const due = HEARD.flatMap(([from, to, first]) => Array.from({ length: 20 }, (_, second) => from - first + (second + 0.5) * FPS).filter((frame) => frame >= from && frame < to));
  const beeps = (await beepsIn(film)).map((seconds) => seconds * FPS);
  expect(beeps.length).toBe(due.length);
  expect(Math.max(...beeps.map((beep, i) => Math.abs(beep - due[i]!)))).toBeLessThan(0.6);
});
