import './longTexts';
import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { PREFERENCE_PAGES } from '../../src/core/project/preferences';
import { setTheme } from '../ui';
import { cutRings } from '../ui/cutRings';
import { layoutFaults } from '../ui/layoutFaults';
import { clearPage, show } from '../ui/testing';
import { dialogRegistry } from './core/registry/dialogs';
import { getState, set } from './core/store/store';
import { closeDialog, openDialog } from './core/store/windows';
import { INFO } from './core/testing';
import './found';
import { openSampleFilm } from './sampleFilm';
import { DialogHost } from './shell/DialogHost';

beforeEach(() => page.viewport(1024, 680));
afterEach(clearPage);

/** Dialogs that look quite different when they are opened in another way. */
const WAYS: readonly [id: string, props: Record<string, unknown>][] = [
  ['keyboard-shortcuts', { view: 'map' }], ['export-frame', { path: '/home/ada/Pictures/The long way home over the ridge and down again-frame.png' }],
];
const PAGES = [...PREFERENCE_PAGES, 'Updates'].map((pane) => ['preferences', { pane }] as const);
const ALL = [...[...dialogRegistry.ids, 'unknown'].map((id) => [id, {}] as const), ...WAYS, ...PAGES];

const settled = () => Promise.all(document.getAnimations().map((animation) => animation.finished));

test.each(ALL)('%s %o has room for texts a third longer in the smallest window, and can be used by everybody', async (id, props) => {
  const { ids } = openSampleFilm();
  set({ info: INFO });
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog(id, { ...ids, ...props });
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
  await document.fonts.ready;
  await settled();
  await page.screenshot({ path: `../../dist/dialogs/${[id, ...'pane' in props ? [props.pane] : Object.keys(props)].join('-')}.png` });
  const { violations } = await axe.run(document.body, { rules: { region: { enabled: false }, 'page-has-heading-one': { enabled: false } } });
  setTheme('light');
  await settled();
  const { violations: inLight } = await axe.run(document.body, { runOnly: 'color-contrast' });
  setTheme('dark');
  expect([...violations, ...inLight].flatMap(({ id: rule, nodes }) => nodes.map(({ html, failureSummary }) => `${rule}: ${html} ${failureSummary}`))).toEqual([]);
  expect(layoutFaults()).toEqual([]);
  expect(cutRings(document.querySelector('.mv-dialog')!)).toEqual([]);
  await userEvent.keyboard('{Escape}');
  expect(getState().dialogs).toEqual([]);
  closeDialog();
});
