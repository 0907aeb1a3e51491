/*
 * Drives the keyboard shortcuts dialog in a real browser, with saving, file pickers and project
 * files replaced by handlers in memory. Before each test the store gets the default layout and the
 * dialog is opened anew. The tests then act through keys and clicks and check the page, the
 * notices, the store and what the handlers received.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createProject } from '../../../../src/core/model/project';
import { clearPage, show } from '../../../ui/testing';
import { commandForKeys, DEFAULT_KEYBOARD_LAYOUT, serializeKeyboardLayout } from '../../core/keys/keyboardLayout';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import '../../found';
import { DialogHost } from '../../shell/DialogHost';

/**
 * The disk of these tests, by path. It is not emptied between tests, so a test that reads a file
 * has to write it first.
 */
const files = new Map<string, string>();
/**
 * The last layout that was saved, kept as the very object so that identity can be checked.
 */
let written: unknown;
/**
 * While true, saving fails. It is reset before each test, or one failure would carry over to the
 * next.
 */
let isFull = false;

beforeEach(async () => {
  isFull = false;
  await page.viewport(1024, 680);
  openForTest(createProject('Film'), {
    'sx:shortcuts.save': ([layout]: [unknown]) => {
      // Throws before the assignment, so a failed save leaves the recorded layout as it was.
      if (isFull) throw new Error('No space left on the disk.');
      written = layout;
    },
    'sx:dialog.save': () => '/keys/mine.corvelkeys',
    'sx:dialog.open': () => ['/keys/mine.corvelkeys'],
    'sx:project.write': ([path, text]: [string, string]) => { files.set(path, text); },
    'sx:project.read': ([path]: [string]) => files.get(path),
  });
  // Has to come before the dialog is opened, because the dialog copies the layout from the store
  // when it first renders.
  set({ shortcuts: DEFAULT_KEYBOARD_LAYOUT, dialogs: [], toasts: [] });
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog('keyboard-shortcuts');
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
});
afterEach(clearPage);

/**
 * Exact, since a name would otherwise match as part of a longer one too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Asks the store and not the dialog, so it sees new keys only after they are saved.
 */
const bound = (chord: string, scope?: string) => commandForKeys(getState().shortcuts, chord, scope);
const notices = () => getState().toasts.map(({ text }) => text);

test('a command takes the next keys, whatever they do elsewhere, and a shared chord is pointed out', async () => {
  // The search has the focus.
  await userEvent.keyboard('nest');
  // Escape must end the capture alone: the dialog stays open and the focus returns to the button.
  await userEvent.click(button('Edit Nest…'));
  await userEvent.keyboard('{Escape}');
  expect(getState().dialogs).toHaveLength(1);
  // Whoever works by keyboard goes on where they were.
  expect(document.activeElement?.ariaLabel).toBe('Edit Nest…');
  await userEvent.click(button('Edit Nest…'));
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  // The search has narrowed the list to this command, so the first chord on the page is its own.
  // Shift+Enter has to be taken as a chord here.
  expect([document.querySelector('.mv-kbd')?.textContent, document.activeElement?.ariaLabel]).toEqual(['Shift+Enter', 'Edit Nest…']);
  await userEvent.click(button('Edit Nest…'));
  await userEvent.keyboard('{Control>}k{/Control}');
  // The chord is given to the command although another has it already, and the bar names both.
  expect(document.querySelector('.mv-bar')?.textContent).toBe('1 conflict: Ctrl+K (Sequence › Add Edit / Clip › Nest…)');
  // From here on chords are bound in the timeline only, which is why F7 is expected to find
  // nothing without a scope at the end.
  await userEvent.selectOptions(page.getByLabelText('Scope'), 'timeline');
  await userEvent.click(button('Edit Nest…'));
  await userEvent.keyboard('{F7}');
  // After a capture the focus is on the Edit button, where Enter would press that button. From the
  // search field it confirms the dialog.
  await userEvent.click(page.getByRole('searchbox'));
  await userEvent.keyboard('{Enter}');
  await expect.poll(notices).toEqual(['Keyboard layout "Movri Video Editor default" saved.']);
  // The store must hold the same object that was written, and the dialog must be gone.
  expect([bound('F7', 'timeline'), bound('F7'), getState().shortcuts === written, getState().dialogs]).toEqual(['clip.nest', undefined, true, []]);
});

test('a failure to write keys is told, and nothing says that they were saved', async () => {
  isFull = true;
  await userEvent.keyboard('{Enter}');
  // The array has to match in length as well, so an additional notice of success would fail the
  // test.
  await expect.poll(() => getState().toasts).toMatchObject([{ kind: 'error', detail: 'No space left on the disk.' }]);
});

test('layouts travel as files; one that can\'t be read leaves the keys alone', async () => {
  await userEvent.click(button('Export…'));
  await expect.poll(notices).toEqual(['Keyboard layout exported.']);
  expect(files.get('/keys/mine.corvelkeys')).toBe(serializeKeyboardLayout(DEFAULT_KEYBOARD_LAYOUT));
  // Reads the names afresh at each poll, as the import finishes later than the click.
  const names = () => [...document.querySelector<HTMLSelectElement>('.dialog__extra select')!.options].map(({ text }) => text);
  await userEvent.click(button('Import…'));
  // What is read from a file counts as the person's own, even when its text came from the built-in
  // default.
  await expect.poll(names).toContain('Movri Video Editor default (modified)');
  // Valid JSON that is no layout, so the refusal has to come from checking the content.
  files.set('/keys/mine.corvelkeys', '{}');
  await userEvent.click(button('Import…'));
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ text: 'Could not read that layout.', detail: 'Not a Movri Video Editor keyboard layout' });
});

test('the keyboard shows what its keys do', async () => {
  await userEvent.click(page.getByRole('radio', { name: 'Keyboard Layout' }));
  // Maps the name on each cap to the command drawn on it, or to undefined when the key has none.
  const caps = () => Object.fromEntries([...document.querySelectorAll('.keyboard-map button')].map((cap) => [cap.querySelector('b')!.textContent, cap.querySelector('span')?.textContent]));
  // The "+1" tells that T has a second command. Shift must show nothing, being a modifier.
  expect(caps()).toMatchObject({ V: 'Selection Tool', T: 'Trim Edit +1', ';': 'Lift', '\\': 'Zoom to Sequence', left: 'Step Back', shift: undefined });
  await userEvent.click(page.getByRole('radio', { name: 'Shift+Alt', exact: true }));
  expect(caps()).toMatchObject({ 1: 'All Panels', 0: 'Reset to Saved Layout' });
  await userEvent.click(page.getByText('Reset to Saved Layout'));
  expect(document.querySelector('.keyboard-map__chosen')?.textContent).toBe('Shift+Alt+0 Window › Workspaces › Reset to Saved Layout');
});
