/*
 * Drives the whole editor shell in a real browser with mouse and keyboard, and compares the store
 * with what the page shows and what has the focus. Before each test a red film is opened in the
 * editing workspace at 1440 × 900, and afterwards the page is cleared. The store outlives a test,
 * so tests that change a tool, export jobs or the appearance put those back themselves.
 */
import '../longTexts';
import axe from 'axe-core';
import { flushSync } from 'react-dom';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { t } from '../../../packages/app-core/i18n/translator';
import type { ExportJob } from '../../../src/core/export/exportJob';
import type { Project } from '../../../src/core/model/project';
import type { Preferences } from '../../../src/core/project/preferences';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { walkTo } from '../../ui';
import { cutRings } from '../../ui/cutRings';
import { layoutFaults } from '../../ui/layoutFaults';
import { clearPage, drag, pointOn, show, WHOLE_PAGE } from '../../ui/testing';
import { setDragData } from '../core/dragData';
import { dispatch } from '../core/registry/commands';
import { panelRegistry } from '../core/registry/panels';
import { getState, set } from '../core/store/store';
import { adjustProject } from '../core/store/edits';
import { openForTest } from '../core/testing';
import { WORKSPACE_NAMES } from '../core/workspace/builtIn';
import { findFrame } from '../core/workspace/layout';
import type { PanelId } from '../core/workspace/panels';
import { PANEL_TITLES } from '../core/workspace/panels';
import { chooseWorkspace } from '../core/workspace/workspaces';
import '../found';
import { stage } from '../panels/timeline/stage';
import { EditorShell } from './EditorShell';

/** A film that is red all over. */
function redFilm(): Project {
  // The clip and the item must share the id "red", since the clip finds its footage by it.
  const context = testTimeline({ V1: [testClip(0, 100, { itemId: 'red' })] });
  addTestItem(context, { id: 'red', kind: 'color-matte', color: '#ff0000' });
  return Object.assign(context.project, { name: 'Road trip, August' });
}

/** Panels that aren't built yet, so that every frame is full. */
const STAND_INS = Object.fromEntries(Object.keys(PANEL_TITLES).filter((id) => !panelRegistry.get(id)).map((id) => [
  id, () => <input aria-label={id} style={{ width: '100%' }} />,
]));
// Added once, as the module loads, for all tests below. Each is an input named after its panel's
// id, so it has a label for the accessibility check and can take the focus.
panelRegistry.add({ 'shell.browser.test.tsx': STAND_INS });

beforeEach(async () => {
  await page.viewport(1440, 900);
  // Loading preferences answers with those the store already holds, so a changed preference lasts
  // into the next test unless it is put back.
  openForTest(redFilm(), { 'sx:prefs.load': () => getState().prefs, 'sx:prefs.save': () => null });
  chooseWorkspace('editing');
  set({ dialogs: [], contextMenu: null, toasts: [] });
  show(<EditorShell onSimple={() => undefined} onBack={() => undefined} onUpdates={() => undefined} />);
  // Text changes its width when its font arrives, which would move what the tests measure and
  // click.
  await document.fonts.ready;
});
afterEach(clearPage);

/**
 * For panels that must be open. Where a panel may be gone, the tests call findFrame themselves and
 * expect null.
 */
const frameOf = (panel: PanelId) => findFrame(getState().layout, panel)!;
const tab = (panel: PanelId) => page.getByRole('tab', { name: PANEL_TITLES[panel], exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Rows that can be checked have another role than plain ones, so both are looked for.
 */
const item = (name: string) => page.getByRole('menuitem', { name, exact: true }).or(page.getByRole('menuitemcheckbox', { name, exact: true }));
const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();

test.each(Object.keys(WORKSPACE_NAMES).flatMap((id) => [[id, 1440, 900], [id, 1024, 680]] as const))('workspace %s in %i × %i', async (id, width, height) => {
  await page.viewport(width, height);
  chooseWorkspace(id);
  // Gives the browser a frame to lay out the chosen workspace before it is pictured and measured.
  await new Promise(requestAnimationFrame);
  await page.screenshot({ path: `../../../dist/workspaces/${id}-${width}.png` });
  const { violations } = await axe.run(WHOLE_PAGE);
  // Flattened to one line for each element at fault, so a failure names the rule and the markup
  // instead of only a count.
  expect(violations.flatMap(({ id: rule, nodes }) => nodes.map(({ html, failureSummary }) => `${rule}: ${html} ${failureSummary}`))).toEqual([]);
  expect(layoutFaults()).toEqual([]);
  // Else icons are blurred, and words stand unevenly.
  expect([...document.querySelectorAll('.advanced-frame')].filter((frame) => frame.getBoundingClientRect().top % 1)).toEqual([]);
  // The playhead's focus ring is the one that may be cut off; any other is a failure.
  expect(cutRings().filter((ring) => !ring.startsWith(t('Playhead')))).toEqual([]);
});

test('tabs are chosen, closed and reopened, and what was pressed last has the keys', async () => {
  await userEvent.click(tab('effect-controls'));
  // The frame and the panel are remembered separately: the frame is "source", the panel in it
  // "effect-controls".
  expect([frameOf('effect-controls').active, getState().activeFrame, getState().focusedPanel]).toEqual(['effect-controls', 'source', 'effect-controls']);
  await userEvent.click(button(t('Close {item}', { item: PANEL_TITLES['effect-controls'] })));
  // The other tab of the frame becomes active, and the closed panel is in no frame any more.
  expect([frameOf('source-monitor').active, findFrame(getState().layout, 'effect-controls')]).toEqual(['source-monitor', null]);
  await userEvent.click(document.querySelector('[data-panel="timeline"] .advanced-frame__panel')!, { position: { x: 5, y: 5 } });
  expect(getState().focusedPanel).toBe('timeline');
  await userEvent.click(page.getByRole('menuitem', { name: t('Window') }));
  await userEvent.click(item(PANEL_TITLES['effect-controls']));
  // Reopened from the menu, the panel comes up in the frame "left", not in "source", where it was
  // closed.
  expect(frameOf('effect-controls')).toMatchObject({ id: 'left', active: 'effect-controls' });
});

test('a double-click on a panel\'s close mark closes that, and leaves the next tab that comes under the mouse as it is', async () => {
  // Kept from before the double-click. The first click closes the project panel and the next tab
  // slides under the mouse, so the second click could close that too, or the pair could maximise
  // the frame. Exactly one panel may be missing afterwards, and no frame maximised.
  const { panels } = frameOf('project');
  await userEvent.dblClick(button(t('Close {item}', { item: PANEL_TITLES.project })));
  expect([frameOf('media-browser').panels, getState().maximizedFrame]).toEqual([panels.filter((panel) => panel !== 'project'), null]);
});

test('a gap stays under the pointer, also beside a third frame and beside meters wider than their share, and stops before a panel is gone', async () => {
  // A larger page would be scaled down under the mouse.
  await page.viewport(1100, 650);
  const gap = document.querySelectorAll('.mv-gap--row')[0]!;
  const from = pointOn(gap);
  await drag(from, { ...from, x: from.x + 150 });
  // Up to two pixels are allowed for rounding; more would mean that the gap lags behind the
  // pointer.
  expect(Math.abs(pointOn(gap).x - from.x - 150)).toBeLessThan(2);
  const besideMeters = [...document.querySelectorAll('.mv-gap--row')].at(-1)!;
  const right = pointOn(besideMeters);
  // The pointer goes in several steps and rests at 60, so errors that add up from move to move
  // would show in the final place.
  await drag(right, ...[20, 40, 55, 60, 60].map((further) => ({ ...right, x: right.x - further })));
  expect(Math.abs(pointOn(besideMeters).x - right.x + 60)).toBeLessThan(2);
  await drag(pointOn(gap), { ...from, x: 1090 });
  const { layout } = getState();
  // Pulled almost to the right edge of a window 1100 wide, the gap leaves the source monitor about
  // 0.05 instead of nothing, and the program monitor has 0.37.
  expect([findFrame(layout, 'source-monitor')!.size, findFrame(layout, 'program-monitor')!.size]).toEqual([expect.closeTo(0.05), 0.37]);
});

/**
 * Reads the colour that is really on the screen at a point of the page, from a screenshot rather
 * than from the monitor's own canvas.
 */
async function colorAt({ x, y }: { x: number; y: number }): Promise<number[]> {
  const { base64 } = await page.screenshot({ base64: true, path: '../../../dist/workspaces/_color.png' });
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob());
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
  // A screenshot may have more pixels than the page has units: at 2880 pixels for a page 1440 wide
  // the scale is 2, and x = 100 is read at pixel 200.
  const scale = picture.width / innerWidth;
  // The picture is shifted so that the wanted pixel falls on the only one the canvas has.
  canvas.drawImage(picture, -x * scale, -y * scale);
  return [...canvas.getImageData(0, 0, 1, 1).data];
}

test('a monitor keeps its picture while it is maximised, docked elsewhere and brought back', async () => {
  await expect.poll(() => document.querySelector('.monitor canvas')).not.toBe(null);
  // This one element is held through all the steps. If a step drew a new canvas instead of moving
  // this one, isConnected would be false.
  const canvas = document.querySelector('.monitor canvas')!;
  const isRed = () => colorAt(pointOn(canvas)).then(([red, green]) => red === 255 && green === 0);
  await expect.poll(isRed).toBe(true);
  const steps: Record<string, () => unknown> = {
    maximised: () => userEvent.click(button(t('Maximize frame')).nth(2)),
    restored: () => userEvent.click(button(t('Restore frame'))),
    'in another workspace': () => chooseWorkspace('vertical'),
    back: () => chooseWorkspace('editing'),
  };
  // The steps build on each other, so their order matters: a frame can be restored only after it
  // was maximised.
  for (const [step, take] of Object.entries(steps)) {
    const before = canvas.getBoundingClientRect().width;
    await take();
    // A changed width shows that the step has reached the page; without this wait the colour could
    // be read from the layout before it.
    await expect.poll(() => canvas.getBoundingClientRect().width).not.toBe(before);
    // The name of the step is compared too, so that a failure says which one it was.
    expect([step, canvas.isConnected, await isRed()]).toEqual([step, true, true]);
  }
});

test('a panel stays scrolled as it was when it is docked elsewhere', async () => {
  // Tracks this high overflow their panel, so there is something to scroll. They must be drawn
  // before scrollTop is set, since the browser limits it to what overflows at that moment.
  flushSync(() => adjustProject((_, sequence) => { for (const track of sequence!.videoTracks) track.height = 600; }));
  const rows = document.querySelector('.tracks-rows')!;
  rows.scrollTop = 120;
  await expect.poll(() => stage.get().top).toBe(120);
  chooseWorkspace('vertical');
  // An element outside the page has no scroll position to keep, so both are asked: that the same
  // rows are in the page again, and that they stand at 120.
  await expect.poll(() => rows.isConnected && rows.scrollTop).toBe(120);
  // Higher than what it shows, it scrolls no more, and draws its clips beside the names of their tracks.
  flushSync(() => adjustProject((_, sequence) => { for (const track of sequence!.videoTracks) track.height = 60; }));
  rows.scrollTop = 30;
  chooseWorkspace('editing');
  // The expected value is read from the rows, not written as 30, because the browser lowers it
  // when there is less to scroll. What counts is that the stage agrees with it.
  await expect.poll(() => stage.get().top).toBe(rows.scrollTop);
});

test('F6 leads from panel to panel, whose keys are then tried first, and Tab goes on from there', async () => {
  set({ focusedPanel: 'source-monitor' });
  const frames = [];
  // Shift+F6 goes back from the source monitor to the project panel; the two presses after it go
  // forward through the source monitor to the program monitor.
  for (const keys of ['{Shift>}{F6}{/Shift}', '{F6}', '{F6}']) {
    await userEvent.keyboard(keys);
    frames.push(getState().focusedPanel);
  }
  expect(frames).toEqual(['project', 'source-monitor', 'program-monitor']);
  // Two steps back from the program monitor lead to the project panel, where End and Enter then
  // open the red item in the source monitor.
  await userEvent.keyboard('{Shift>}{F6}{F6}{/Shift}');
  await userEvent.keyboard('{End}{Enter}');
  const tabGoesOnIn = document.activeElement?.getAttribute('data-panel');
  expect([getState().source.itemId, getState().focusedPanel, tabGoesOnIn]).toEqual(['red', 'source-monitor', 'source-monitor']);
  walkTo(page.getByRole('grid').element() as HTMLElement);
  expect(getState().focusedPanel).toBe('project');
});

test('whoever closes a panel by keyboard goes on where the keys are then', async () => {
  walkTo(document.querySelector<HTMLElement>('[data-panel="source-monitor"]'));
  await dispatch('window.panel.source-monitor');
  // The store and the browser's focus must both move on; if only one did, keys would be meant for
  // one panel and typed in another.
  expect([getState().focusedPanel, document.activeElement?.getAttribute('data-panel')]).toEqual(['timeline', 'timeline']);
});

test('neither F6 nor Tab leads to what a maximised frame covers', async () => {
  set({ focusedPanel: 'timeline', activeFrame: frameOf('timeline').id, maximizedFrame: frameOf('timeline').id });
  walkTo(document.querySelector<HTMLElement>('[data-panel="timeline"] [role="slider"]'));
  await userEvent.tab();
  // With the other frames covered, Tab from here has to leave the workspace altogether.
  expect(document.activeElement?.closest('.advanced-workspace')).toBeNull();
  await userEvent.keyboard('{F6}');
  // F6 does lead to another panel, but it ends the maximising first, so the panel it reaches can
  // be seen.
  expect([document.activeElement?.getAttribute('data-panel'), getState().maximizedFrame]).toEqual([getState().focusedPanel, null]);
  expect(getState().focusedPanel).not.toBe('timeline');
});

// The project panel has the keys at first and holds the dragged footage. The drop must hand them
// to the timeline, or Delete would be meant for the item.
test('Delete means the clip that was just dropped on the tracks, not its footage', async () => {
  set({ focusedPanel: 'project' });
  const dataTransfer = new DataTransfer();
  setDragData({ dataTransfer }, 'item', 'red');
  const lanes = document.querySelector('.tracks-lanes')!;
  const { left, top } = lanes.getBoundingClientRect();
  // The drop is made by hand, with the same DataTransfer that setDragData filled, so no real
  // dragging is needed.
  lanes.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, clientX: left + 900, clientY: top + 20, dataTransfer }));
  // The state is read again at each call, so the count is that of the moment.
  const clips = () => getState().project.sequences[getState().project.activeSequenceId!]!.videoTracks[0]!.clips.length;
  expect(clips()).toBe(2);
  await userEvent.keyboard('{Delete}');
  expect(clips()).toBe(1);
});

test('Delete closes a tab, and the next one another tab', async () => {
  walkTo(tab('project').element() as HTMLElement);
  await userEvent.keyboard('{ArrowRight}{Delete}{ArrowRight}{Delete}');
  // Two other tabs are gone, while the project tab, from which the keys set out, is still there
  // and has the focus again.
  expect(findFrame(getState().layout, 'project')!.panels).toEqual(['project', 'markers', 'history', 'info']);
  expect(document.activeElement).toBe(tab('project').element());
});

test('a command of the menus leads back to the clip that one came from, and leaves alone what it selected', async () => {
  const clip = () => document.querySelector<HTMLElement>('[data-kind="clip"]');
  await expect.poll(clip).toBeTruthy();
  await userEvent.keyboard('{Tab}');
  walkTo(clip());
  // Walking to a clip selects it, which is why the way back from the menus is delicate.
  expect(getState().selection.clipIds).toHaveLength(1);
  await userEvent.keyboard('{F10}{ArrowRight}{ArrowDown}');
  // The row is focused directly, so the test doesn't depend on how many rows stand above it.
  (item(t('Deselect All')).element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  // The focus is on the clip again, yet the selection stays empty: coming back mustn't select the
  // clip as walking to it did.
  expect([document.activeElement, getState().selection.clipIds]).toEqual([clip(), []]);
});

test('a panel that is opened from the menus by keyboard has the keys', async () => {
  // Down opens the first menu, Left wraps round to Help, the last, and Left again reaches Window,
  // which lists the panels.
  await userEvent.keyboard('{F10}{ArrowDown}{ArrowLeft}{ArrowLeft}');
  (item(PANEL_TITLES.history).element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  // The opened panel wins over the place the person came from, to which leaving the menus would
  // otherwise lead.
  expect([getState().focusedPanel, document.activeElement?.getAttribute('data-panel')]).toEqual(['history', 'history']);
});

test('in the menu bar a letter opens the next menu that it begins, and means nothing else', async () => {
  const tool = getState().tool;
  await userEvent.keyboard('{F10}y');
  // No menu begins with "y", so the focus stays on File, and the key mustn't choose a tool either
  // while the menus have the focus.
  expect([document.activeElement?.textContent, getState().tool]).toEqual([t('File'), tool]);
  // The letter is taken from the translated title, so it fits whichever language is in use.
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: t('Edit').charAt(0), bubbles: true }));
  await expect.poll(() => document.querySelector('[role="menubar"] [aria-expanded="true"]')?.textContent).toBe(t('Edit'));
  await userEvent.keyboard('{Escape}{Escape}');
});

test('F10 leads to the menus, and with Shift to that of what has the focus', async () => {
  await userEvent.keyboard('{F10}{ArrowDown}');
  expect(document.querySelector('[role="menubar"] [aria-expanded="true"]')?.textContent).toBe(t('File'));
  // One closes the menu, the other leads back to the panel.
  await userEvent.keyboard('{Escape}{Escape}');
  expect(document.activeElement?.getAttribute('data-panel')).toBe(getState().focusedPanel);
  walkTo(tab('project').element() as HTMLElement);
  // The shortcut sends a contextmenu event from the middle of the focused element, here a tab, so
  // the menu for tabs has to open.
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  await expect.poll(() => getState().contextMenu?.surface).toBe('panel-tab');
  await userEvent.keyboard('{Escape}');
  expect(document.activeElement).toBe(tab('project').element());
});

test('Tab reaches each track once, and arrow keys its other switches', async () => {
  const named = () => document.activeElement?.getAttribute('aria-label');
  walkTo(button(t('Target track')).first().element() as HTMLElement);
  await userEvent.keyboard('{ArrowRight}');
  expect(named()).toBe(t('Toggle Track Lock'));
  // The first step left returns from the lock to the target switch, the second reaches the output
  // switch before it.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect(named()).toBe(t('Toggle Track Output'));
  await userEvent.keyboard('{Tab}{Tab}');
  expect(named()).toBe(t('Target track'));
});

test('the menu bar by keyboard, and a panel\'s own menu', async () => {
  walkTo(document.querySelector<HTMLElement>('[role="menubar"] button'));
  await userEvent.keyboard('{ArrowDown}{ArrowLeft}');
  const opened = () => document.querySelector('[role="menubar"] [aria-expanded="true"]')?.textContent;
  expect(opened()).toBe(t('Help'));
  await userEvent.keyboard('{Escape}');
  await userEvent.click(button(t('{item} panel menu', { item: PANEL_TITLES.project })));
  // The menu has to open beside its button; near the left edge it would have lost its place.
  expect(box('.mv-menu').left).toBeGreaterThan(100);
  await userEvent.click(item(t('Maximize Frame')));
  expect(getState().maximizedFrame).toBe('left');
  // A double-click on the tab undoes what the menu command did.
  await userEvent.dblClick(page.getByRole('tab', { name: PANEL_TITLES.project, exact: true }));
  expect(getState().maximizedFrame).toBeNull();
});

test('a menu that is too long for the window scrolls, and leaves the menu bar in sight', async () => {
  await page.viewport(1024, 500);
  walkTo(document.querySelector<HTMLElement>('[role="menubar"] button'));
  await userEvent.keyboard('{ArrowDown}{End}');
  const menu = box('.mv-menu');
  // The menu must lie wholly between the menu bar and the lower edge of the window, which is 500
  // high.
  expect([menu.top >= box('[role="menubar"]').bottom, menu.bottom <= 500]).toEqual([true, true]);
  // End went to the last row, which is in sight only if the menu scrolled to it.
  expect(document.activeElement!.getBoundingClientRect().bottom).toBeLessThanOrEqual(menu.bottom);
});

test('keys that are hit by chance say in the status bar what they did', async () => {
  const status = page.getByRole('status').first();
  set({ focusedPanel: 'timeline', playhead: 40 });
  // The last two presses switch snapping off and on again, so it ends as it began.
  const keys = [['w', t('Trim Next Edit to Playhead')], ['z', t('Zoom the timeline in; Alt-click to zoom out.')], ['s', t('Snap off')], ['s', t('Snap on')]] as const;
  for (const [key, told] of keys) {
    await userEvent.keyboard(key);
    await expect.element(status).toHaveTextContent(told);
  }
  set({ tool: 'selection' });
});

test('zooming goes on while its key is held, also on a French keyboard, which has ")" there', () => {
  set(({ timelineView }) => ({ focusedPanel: 'timeline', timelineView: { ...timelineView, scale: 4 } }));
  for (const repeat of [false, true]) {
    // The event names the place of the key by its code and the character by its key. Only the
    // second event is marked as a repeat, as when the key is held down.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { code: 'Minus', key: ')', repeat, bubbles: true, cancelable: true }));
  }
  // Going from 4 to 9 takes both events, so the repeat has to count as well. Nothing is awaited:
  // the scale must have changed by the time dispatchEvent returns.
  expect(getState().timelineView.scale).toBe(9);
});

test('a running export in the status bar leads to where it can be cancelled', async () => {
  flushSync(() => set({ exportJobs: [{ id: 'film', status: 'encoding', progress: 0.28, fps: 3.14 } as ExportJob] }));
  // Progress of 0.28 is told as 28%, and the button is found by that figure.
  await userEvent.click(page.getByRole('button', { name: / 28% / }));
  expect(findFrame(getState().layout, 'progress')?.active).toBe('progress');
  set({ exportJobs: [] });
});

test('the appearance follows the preferences, and leaves with the editor', () => {
  // Both objects are live, so seen() reads the current values each time it is called.
  const { style, dataset } = document.documentElement;
  // Changes only the given preferences and keeps the others. flushSync also runs the effects that
  // dress the window, so the result can be read at once.
  const dress = (appearance: Partial<Preferences['appearance']>) => flushSync(() => set(({ prefs }) => ({ prefs: { ...prefs, appearance: { ...prefs.appearance, ...appearance } } })));
  const seen = () => [style.getPropertyValue('--mv-frame'), style.fontSize, style.getPropertyValue('--mv-accent'), dataset.motion, dataset.theme];
  expect(seen()).toEqual(['', '', '', undefined, 'dark']);
  dress({ theme: 'light', brightness: 0, fontScale: 150, highlightColor: '#0a3d91', reducedMotion: true });
  // Brightness 0 becomes a factor of 0.8 + 0 × 0.4 = 0.8, and 0.8 × 255 = 204 is the cc in the
  // frame's colour. At 50 the factor is 1, which is what leaving the editor sets.
  expect(seen()).toEqual(['#cccccc', '20px', '#0a3d91', 'reduced', 'light']);
  clearPage();
  // Clearing the page unmounts the editor, and the clean-up of its effects must undo every one of
  // these, though the preferences in the store are still the changed ones.
  expect(seen()).toEqual(['', '', '', undefined, 'dark']);
  dress({ theme: 'system', brightness: 50, fontScale: 100, highlightColor: '', reducedMotion: false });
});
