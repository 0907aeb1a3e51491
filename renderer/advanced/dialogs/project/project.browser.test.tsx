/*
 * Runs the project dialogs in a real browser page, through the same host and store that the editor
 * uses. Before each test a fresh state is opened, with the main process replaced by two handlers:
 * a message box that stays unanswered until the test calls `answer`, and a file dialog that
 * returns nothing. Tests open a dialog by its id, work it by keyboard or mouse and then read the
 * store, undo included.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createProject } from '../../../../src/core/model/project';
import { clearPage, show } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { activeSequence, mutate, replaceProject, undo } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import { DialogHost } from '../../shell/DialogHost';

// Registers the default exports of the dialogs in this folder, whose keys are the ids that
// `openDialog` takes. `eager` has them ready before the first test.
register(import.meta.glob('./*.dialog.tsx', { eager: true, import: 'default' }));

/**
 * Resolves the message box asked last; it has a value only once a message has been asked for.
 */
let answer: (button: number) => void;
const project = createProject('Old film', '/scratch');

beforeEach(async () => {
  await page.viewport(1024, 680);
  openForTest(project, {
    'sx:dialog.message': () => new Promise<number>((resolve) => { answer = resolve; }),
    'sx:dialog.open': () => [],
  });
  // Without `info` the location of a new project starts empty, so the path typed in the first test
  // is all that it holds.
  set({ dialogs: [], toasts: [], info: null });
});
afterEach(clearPage);

const open = async (id: string, props = {}) => {
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog(id, props);
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
};
const field = (name: string) => page.getByLabelText(name, { exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const { keyboard } = userEvent;

test('a project begins by keyboard alone, once its name and place can be', async () => {
  await open('new-project');
  // True means that Create is disabled, which is how the expected pairs below are to be read.
  const create = () => (button('Create').element() as HTMLButtonElement).disabled;
  const tried: [string, boolean][] = [];
  // Fills in the location first and returns to the name, so that from here on the name alone
  // decides.
  await keyboard('{Tab}/films{Shift>}{Tab}{/Shift}');
  for (const name of ['Either/or', 'Why?', '   ', ' Ridge ']) {
    await keyboard(`{Control>}a{/Control}${name}`);
    tried.push([name, create()]);
  }
  expect(tried).toEqual([['Either/or', true], ['Why?', true], ['   ', true], [' Ridge ', false]]);
  // Enter takes what is chosen in an open list, and confirms once that is closed.
  await keyboard('{Tab}{Tab}{Tab}');
  // The blank opens the list; the focus on an `OPTION` shows that it is open before the arrow key
  // is sent.
  await keyboard(' ');
  await expect.poll(() => document.activeElement?.tagName).toBe('OPTION');
  await keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => document.activeElement?.tagName).toBe('SELECT');
  expect(getState().dialogs).toHaveLength(1);
  await keyboard('{Enter}');
  await expect.poll(() => getState().dialogs).toEqual([]);
  expect(getState().project).toMatchObject({ name: 'Ridge', saveDirectory: '/films', path: null });
  // `undo()` must stand last: the elements are evaluated from left to right, and it takes back the
  // new sequence whose name and timebase are read before it.
  expect([activeSequence()?.name, activeSequence()?.settings.timebase.num, getState().project.settings.rendererOverride, undo()]).toEqual(['Sequence 01', 30_000, undefined, 'New Sequence']);
});

test('the open project stays while somebody thinks about its changes, and when another one was opened meanwhile', async () => {
  // An unsaved change, so that starting a new project has something to ask about.
  mutate('Rename', (draft) => { draft.name = 'Changed'; });
  await open('new-project');
  await userEvent.fill(field('Location'), '/films');
  await userEvent.click(button('Create'));
  await expect.poll(() => (button('Create').element() as HTMLButtonElement).disabled).toBe(true);
  // Answer 2 keeps the open project: Create is free again, and the dialog remains.
  answer(2);
  await expect.poll(() => (button('Create').element() as HTMLButtonElement).disabled).toBe(false);
  expect([getState().project.name, getState().dialogs.length]).toEqual(['Changed', 1]);
  await userEvent.click(button('Create'));
  // The project is exchanged while the question is still open. Answer 1 then comes too late and
  // must not replace "Another".
  replaceProject(createProject('Another'));
  answer(1);
  await expect.poll(() => button('Create').query()).toBeNull();
  expect(getState().project.name).toBe('Another');
});

test('a project\'s settings are one step, whatever was changed; the renderer\'s own choice can be taken back', async () => {
  await open('project-settings');
  // Nothing was changed, and still there is a step to undo, because the dialog asks for one with
  // `isAlwaysStep`.
  await userEvent.click(button('OK'));
  expect(undo()).toBe('Project Settings');
  openDialog('project-settings', { pane: 'ingest' });
  await userEvent.click(field('Ingest on import'));
  await userEvent.click(button('General'));
  await userEvent.selectOptions(field('Renderer'), 'Playback on the processor only');
  await userEvent.click(button('Scratch Disks'));
  await userEvent.fill(field('Project Auto Save'), '/copies');
  await userEvent.click(button('OK'));
  const { settings } = getState().project;
  expect([settings.ingest.enabled, settings.rendererOverride, settings.scratchDisks.projectAutoSave]).toEqual([true, 'software', '/copies']);
  openDialog('project-settings');
  await userEvent.selectOptions(field('Renderer'), 'Use application preference');
  await userEvent.click(button('OK'));
  // `JSON.stringify` leaves out keys that are `undefined`, so this holds whether the key is gone
  // or merely empty.
  expect(JSON.stringify(getState().project.settings)).not.toContain('rendererOverride');
});

test('what a project keeps without following it says so', async () => {
  const marked = () => Array.from(document.querySelectorAll('.form__row:has(.mv-kbd) .form__name'), ({ textContent }) => textContent);
  await open('project-settings');
  expect(marked()).toEqual(['Video display format', 'Audio display format', 'Capture format']);
  await userEvent.click(button('Scratch Disks'));
  // Counted from the project itself, as the dialog makes one row for each of its scratch disks.
  expect(marked()).toHaveLength(Object.keys(project.settings.scratchDisks).length);
  await userEvent.click(button('Ingest Settings'));
  expect(marked()).toEqual([]);
});
