/*
 * Drives the workspace and button dialogs through the page and checks the store afterwards. Host
 * calls are answered by stubs: saving a project puts its text into `file`, and reading one returns
 * it. A test can therefore import what it has just saved, or set `file` to any text first.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createProject } from '../../../../src/core/model/project';
import { clearPage, show } from '../../../ui/testing';
import { saveProject } from '../../core/project/projectFiles';
import { mutate } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import { layoutFrame, layoutSplit } from '../../core/workspace/layout';
import { chooseWorkspace, isOwnWorkspace, saveWorkspace, saveWorkspaceAs, workspacesOf } from '../../core/workspace/workspaces';
import '../../found';
import { DialogHost } from '../../shell/DialogHost';

let file = '';

// The stubbed file dialog picks the same path each time. Dialogs and toasts are emptied so that a
// test sees just its own.
beforeEach(async () => {
  await page.viewport(1024, 680);
  openForTest({ ...createProject('Film'), path: '/films/film.corvel' }, {
    'project:save': ({ text }: { text: string }) => { file = text; return {}; },
    'sx:dialog.open': () => ['/films/film.corvel'],
    'sx:project.read': () => file,
    'sx:prefs.load': () => getState().prefs,
    'sx:prefs.save': () => null,
  });
  set({ dialogs: [], toasts: [] });
  show(<main data-density="compact"><DialogHost /></main>);
});
afterEach(clearPage);

const button = (name: string) => page.getByRole('button', { name, exact: true });

/**
 * Goes through the import dialog and returns the text of its toast. The dialog doesn't wait for
 * the reading, so the toast is polled for; older ones are removed first because exactly one is
 * expected.
 */
async function importWorkspace(): Promise<unknown> {
  set({ toasts: [] });
  openDialog('import-workspace');
  // No path is chosen yet.
  await expect.element(button('OK')).toBeDisabled();
  await userEvent.click(button('Browse…'));
  await userEvent.click(button('OK'));
  await expect.poll(() => getState().toasts).toHaveLength(1);
  return getState().toasts[0]!.text;
}

test('a saved project brings its panels into another one', async () => {
  chooseWorkspace('color');
  const layout = layoutSplit('root', 'row', [layoutFrame('all', ['timeline', 'project'])]);
  set({ layout });
  mutate('Rename', (project) => { project.name = 'Cut'; });
  expect(await saveProject()).toBe(true);
  // Leaving the saved workspace first makes the import visible; otherwise the expected state would
  // hold already.
  chooseWorkspace('audio');
  expect(await importWorkspace()).toBe('Workspace imported from project.');
  expect([getState().workspace, getState().layout]).toEqual(['color', layout]);
});

// In turn: text that isn't JSON, a project without a workspace, and a layout that names an unknown
// panel, which counts as unreadable rather than missing.
test.each([
  ['{', 'Could not read that project.'],
  ['{"magic":"corvel-video-project","project":{}}', 'That project does not store a workspace.'],
  ['{"workspace":{"layout":{"id":"root","direction":"row","size":1,"children":[{"id":"a","size":1,"panels":["unheard-of"],"active":"unheard-of"}]}}}', 'Could not read that project.'],
])('the panels stay for %s', async (text, answer) => {
  chooseWorkspace('audio');
  const { layout } = getState();
  file = text;
  // The import is awaited before the layout is read, and `===` demands the very same object, not
  // an equal one.
  expect([await importWorkspace(), getState().layout === layout]).toEqual([answer, true]);
});

test('own workspaces get other names and are removed', async () => {
  for (const name of ['Titels', 'Old']) await saveWorkspaceAs(name);
  // A function, so that each call reads the store's present preferences.
  const own = () => workspacesOf(getState().prefs).filter(isOwnWorkspace).map(({ name }) => name);
  openDialog('edit-workspaces');
  await userEvent.fill(page.getByRole('textbox', { name: 'Workspace name' }).first(), 'Titles');
  await userEvent.click(button('Delete Old'));
  // Typing and deleting stay in the dialog until OK.
  expect(own()).toEqual(['Titels', 'Old']);
  await userEvent.click(button('OK'));
  await expect.poll(own).toEqual(['Titles']);
  // With "Old" removed, the active workspace is the built-in "editing".
  await expect.poll(() => getState().workspace).toBe('editing');
});

test('a built-in workspace that was saved over comes back', async () => {
  chooseWorkspace('color');
  const { layout } = getState();
  set({ layout: layoutSplit('root', 'row', [layoutFrame('all', ['timeline', 'project'])]) });
  await saveWorkspace();
  openDialog('edit-workspaces');
  await userEvent.click(button('Reset to Default'));
  await userEvent.click(button('OK'));
  await expect.poll(() => getState().layout).toEqual(layout);
  // Going away and back shows that the stored layout is reset too, not just the one on screen.
  chooseWorkspace('audio');
  chooseWorkspace('color');
  expect(getState().layout).toEqual(layout);
});

test('the monitors\' buttons are chosen and put in order', async () => {
  const buttons = () => getState().monitor.transportButtons;
  const usual = buttons();
  openDialog('button-editor');
  // Loop is appended; Mark In, the first button, is taken out and then appended. From 11 buttons
  // that makes 12, with Mark In last, and the row's text is its label followed directly by 12.
  for (const name of ['Loop', 'Mark In', 'Mark In']) await userEvent.click(page.getByLabelText(name, { exact: true }));
  const row = (name: string) => page.getByRole('listitem').filter({ has: page.getByLabelText(name, { exact: true }) });
  await expect.element(row('Mark In')).toHaveTextContent('Mark In12');
  // There is no place below the last, so this changes nothing; the move up then swaps Mark In with
  // Loop.
  await userEvent.click(row('Mark In').getByRole('button', { name: 'Move down' }));
  await userEvent.click(row('Mark In').getByRole('button', { name: 'Move up' }));
  await userEvent.click(button('OK'));
  expect(buttons()).toEqual([...usual.slice(1), 'mark-in', 'loop']);
  openDialog('button-editor');
  // Reset fills the draft, and OK is still needed to store it.
  await userEvent.click(button('Reset Layout'));
  await userEvent.click(button('OK'));
  expect(buttons()).toEqual(usual);
});
