import axe from 'axe-core';
import { expect } from 'vitest';
import { page } from 'vitest/browser';
import { setTheme } from '../ui';
import { cutRings } from '../ui/cutRings';
import { layoutFaults } from '../ui/layoutFaults';
import { show } from '../ui/testing';
import { set } from './core/store/store';
import { layoutFrame, layoutSplit } from './core/workspace/layout';
import type { PanelId } from './core/workspace/panels';
import { Workspace } from './core/workspace/Workspace';
import { ContextMenu } from './shell/ContextMenu';
import './shell/shell.css';

/** For tests: one panel that the test has registered, which fills the window. */
export async function showPanel(panel: PanelId, width = 400, height = 600): Promise<void> {
  await page.viewport(width, height);
  set({
    layout: layoutSplit('root', 'row', [layoutFrame('only', [panel])]), maximizedFrame: null, activeFrame: 'only', focusedPanel: panel,
    dialogs: [], contextMenu: null, toasts: [],
  });
  show(<main data-density="compact" style={{ display: 'grid', height: '100vh' }}><Workspace /><ContextMenu /></main>);
  await document.fonts.ready;
}

/** From the folder of the running test, where paths of pictures begin. */
const toRoot = (): string => expect.getState().testPath!.split('/renderer/').at(-1)!.replaceAll(/[^/]+/g, '..');

/** For tests: whether everybody can use what the panel shows, in both themes. Its pictures go to `dist/panels`. */
export async function expectUsable(panel: PanelId, picture: string = panel): Promise<void> {
  for (const theme of ['dark', 'light'] as const) {
    setTheme(theme);
    // Those of what goes meanwhile end as failures.
    await Promise.allSettled(document.getAnimations().map((animation) => animation.finished));
    await page.screenshot({ path: `${toRoot()}/dist/panels/${picture}-${theme}.png` });
    const { violations } = await axe.run('.advanced-workspace', { rules: { region: { enabled: false } } });
    expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`))).toEqual([]);
  }
  setTheme('dark');
  expect(layoutFaults()).toEqual([]);
  expect(cutRings()).toEqual([]);
}
