/*
 * Drives the preferences dialog in a browser, with two variables in place of the disk: `file`
 * holds what is stored and `isFull` makes saving fail. Both are set back before each test, along
 * with the store's dialogs, toasts and preferences. A test opens the dialog, often at a certain
 * page, edits it through its labels, presses OK or Cancel, and compares the store and `file` with
 * what it expects.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { HostInfo } from '../../../../src/core/host/hostInfo';
import { createProject } from '../../../../src/core/model/project';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { clearPage, show } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import { DialogHost } from '../../shell/DialogHost';

register(import.meta.glob('./*.dialog.tsx', { eager: true, import: 'default' }));

let file = defaultPreferences('/u/Scratch');
let isFull = false;
/**
 * Holds just paths and a few FFmpeg facts; the cast stands in for the fields left out.
 */
const info = { paths: { scratch: '/u/Scratch' }, ffmpeg: { version: '', encoders: [], hardware: { decoders: [], encoders: [] } } } as unknown as HostInfo;

beforeEach(async () => {
  await page.viewport(1024, 680);
  file = defaultPreferences('/u/Scratch');
  isFull = false;
  openForTest(createProject('Film'), {
    'sx:prefs.load': () => file,
    'sx:prefs.save': ([given]: [typeof file]) => {
      // Thrown before `file` is replaced, so a failed save leaves the stored preferences as they
      // were.
      if (isFull) throw new Error('No space left on the disk.');
      file = given;
    },
  });
  // The store outlives a single test, so leftovers are cleared before the dialog host is drawn.
  // With `info` set the preferences count as loaded.
  set({ dialogs: [], toasts: [], prefs: file, info });
  show(<main data-density="compact"><DialogHost /></main>);
});
afterEach(clearPage);

const field = (name: string) => page.getByLabelText(name, { exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const notices = () => getState().toasts.map(({ text }) => text);

test('preferences of several pages are changed by keyboard alone, and kept together', async () => {
  openDialog('preferences', { pane: 'Trim' });
  // Selecting the old number first makes the 8 replace it instead of being added to it. Enter must
  // not close the dialog here, as the next steps still work in it.
  await userEvent.keyboard('{Tab}{Control>}a{/Control}8{Enter}');
  // Goes back from the field to the list of pages and one page up, without the mouse. The change
  // made on the Trim page has to survive this.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{ArrowUp}');
  await userEvent.click(field('Play after rendering previews'));
  await userEvent.click(button('OK'));
  await expect.poll(notices).toEqual(['Preferences saved.']);
  expect(file).toMatchObject({ trim: { largeTrimOffsetFrames: 8 }, timeline: { playAfterRenderingPreviews: true } });
  expect([getState().prefs, getState().dialogs]).toEqual([file, []]);
});

test('what can\'t be written isn\'t called saved: the dialog stays, with everything in it', async () => {
  isFull = true;
  openDialog('preferences');
  await userEvent.click(field('Default scale to frame size'));
  await userEvent.click(button('OK'));
  await expect.poll(notices).toEqual(['No space left on the disk.']);
  // The store must not run ahead of the disk: after a failed save it still has the old value.
  expect(getState().prefs.general.defaultScaleToFrameSize).toBe(false);
  isFull = false;
  // OK is pressed again without touching the checkbox, so the value can only come from what the
  // dialog kept.
  await userEvent.click(button('OK'));
  await expect.poll(() => getState().prefs.general.defaultScaleToFrameSize).toBe(true);
});

test('nothing is saved before the stored preferences have arrived', async () => {
  // Puts the store in the state before loading, with plain defaults that must not be written over
  // the stored preferences.
  set({ info: null, prefs: defaultPreferences() });
  openDialog('preferences');
  await expect.element(button('OK')).toBeDisabled();
  // The stored value differs from what the dialog was opened with. If the dialog held on to its
  // first values, saving would lose the 3.
  file.autoSave.intervalMinutes = 3;
  set({ info, prefs: file });
  await userEvent.click(button('OK'));
  await expect.poll(notices).toEqual(['Preferences saved.']);
  expect(file.autoSave.intervalMinutes).toBe(3);
});

test('defaults come back with OK alone, and leave the person\'s own workspaces', async () => {
  file.workspaces = { own: { name: 'Own' } };
  file.appearance = { ...file.appearance, highlightColor: '#ff8800' };
  set({ prefs: file });
  // The same restoring is first cancelled and then confirmed. The colour must survive the first
  // round and go back to its default in the second.
  for (const end of ['Cancel', 'OK']) {
    openDialog('preferences', { pane: 'Labels' });
    await userEvent.click(button('Restore defaults'));
    await userEvent.click(button(end));
    await expect.poll(() => getState().dialogs).toEqual([]);
    expect(getState().prefs.appearance.highlightColor).toBe(end === 'OK' ? '' : '#ff8800');
  }
  // Compares the whole file, so a setting that wasn't restored would show, and so would lost
  // workspaces.
  expect(file).toEqual({ ...defaultPreferences('/u/Scratch'), workspaces: { own: { name: 'Own' } } });
});

test('control surfaces have ids of their own, and a label\'s new name is offered at once', async () => {
  openDialog('preferences', { pane: 'Control Surface' });
  // Adds dev1 and dev2. Removing the first leaves dev2, and the next device can't take that id
  // again, so it becomes dev3.
  for (let count = 0; count < 2; count++) await userEvent.click(button('Add device'));
  await userEvent.click(button('Remove Control surface').first());
  await userEvent.click(button('Add device'));
  await userEvent.click(button('Labels'));
  await userEvent.fill(field('Label name').first(), 'Interviews');
  // Read before OK is pressed: the choice has to show the name from the dialog's unsaved values.
  expect((field('Video default label').element() as HTMLSelectElement).selectedOptions[0]?.text).toBe('Interviews');
  await userEvent.click(button('OK'));
  await expect.poll(() => getState().dialogs).toEqual([]);
  expect(file.controlSurface.devices.map(({ id }) => id)).toEqual(['dev2', 'dev3']);
});
