import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

/** Whatever happens to the program or its files, a person's work is there afterwards. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-saving-'));
const film = path.join(home, 'Holiday.movrivid');
const options = { settings: { onboardingDone: true, autosaveSeconds: 10 }, env: { HOME: home, PATH: `${home}:${process.env.PATH}` } };

beforeAll(() => {
  mkdirSync(path.join(home, 'Videos'));
  // Answers the question where to save with the film, and any other with its first button.
  writeFileSync(path.join(home, 'zenity'), `#!/bin/sh\ncase "$*" in *--save*) echo '${film}';; esac\n`);
  chmodSync(path.join(home, 'zenity'), 0o755);
});
afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const button = ({ page }: Program, name: string) => page.getByRole('button', { name, exact: true });
const titles = ({ page }: Program) => page.locator('[data-clip]').count();

/** Puts one more title at the film's end. */
async function addTitle(program: Program): Promise<void> {
  const before = await titles(program);
  await program.page.keyboard.press('Escape');
  await program.page.keyboard.press('End');
  await program.page.keyboard.press('t');
  await until(async () => await titles(program) === before + 1, 'the title');
}

async function saveFilmWithTitle(program: Program): Promise<void> {
  await button(program, 'Create project').click();
  await program.page.getByText('Drag clips here').waitFor();
  await addTitle(program);
  await program.page.keyboard.press('Escape');
  await program.page.keyboard.press('Control+s');
  await until(() => readdirSync(home).includes(path.basename(film)), 'the file');
}

test('work that was closed without saving is offered wherever its film is opened, and kept until that is answered', async () => {
  const program = await startProgram(options);
  await saveFilmWithTitle(program);
  const copies = () => readdirSync(path.join(program.userData, 'autosave'));
  await addTitle(program);
  await program.page.close({ runBeforeUnload: true });
  expect(await program.ended()).toBe(0);
  expect(copies()).toHaveLength(1);

  // A double-click on the film, answered by Escape: nothing opens, nothing is lost.
  await program.start([film]);
  await program.page.getByText('Recover your unsaved work?').waitFor();
  await program.page.keyboard.press('Escape');
  await button(program, 'Create project').waitFor();
  expect(copies()).toHaveLength(1);

  await program.page.getByRole('row', { name: 'Holiday' }).dblclick();
  await button(program, 'Recover').click();
  await until(async () => await titles(program) === 2, 'the second title');
  await program.page.keyboard.press('Control+s');
  await until(() => copies().length === 0, 'the copy to be settled');
  expect(readFileSync(film, 'utf8').match(/"kind": "graphic"/g)).toHaveLength(2);
});

test('killed in the middle of steady work, the program has all but the last moments', async () => {
  const program = await startProgram(options);
  await saveFilmWithTitle(program);
  for (let n = 0; n < 8; n++) {
    await addTitle(program);
    await program.page.waitForTimeout(2000);
  }
  await program.crash();
  await program.start();
  await button(program, 'Recover').click();
  await program.page.locator('[data-clip]').first().waitFor();
  expect(await titles(program)).toBeGreaterThan(4);
});
