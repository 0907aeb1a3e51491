/*
 * Runs every command and context menu entry against a prepared film and collects what goes wrong
 * as text, so that one run reports all offenders together. The open function builds the film, and
 * pretendSilentMain replaces the calls to the main process with fixed answers and records their
 * names. problemsOf then runs one action and compares film, state and history before and after it.
 * faults and asked are shared by the whole module and have to be emptied before each measurement.
 * Other tests repeat the menus on nearly empty projects, and type extreme values into the dialogs
 * that open.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { createMarker } from '../../src/core/model/clip';
import type { Graphic } from '../../src/core/model/graphics';
import { createProject } from '../../src/core/model/project';
import { parseProjectFile, serializeProject } from '../../src/core/project/file';
import { defaultPreferences } from '../../src/core/project/preferences';
import { animated, newEffect } from '../model/effects/effects';
import { findClip } from '../model/timeline/lookup';
import { setSpeedKeyframe } from '../model/reshaping/timeRemapping';
import { createLayer } from '../model/titles/graphic';
import { clearPage, show } from '../ui/testing';
import { COMMANDS, MULTICAM_COMMANDS } from './core/commands/catalogue/catalogue';
import type { ContextMenuEntry } from './core/menus/contextMenu';
import { contextActionChecked, contextActionEnabled, contextActionExists, isContextActionId, performContextAction } from './core/menus/contextActions';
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
// Errors thrown in event handlers or while drawing do not reject the awaited action, so they are
// gathered here and read later. preventDefault keeps the browser from also reporting them as
// uncaught.
beforeAll(() => {
  window.addEventListener('error', (event) => {
    faults.push(event.message);
    event.preventDefault();
  });
});
afterEach(clearPage);

/** The person cancels what asks for files, and the main process does everything else without a word. */
const ANSWERS: Readonly<Record<string, unknown>> = {
  'sx:dialog.open': [], 'sx:dialog.message': 2, 'sx:prefs.load': defaultPreferences(), 'sx:media.fonts': [], 'sx:media.copyFile': '/copies/take.mov',
};

/** What the main process was asked for. */
let asked: string[] = [];

/**
 * Overwrites only invoke and leaves the rest of the bridge as it was. A name without an entry in
 * ANSWERS gets null. A request to close the window is recorded as "close", so that it counts as
 * something done.
 */
function pretendSilentMain(): void {
  asked = [];
  Object.assign((globalThis as unknown as { movri: object }).movri, { invoke: async (name: string) => {
    asked.push(name);
    return ANSWERS[name] ?? null;
  } });
  host.window.onBeforeClose(() => asked.push('close'));
}

/** What a person sees of the state. */
const seen = (state: AppState) => JSON.stringify({ ...state, version: 0, history: [state.history.depth, state.history.redoLabel] });

/** The film, with its ids, in a window of its own. One step can be undone, one redone, and a clip is on the clipboard. */
async function open(): Promise<Record<string, string>> {
  // The order matters: the selection is kept before the two renames, because undo lets go of it.
  // Both renames make a step and one is undone, which leaves something for Undo and something for
  // Redo.
  const { ids } = openSampleFilm();
  adjustProject(({ graphics, effectPresets }, sequence) => {
    const clip = findClip(sequence!, ids.clipId!)!;
    effectPresets.soft = { id: 'soft', name: 'Soft glow', type: 'scale', effects: [], createdAt: 0 };
    clip.groupId = 'group';
    setSpeedKeyframe(clip, 0, 50);
    clip.effects[0]!.params.blurriness = 30;
    clip.effects.push(newEffect('opacity', undefined, { opacity: animated([0, 50]) }));
    sequence!.markers.push(createMarker({ start: 10 }), createMarker({ start: 40 }));
    const [{ layers }] = Object.values(graphics) as [Graphic];
    for (const y of [0.2, 0.3]) layers.unshift({ ...createLayer('ellipse'), position: [0.1, y] });
  });
  // Each unshift puts its layer in front, so the ellipse at 0.3 comes first, the one at 0.2 second
  // and the film's own layer third. They are selected out of that order, middle first.
  const [top, middle, bottom] = Object.values(getState().project.graphics)[0]!.layers.map(({ id }) => id);
  setSelection({ layerIds: [middle!, top!, bottom!] });
  pretendSilentMain();
  const { selection } = getState();
  for (const name of ['Rough cut', 'Fine cut']) mutate(name, ({ items }) => { items['second take']!.name = name; });
  undo();
  // The clip is selected alone just for the copy, then the kept selection returns. Without this
  // the clipboard would depend on the layers that are selected too.
  set({ selection: { ...selection, clipIds: ['V1 200'] } });
  await dispatch('edit.copy');
  set({ selection });
  show(<DialogHost />);
  return ids;
}

/** The film without the playhead, which undo leaves where it is. */
const filmText = () => JSON.stringify(currentProject(), (key, value: unknown) => (key === 'playhead' ? undefined : value));

/** `isIdle`: nothing needs to change, as with a choice that is in force already. */
async function problemsOf(run: () => unknown, isIdle = false): Promise<string[]> {
  // Emptied in place, since the error listener holds on to the same faults array. What open itself
  // asked for must not count as the work of the action.
  faults.length = asked.length = 0;
  const [film, before, { depth }] = [filmText(), seen(getState()), getState().history];
  await run();
  // Work may go on after the action's promise has settled, so this waits until the state is no
  // longer busy, then for one frame, in which drawing can still add to faults.
  await expect.poll(() => getState().busy).toBe(false);
  await new Promise((drawn) => { requestAnimationFrame(drawn); });
  const told = getState().toasts.filter(({ kind, text }) => kind === 'error' || text.includes('not wired up')).map(({ text }) => text);
  // What asks first changes nothing yet.
  const changedBehindDialog = getState().dialogs.length > 0 && filmText() !== film ? ['changed the film before its dialog was answered'] : [];
  // An action counts as idle only if it asked the main process for nothing and left the visible
  // state equal. A toast or an opened dialog is a change of state and therefore enough.
  const idle = !isIdle && asked.length === 0 && seen(getState()) === before ? ['did nothing'] : [];
  // Negative when the action itself undoes: from a depth of 1 to 0 gives -1, and then neither the
  // step checks nor the loop below apply. With 2 new steps the loop undoes twice, and the film
  // must read as before.
  const steps = getState().history.depth - depth;
  const emptyStep = steps > 0 && filmText() === film ? ['made a step that changes nothing'] : [];
  for (let i = 0; i < steps; i++) undo();
  const leftovers = steps > 0 && filmText() !== film ? ['is not taken back whole by undo'] : [];
  return [...faults, ...told, ...changedBehindDialog, ...idle, ...emptyStep, ...leftovers];
}

/** Commands that have nothing to do on the film, though they can be used: keys without a place in a menu. */
const IDLE = [
  'tool.selection', 'playback.shuttleStop', 'timeline.nudgeLeft', 'timeline.nudgeLeftOne', 'timeline.zoomToSequence', 'timeline.showNextScreen', 'timeline.showPreviousScreen',
  ...MULTICAM_COMMANDS.map(({ id }) => id),
];

// Disabled commands are dispatched as well: they may do nothing, but they must not fail. Each
// command gets a newly opened film, so no command sees what an earlier one left behind.
test('every command of a menu does something, or is disabled, and none fails', async () => {
  const problems: Record<string, string[]> = {};
  const disabled: string[] = [];
  for (const { id, label } of COMMANDS.filter((command) => commandExists(command.id))) {
    await open();
    if (!commandEnabled(id)) disabled.push(id);
    // The second argument is worked out before the command runs, so it tells whether the command
    // was enabled on the untouched film.
    const found = await problemsOf(() => dispatch(id), !commandEnabled(id) || IDLE.includes(id));
    // People type at once what they think is asked for. Elsewhere, their letters cut the film.
    const asks = getState().dialogs.length > 0 || asked.some((name) => name.includes('dialog'));
    if (label.endsWith('…') && commandEnabled(id) && !asks) found.push('asks for nothing, against its dots');
    if (found.length > 0) problems[id] = found;
    clearPage();
  }
  expect(problems).toEqual({});
  // No menu is open above a dialog, and a panel that has its frame to itself stays.
  expect(disabled).toEqual(['file.close', 'window.panel.timeline']);
});

// Only the first case adds a sequence. The third also has none, but its name contains "panel",
// which moves the focus to the Project panel. Toasts are emptied before the state is noted, so a
// message that says why nothing happens counts as an answer.
test.each(['an empty sequence', 'no sequence', 'nothing selected in the Project panel'])('with %s, every item of a menu does something, says why not, or is disabled', async (what) => {
  const idle: string[] = [];
  for (const { id } of COMMANDS.filter(({ id: command, menu }) => menu.length > 0 && commandExists(command))) {
    openForTest(createProject('Empty'));
    pretendSilentMain();
    if (what === 'an empty sequence') addSequence('Sequence 01');
    set({ selection: emptySelection(), clipboard: null, dialogs: [], toasts: [], focusedPanel: what.includes('panel') ? 'project' : 'timeline' });
    const before = seen(getState());
    if (!commandEnabled(id)) continue;
    await dispatch(id);
    if (asked.length === 0 && seen(getState()) === before) idle.push(id);
  }
  expect(idle).toEqual([]);
});

const FILMS = {
  'the sample film': open,
  'an empty sequence': async () => {
    openForTest(createProject('Empty'));
    addSequence('Sequence 01');
    pretendSilentMain();
    show(<DialogHost />);
  },
  'no sequence': async () => {
    openForTest(createProject('Empty'));
    pretendSilentMain();
    show(<DialogHost />);
  },
};

/**
 * The timeout inside the frame callback lets the frame be finished before the test goes on, so
 * what React drew in it can be queried.
 */
const drawn = () => new Promise((done) => { requestAnimationFrame(() => setTimeout(done)); });
const inDialog = <Found extends Element>(selector: string) => [...document.querySelectorAll<Found>(`.mv-dialog ${selector}`)];

/** Types into a field as if by hand. */
function fill(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  // execCommand fires the input events of real typing, which setting the value would not do.
  // Selecting first replaces the old text, an empty text deletes it, and blur lets fields that
  // take their value on leaving do so.
  field.focus();
  field.select();
  document.execCommand(text ? 'insertText' : 'delete', false, text);
  field.blur();
}

// Each dialog is filled with nothing, a huge negative and a huge positive number, then confirmed.
// The inner loop stops early when the command is disabled, opens no dialog, or has no field in
// which another text would make a difference.
test.each(Object.entries(FILMS))('on %s, no dialog that a menu opens is empty, fails by what is typed into it, or makes a project that no file can hold', async (_, openFilm) => {
  const problems: string[] = [];
  for (const { id } of COMMANDS.filter(({ id: command, menu }) => menu.length > 0 && commandExists(command))) {
    for (const text of ['', '-99999999999', '99999999999']) {
      await openFilm();
      set({ dialogs: [], toasts: [] });
      if (!commandEnabled(id)) break;
      faults.length = 0;
      await dispatch(id);
      await drawn();
      if (getState().dialogs.length === 0) break;
      if (inDialog('.mv-dialog__actions button').length === 0) problems.push(`${id} opens nothing`);
      const fields = inDialog<HTMLInputElement>(':is(input:not([type]), input[type="text"], textarea):not(:disabled, [readonly])');
      for (const field of fields) fill(field, text);
      await drawn();
      // The last primary button in the page is pressed, which matters when dialogs are stacked. A
      // dialog without one is simply not confirmed.
      inDialog<HTMLButtonElement>('.mv-btn--primary').at(-1)?.click();
      await drawn();
      if (faults.length > 0) problems.push(`${id} with "${text}": ${faults.join()}`);
      try {
        // Writing the project and reading it back throws if a typed value went into the film that
        // the file format refuses.
        parseProjectFile(serializeProject(currentProject()));
      } catch (error) {
        problems.push(`${id} with "${text}": ${String(error)}`);
      }
      // A dialog that stayed open or work that never ended would otherwise reach into the next
      // text.
      set({ dialogs: [], busy: false });
      clearPage();
      if (fields.length === 0) break;
    }
    clearPage();
  }
  expect(problems).toEqual([]);
});

/**
 * Flattens submenus at any depth. An entry that has items is replaced by them and does not appear
 * itself.
 */
const entriesIn = (entries: readonly ContextMenuEntry[]): ContextMenuEntry[] => entries.flatMap((entry) => (entry.items ? entriesIn(entry.items) : [entry]));

test.each(Object.entries(CONTEXT_MENUS))('every entry of the menu of "%s" does something, or is in force already', async (surface, entries) => {
  const problems: Record<string, string[]> = {};
  for (const { id } of entriesIn(entries).filter((entry) => isContextActionId(entry.id) && contextActionExists(entry.id))) {
    // The sound track is taken out of the ids, so that it becomes the trackId only for the header
    // of an audio track. All other surfaces keep the trackId of the film.
    const { soundTrackId, ...ids } = await open();
    // Later spreads win, and a condition that is false spreads nothing. For an effect keyframe,
    // effectInstanceId is set to undefined on purpose, to override the one among the ids.
    const target = {
      ...ids, panel: 'project', frameId: 'left', ...surface === 'audio-track-header' && { trackId: soundTrackId },
      ...surface === 'timeline-keyframe' && { view: 'opacity', frame: 0 },
      ...surface === 'effect-preset' && { presetId: 'soft' },
      ...surface === 'effect-keyframe' && { effectId: 'opacity', effectInstanceId: undefined, paramId: 'opacity', frame: 0 },
    };
    // A disabled entry is a problem here, unlike in the test of commands, because the film is
    // meant to offer something for each. An entry that is already checked may leave everything as
    // it is.
    const found = contextActionEnabled(id, target) ? await problemsOf(() => performContextAction(id, target), contextActionChecked(id, target) || id === '@transition-align:center') : ['disabled'];
    if (found.length > 0) problems[id] = found;
    clearPage();
  }
  expect(problems).toEqual({});
});
