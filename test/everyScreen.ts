/*
 * Walks one running program through its screens, first the simple editor's and then the advanced
 * one's, and collects what is wrong with each. A screen is reached by mouse or key, then measured
 * in the page: accessibility by axe, layout by `layoutFaults`, and in a pseudo language also texts
 * left in English. Faults gather in one record that is compared at the very end, so a single run
 * reports them for all screens it reached. The steps build on each other: each leaves the program
 * in the state that the next one starts from.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults } from 'axe-core';
import { afterEach, expect, test } from 'vitest';
import { catalogueOf, isPseudoLanguage, setLanguage, t } from '../packages/app-core/i18n/translator';
import { layoutFaults } from '../renderer/ui/layoutFaults';
import { untranslated } from '../renderer/ui/untranslated';
import { FONTS } from '../src/core/model/fonts';
import { CATALOGUES } from '../src/main/catalogues';
import { Languages } from '../src/main/language';
import type { Program } from './program';
import { closePrograms, startProgram } from './program';

/**
 * Kept as source text, since it has to run inside the page and not in this process. An ES module
 * has no `require` of its own to find the package's file with.
 */
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/**
 * Throws if the program is missing or fails, and as `NAMES` calls it while the module loads, no
 * test would then be defined.
 */
const said = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' });

/** Texts that are the same in every language: of fonts, languages, products, keys, colours and places on the disk. */
const NAMES = [
  ...FONTS, ...said('fc-list', ':', 'family').split(/[\n,]/).filter(Boolean),
  ...new Languages(() => 'en', true).languages().map(({ name }) => name),
  'Movri Video Editor', 'Movri', said('ffmpeg', '-version').split(' ')[2]!, 'Alt', 'Videos', 'Hz', 'pcm-s16', '#4CC38A', '#5AA9FF',
].toSorted((a, b) => b.length - a.length);

afterEach(closePrograms);

/**
 * Gives one line of text per fault, and an empty list for a screen in order. `home` goes along
 * with the names because paths on the disk are the same in any language.
 */
async function faultsOf({ page, home }: Program, language: string): Promise<string[]> {
  // Away from everything that would show a tooltip.
  await page.mouse.move(500, 4);
  // A fading or sliding element would be measured halfway. Endless animations are left out, since
  // their `finished` never resolves, and a cancelled one rejects, which counts as done.
  await page.evaluate(() => Promise.all(document.getAnimations().map((animation) => (
    animation.effect?.getTiming().iterations === Infinity ? undefined : animation.finished.catch(() => undefined)
  ))));
  // An open menu is no landmark's.
  const { violations } = await page.evaluate('axe.run(document.body, { rules: { region: { enabled: !document.querySelector(".mv-menu") } } })') as AxeResults;
  return [
    ...violations.flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`)),
    ...await page.evaluate(layoutFaults),
    ...isPseudoLanguage(language) ? (await page.evaluate(untranslated, [home, ...NAMES])).map((text) => `in English alone: ${text}`) : [],
  ];
}

/** Looks at every screen in one language. Each has a test file of its own, since it takes minutes. */
export const testScreens = (language: string) => test(`in "${language}", every screen has room in the smallest window and can be used by everybody`, async () => {
  // Has to come before the first `t()` below: the test finds buttons by the same translated labels
  // that the program shows. A language without a catalogue gets an empty one.
  setLanguage(language, catalogueOf(await CATALOGUES.get(language)?.() ?? {}), 'en');
  const program = await startProgram({ settings: { theme: 'dark', language, onboardingDone: true }, size: [1024, 680] });
  const { page } = program;
  // Defines `axe` in the page for each later `faultsOf`. Once is enough as long as the page isn't
  // loaded anew.
  await page.evaluate(AXE);
  const found: Record<string, string[]> = {};
  // Records and goes on instead of failing. Names have to differ, as a second list under the same
  // name would replace the first.
  const look = async (screen: string) => {
    const faults = await faultsOf(program, language);
    if (faults.length) found[screen] = faults;
  };
  const button = (name: string) => page.getByRole('button', { name, exact: true });

  // Projects comes last because the next loop presses buttons from there.
  for (const name of [t('Exports'), t('Backups'), t('Settings'), t('About'), t('Projects')]) {
    await button(name).click();
    await look(name);
  }
  for (const name of [t('Beat montage'), t('Photo slideshow'), t('Template')]) {
    await page.getByRole('button', { name }).click();
    await look(name);
    await page.keyboard.press('Escape');
  }

  await page.getByRole('button', { name: t('Sample project') }).click();
  // The sample may take minutes to appear, hence more than six of them as the limit.
  await page.locator('[data-clip]').first().waitFor({ timeout: 400_000 });
  for (const name of [t('Audio'), t('Text'), t('Transitions'), t('Filters'), t('Media')]) {
    await page.getByRole('navigation').getByRole('button', { name, exact: true }).click();
    await look(name);
  }
  // The loop above ended at Media, so the texts have to be opened again to get at the stickers.
  await page.getByRole('navigation').getByRole('button', { name: t('Text'), exact: true }).click();
  await page.getByRole('radio', { name: t('Stickers') }).click();
  await look('stickers');
  // The loop below looks for a clip of the kind `sticker`.
  await page.getByRole('option', { name: t('Star') }).click();
  for (const kind of ['text', 'sticker', 'video', 'photo', 'music']) {
    await page.locator(`.timeline-clip.is-${kind}`).first().click({ position: { x: 30, y: 10 } });
    const tabs = page.getByRole('complementary').getByRole('radiogroup', { name: t('Settings') }).getByRole('radio');
    // `all()` lists the tabs that are there at this moment, and it runs anew for each kind since
    // their settings differ.
    for (const tab of await tabs.all()) {
      await tab.click();
      await look(`${kind}, ${await tab.textContent()}`);
    }
  }
  await page.locator('.timeline-clip.is-video').first().click({ button: 'right', position: { x: 30, y: 10 } });
  await look('menu of a clip');
  await page.keyboard.press('Escape');
  await page.keyboard.press('c');
  // Without this wait, the look could still be at the screen before the key.
  await page.getByRole('button', { name: t('Reset') }).first().waitFor();
  await look('crop');
  await page.keyboard.press('Escape');
  await page.locator('.timeline-cut.is-joined').first().click();
  await look('transition');
  await button(t('Voice-over')).click();
  await look('voice-over');
  await button(t('Updates{rail}', { rail: null })).click();
  await look('updates');
  await page.keyboard.press('Escape');
  for (const [keys, name] of [['Control+e', 'export'], ['F1', 'shortcuts'], ['Alt+ArrowLeft', 'leaving']] as const) {
    await page.keyboard.press(keys);
    await page.getByRole('dialog').waitFor();
    await look(name);
    // Closed before the next key, or the wait for a dialog would be content with the old one.
    await page.keyboard.press('Escape');
  }

  await page.getByRole('radio', { name: t('Advanced'), exact: true }).click();
  const workspaces = page.locator('.advanced-spaces').getByRole('tab');
  // `all()` doesn't wait and would answer with an empty list, which would pass without a look at
  // any workspace.
  await workspaces.first().waitFor();
  for (const workspace of await workspaces.all()) {
    await workspace.click();
    await look(`workspace ${await workspace.textContent()}`);
  }
  await page.locator('[data-kind="clip"]').last().click({ position: { x: 8, y: 8 } });
  await workspaces.first().click();
  // Every panel, some at a time.
  const frames = await page.locator('.advanced-frame').all();
  // `nth` counts from zero, so the rounds show the second to the eighth tab of each frame. A frame
  // of three changes in rounds 1 and 2; after that its click times out, is ignored, and the third
  // stays while longer frames go on. The event is dispatched because a real click would need the
  // tab to be visible.
  for (let at = 1; at < 8; at++) {
    for (const frame of frames) await frame.getByRole('tab', { includeHidden: true }).nth(at).dispatchEvent('click', undefined, { timeout: 100 }).catch(() => undefined);
    await look(`panels ${at}`);
  }
  for (const menu of await page.getByRole('menubar').getByRole('menuitem').all()) {
    await menu.click();
    await look(`menu ${await menu.textContent()}`);
    await page.keyboard.press('Escape');
  }
  // On failure, the difference printed is the whole list of screens with their faults.
  expect(found).toEqual({});
});
