/*
 * Tests that preferences survive a restart and take effect, and that a failed save loses nothing.
 * The first test changes the controls on each page, starts the program again and compares page by
 * page what they show. The second looks at startup behaviour and window scale, the third at a disk
 * that fills up while the dialog is open. They share one project file, but each program has its
 * own user data, so no test sees the preferences of another.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { createProject } from '../src/core/model/project';
import { PREFERENCE_PAGES } from '../src/core/project/preferences';
import { asRoot, fill, withDisk } from './disk';
import { closePrograms, Program, startProgram, until } from './program';

/** What somebody changes in the preferences is there after the next start. */

const home = mkdtempSync(path.join(tmpdir(), 'movri-preferences-'));
const film = path.join(home, 'Ridge walk.corvel');
writeFileSync(film, toText({ ...createProject('Ridge walk'), movri: { mode: 'advanced' } }, '1.0.0'));
const options = { settings: { onboardingDone: true }, env: { HOME: home } };

afterEach(closePrograms);
afterAll(() => rmSync(home, { recursive: true, force: true }));

/**
 * The project's name in the window is the sign that the film is open, so a test waits for it
 * before going on.
 */
const title = ({ page }: Program, name: string) => page.locator('.advanced-project', { hasText: name }).waitFor();

async function openPreferences({ page }: Program): Promise<void> {
  await page.getByRole('menuitem', { name: 'Edit', exact: true }).click();
  await page.getByRole('menuitem', { name: /^Preferences/ }).click();
  // The stored ones are there.
  await page.locator('.settings__pane select').first().waitFor();
}

const turnTo = ({ page }: Program, name: string) => page.getByRole('navigation', { name: 'Preferences' }).getByRole('button', { name, exact: true }).click();

/**
 * Waiting for the dialog to go matters: it stays open when saving fails, and callers quit the
 * program or read the file straight afterwards.
 */
async function keep({ page }: Program): Promise<void> {
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

/** What each control of the page shows, by its place. */
const shownIn = (page: Page): Promise<string[]> => page.locator('.settings__pane').evaluate((pane) => (
  [...pane.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')].map((control) => (
    control instanceof HTMLInputElement && control.type === 'checkbox' ? String(control.checked) : control.value
  ))
));

/** Gives every control of the page that is shown another value, by its keys. */
async function changeAll(page: Page): Promise<void> {
  // Colour fields and sliders are left alone, as the keys used below are not meant for them.
  const controls = page.locator('.settings__pane').locator('input:not([type="color"], [type="range"], .mv-color-field .mv-number), select');
  // Counted again on each pass, because changing one control may add or remove others.
  for (let at = 0; at < await controls.count(); at++) {
    const control = controls.nth(at);
    // The role goes before the type, so that a number field built on a text input is still taken
    // for a spinbutton.
    const kind = await control.evaluate((element) => (element instanceof HTMLSelectElement ? 'list' : element.getAttribute('role') ?? element.getAttribute('type') ?? 'text'));
    await control.focus();
    if (kind === 'list') {
      // Picks the first option that isn't chosen now: with a, b, c and a chosen, that is b.
      const others = await control.evaluate((list: HTMLSelectElement) => [...list.options].map(({ value }) => value).filter((value) => value !== list.value));
      await control.selectOption(others[0]!);
    } else if (kind === 'checkbox') await page.keyboard.press('Space');
    else if (kind === 'spinbutton') await page.keyboard.press(await control.evaluate((field) => field.ariaValueNow === field.ariaValueMax) ? 'ArrowDown' : 'ArrowUp');
    else await page.keyboard.type('x');
  }
  // Moving on takes the focus from each field but the last, which is confirmed by this key
  // instead.
  await page.keyboard.press('Enter');
}

async function setScale(page: Page): Promise<void> {
  await page.getByRole('spinbutton', { name: 'UI scale' }).fill('125');
  await page.keyboard.press('Enter');
}

async function restart(program: Program): Promise<void> {
  await program.quit();
  // The empty list is needed. Without it, start would fall back on the first start's arguments and
  // open the film by itself, hiding what the startup preference does.
  await program.start([]);
}

test('whatever is changed on any page is there after the next start', async () => {
  const program = await startProgram({ ...options, args: [film] });
  await title(program, 'Ridge walk');
  const changed: Record<string, string[]> = {};
  await openPreferences(program);
  for (const name of PREFERENCE_PAGES) {
    await turnTo(program, name);
    const before = await shownIn(program.page);
    await changeAll(program.page);
    // At others, the window is no whole number of the page's pixels.
    if (name === 'Appearance') await setScale(program.page);
    // Read after all changes to the page, the scale included, as this is what must be shown after
    // the restart.
    changed[name] = await shownIn(program.page);
    // Values are compared by position. Colours, which start with #, and empty values are let
    // through, since not all of them were changed. The page's name goes into the comparison so
    // that a failure tells where it was.
    const same = changed[name].filter((value, at) => value === before[at] && !value.startsWith('#') && value !== '');
    expect([name, same]).toEqual([name, []]);
  }
  await keep(program);
  await program.quit();
  await program.start([film]);
  await title(program, 'Ridge walk');
  await openPreferences(program);
  for (const name of PREFERENCE_PAGES) {
    await turnTo(program, name);
    expect([name, await shownIn(program.page)]).toEqual([name, changed[name]]);
  }
  const { page } = program;
  await page.keyboard.press('Escape');
  // Four stereo tracks and a mono one, and the times of the sound.
  await page.keyboard.press('Control+n');
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  await page.locator('.tracks-time').waitFor();
  expect(await page.locator('.tracks-time').textContent()).toBe('00:00:00:0');
  expect(await page.getByRole('group', { name: /^A\d$/ }).count()).toBe(5);
  // The preferences must also work, not just be shown: the changed theme and motion have reached
  // the page.
  expect(await page.evaluate(() => [document.documentElement.dataset.theme, document.documentElement.dataset.motion])).toEqual(['dark', 'reduced']);
});

test('the window opens as large, and on what, the person wants', async () => {
  const program = await startProgram({ ...options, args: [film] });
  await title(program, 'Ridge walk');
  // Saved first, so that there is a recent project for the startup preference to open.
  await program.page.keyboard.press('Control+s');
  await program.page.getByText(/^Saved /).waitFor();
  await openPreferences(program);
  await program.page.getByLabel('At startup').selectOption('Most recent project');
  await turnTo(program, 'Appearance');
  await setScale(program.page);
  await keep(program);
  await restart(program);
  await title(program, 'Ridge walk');
  // 125 percent makes 1.25 screen pixels to each pixel of the page.
  expect(await program.page.evaluate(() => devicePixelRatio)).toBe(1.25);

  await openPreferences(program);
  await program.page.getByLabel('At startup').selectOption('Home screen');
  await program.page.getByLabel('Show Home when no project is open').uncheck();
  await keep(program);
  await restart(program);
  // With Home switched off and no film given, the program is to open a new project.
  await title(program, 'Untitled Project');
});

asRoot('a full disk keeps the dialog open, with everything in it, and the file as it was', async () => {
  // Made without starting it, because its folder for user data has to get the small disk first.
  // The constructor already registers it, so it is closed even if the test fails.
  const program = new Program(options);
  const file = path.join(program.userData, 'preferences.json');
  await withDisk(program, program.userData, '60m', async () => {
    await program.start([film]);
    await title(program, 'Ridge walk');
    await openPreferences(program);
    // Saving once unchanged creates the file that is compared with later.
    await keep(program);
    const before = readFileSync(file, 'utf8');
    await openPreferences(program);
    const box = program.page.getByLabel('Default scale to frame size');
    await box.check();
    // The window's own files come and go on a full disk.
    await until(async () => {
      fill(program.userData);
      await program.page.getByRole('button', { name: 'OK', exact: true }).click();
      return program.page.getByText(/^The disk is full/).first().waitFor({ timeout: 3000 }).then(() => true, () => false);
    }, 'the message');
    expect([await box.isChecked(), readFileSync(file, 'utf8') === before]).toEqual([true, true]);
    for (const name of readdirSync(program.userData).filter((entry) => entry.startsWith('filler'))) rmSync(path.join(program.userData, name));
    // The same dialog, still open with its change, can be saved once there is room again.
    await keep(program);
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ general: { defaultScaleToFrameSize: true } });
  });
});
