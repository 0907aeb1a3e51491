import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { defaultPreferences } from '../../src/core/project/preferences';
import { clearPage, show } from '../ui/testing';
import { COMMANDS } from './core/commands/catalogue/catalogue';
import type { ContextMenuEntry } from './core/menus/contextMenu';
import { contextActionEnabled, contextActionExists, isContextActionId, performContextAction } from './core/menus/contextActions';
import { CONTEXT_MENUS } from './core/menus/contextMenus';
import { commandEnabled, commandExists, dispatch } from './core/registry/commands';
import { currentProject, mutate, undo } from './core/store/edits';
import { getState, set } from './core/store/store';
import './found';
import { openSampleFilm } from './sampleFilm';
import { DialogHost } from './shell/DialogHost';

/** Everything that a menu can start, on a film that has one of everything. */

const faults: string[] = [];
beforeAll(() => {
  window.addEventListener('error', (event) => {
    faults.push(event.message);
    event.preventDefault();
  });
});
afterEach(clearPage);

/** The person cancels what asks for files, and the main process does everything else without a word. */
const ANSWERS: Readonly<Record<string, unknown>> = { 'sx:dialog.open': [], 'sx:dialog.message': 2, 'sx:prefs.load': defaultPreferences() };

/** The film, with its ids, in a window of its own. One step can be undone, one redone, and a clip is on the clipboard. */
async function open(): Promise<Record<string, string>> {
  const { ids } = openSampleFilm();
  Object.assign((globalThis as unknown as { movri: object }).movri, { invoke: async (name: string) => ANSWERS[name] ?? null });
  const { selection } = getState();
  for (const name of ['Rough cut', 'Fine cut']) mutate(name, (project) => { project.name = name; });
  undo();
  set({ selection: { ...selection, clipIds: ['V1 200'] } });
  await dispatch('edit.copy');
  set({ selection });
  show(<DialogHost />);
  return ids;
}

async function problemsOf(run: () => unknown): Promise<string[]> {
  faults.length = 0;
  const film = JSON.stringify(currentProject());
  await run();
  await vi.waitFor(() => expect(getState().busy).toBe(false));
  await new Promise((drawn) => { requestAnimationFrame(drawn); });
  const told = getState().toasts.filter(({ kind, text }) => kind === 'error' || text.includes('not wired up')).map(({ text }) => text);
  // What asks first changes nothing yet.
  const changedBehindDialog = getState().dialogs.length > 0 && JSON.stringify(currentProject()) !== film ? ['changed the film before its dialog was answered'] : [];
  return [...faults, ...told, ...changedBehindDialog];
}

test('no command of any menu fails', async () => {
  const problems: Record<string, string[]> = {};
  const disabled: string[] = [];
  for (const { id } of COMMANDS.filter((command) => commandExists(command.id))) {
    await open();
    if (!commandEnabled(id)) disabled.push(id);
    const found = await problemsOf(() => dispatch(id));
    if (found.length > 0) problems[id] = found;
    clearPage();
  }
  expect(problems).toEqual({});
  expect(disabled).toEqual([]);
});

const entriesIn = (entries: readonly ContextMenuEntry[]): ContextMenuEntry[] => entries.flatMap((entry) => (entry.items ? entriesIn(entry.items) : [entry]));

test.each(Object.entries(CONTEXT_MENUS))('no entry of the menu of "%s" fails', async (surface, entries) => {
  const problems: Record<string, string[]> = {};
  for (const { id } of entriesIn(entries).filter((entry) => isContextActionId(entry.id) && contextActionExists(entry.id))) {
    const { soundTrackId, ...ids } = await open();
    const target = { ...ids, panel: 'project', frameId: 'left', ...surface === 'audio-track-header' && { trackId: soundTrackId } };
    const found = contextActionEnabled(id, target) ? await problemsOf(() => performContextAction(id, target)) : ['disabled'];
    if (found.length > 0) problems[id] = found;
    clearPage();
  }
  expect(problems).toEqual({});
});
