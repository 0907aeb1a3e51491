import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { createProject } from '../../src/core/model/project';
import { defaultPreferences } from '../../src/core/project/preferences';
import { findClip } from '../model/timeline/lookup';
import { setSpeedKeyframe } from '../model/timeline/timeRemapping';
import { createLayer } from '../model/titles/graphic';
import { clearPage, show } from '../ui/testing';
import { COMMANDS } from './core/commands/catalogue/catalogue';
import type { ContextMenuEntry } from './core/menus/contextMenu';
import { contextActionEnabled, contextActionExists, isContextActionId, performContextAction } from './core/menus/contextActions';
import { CONTEXT_MENUS } from './core/menus/contextMenus';
import { commandEnabled, commandExists, dispatch } from './core/registry/commands';
import { host } from './core/host/hostAdapter';
import { emptySelection } from './core/state/selection';
import { addSequence, adjustProject, currentProject, mutate, undo } from './core/store/edits';
import { setSelection } from './core/store/selection';
import type { AppState } from './core/store/appState';
import { getState, set } from './core/store/store';
import { openForTest } from './core/testing';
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
const ANSWERS: Readonly<Record<string, unknown>> = { 'sx:dialog.open': [], 'sx:dialog.message': 2, 'sx:prefs.load': defaultPreferences(), 'sx:media.fonts': [] };

/** The film, with its ids, in a window of its own. One step can be undone, one redone, and a clip is on the clipboard. */
async function open(): Promise<Record<string, string>> {
  const { ids } = openSampleFilm();
  adjustProject(({ graphics }, sequence) => {
    const clip = findClip(sequence!, ids.clipId!)!;
    clip.groupId = 'group';
    setSpeedKeyframe(clip, 0, 50);
    Object.values(graphics)[0]!.layers.push(createLayer('rectangle'), createLayer('ellipse'));
  });
  setSelection({ layerIds: Object.values(getState().project.graphics)[0]!.layers.map(({ id }) => id) });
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
  // No menu is open above a dialog, and a panel that has its frame to itself stays.
  expect(disabled).toEqual(['file.close', 'window.panel.timeline']);
});

/** What a person sees of the state. */
const seen = (state: AppState) => JSON.stringify({ ...state, version: 0 });

test.each(['an empty sequence', 'no sequence'])('with %s, every item of a menu does something, says why not, or is disabled', async (what) => {
  const idle: string[] = [];
  for (const { id } of COMMANDS.filter(({ id: command, menu }) => menu.length > 0 && commandExists(command))) {
    const asked: string[] = [];
    openForTest(createProject('Empty'));
    Object.assign((globalThis as unknown as { movri: object }).movri, { invoke: async (name: string) => {
      asked.push(name);
      return ANSWERS[name] ?? null;
    } });
    if (what === 'an empty sequence') addSequence('Sequence 01');
    set({ selection: emptySelection(), clipboard: null, dialogs: [], toasts: [] });
    host.window.onBeforeClose(() => asked.push('close'));
    const before = seen(getState());
    if (!commandEnabled(id)) continue;
    await dispatch(id);
    if (asked.length === 0 && seen(getState()) === before) idle.push(id);
  }
  expect(idle).toEqual([]);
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
