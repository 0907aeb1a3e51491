import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { createProject } from '../src/core/model/project';
import type { Preferences } from '../src/core/project/preferences';
import type { Program } from './program';
import { closePrograms, startProgram } from './program';

/** What somebody changes in the preferences is there after the next start. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-preferences-'));
const film = path.join(home, 'Ridge walk.corvel');
writeFileSync(film, toText({ ...createProject('Ridge walk'), movri: { mode: 'advanced' } }, '1.0.0'));
const options = { settings: { onboardingDone: true }, env: { HOME: home } };

afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

const title = ({ page }: Program, name: string) => page.locator('.advanced-project', { hasText: name }).waitFor();
const stored = ({ userData }: Program) => JSON.parse(readFileSync(path.join(userData, 'preferences.json'), 'utf8')) as Preferences;

/** Opens the preferences on a page, changes something there and confirms. */
async function change({ page }: Program, name: string, edit: () => Promise<unknown>): Promise<void> {
  await page.getByRole('menuitem', { name: 'Edit', exact: true }).click();
  await page.getByRole('menuitem', { name: /^Preferences/ }).click();
  await page.getByRole('navigation', { name: 'Preferences' }).getByRole('button', { name, exact: true }).click();
  await edit();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page.getByText('Preferences saved.').first().waitFor();
}

async function restart(program: Program): Promise<void> {
  await program.quit();
  await program.start([]);
}

test('the window opens as large, and on what, the person wants', async () => {
  const program = await startProgram({ ...options, args: [film] });
  await title(program, 'Ridge walk');
  const { page } = program;
  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved /).waitFor();
  await change(program, 'General', () => page.getByLabel('At startup, open').selectOption('Most recent project'));
  await change(program, 'Appearance', async () => {
    await page.getByRole('spinbutton', { name: 'UI scale' }).fill('125');
    await page.keyboard.press('Enter');
  });
  await restart(program);
  await title(program, 'Ridge walk');
  expect(await program.page.evaluate(() => devicePixelRatio)).toBe(1.25);
  expect(stored(program).appearance.uiScale).toBe(125);

  await change(program, 'General', async () => {
    await program.page.getByLabel('At startup, open').selectOption('Home screen');
    await program.page.getByLabel('Show Home when no project is open').uncheck();
  });
  await restart(program);
  await title(program, 'Untitled Project');
});
