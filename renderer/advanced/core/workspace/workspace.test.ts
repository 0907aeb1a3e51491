/*
 * Tests the docking functions on the built-in trees, then the reading of layouts, and last the
 * workspaces and the focus through the store. The first tests are pure and compare trees; the
 * later ones dock panels through the shared state and look at what it holds afterwards.
 */
import { expect, test } from 'vitest';
import { createProject } from '../../../../src/core/model/project';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { getState, set } from '../store/store';
import { openForTest } from '../testing';
import { WORKSPACE_LAYOUTS } from './builtIn';
import { allFrames, closePanel, findFrame, layoutFrame, layoutSplit, togglePanel, updateLayoutNode } from './layout';
import { readLayout } from './readLayout';
import { revealPanel } from './revealPanel';
import { chooseWorkspace, resetWorkspace, saveWorkspace, saveWorkspaceAs, workspacesOf } from './workspaces';

const { editing, vertical } = WORKSPACE_LAYOUTS;
/**
 * "project" stands in the frame "left" of the editing layout, so this finds that frame also after
 * a change.
 */
const left = (layout = editing) => findFrame(layout, 'project')!;

test('a second toggle closes a panel; a frame keeps its last one', () => {
  const shown = togglePanel(editing, 'history');
  expect([left(shown).active, left(togglePanel(shown, 'history'))])
    .toEqual(['history', { ...left(), panels: left().panels.filter((panel) => panel !== 'history') }]);
  // The timeline is alone in its frame and shown already, so the toggle tries to close it and
  // leaves the layout as it was.
  expect(togglePanel(editing, 'timeline')).toEqual(editing);
});

test('a new panel joins the frame "left", else the first one', () => {
  expect(left(togglePanel(editing, 'captions')).panels.at(-1)).toBe('captions');
  // In "vertical" the id "left" belongs to a split, not a frame, so the panel goes to the first
  // frame.
  expect(findFrame(togglePanel(vertical, 'history'), 'history')).toEqual({ id: 'program', panels: ['program-monitor', 'history'], active: 'history', size: 0.62 });
});

test('closing a panel that is not shown leaves the shown one; other nodes keep their identity', () => {
  const closed = closePanel(editing, 'left', 'info');
  expect([left(closed).active, closed.children[1] === editing.children[1]]).toEqual(['project', true]);
  // No node has this id, so the change is never called.
  expect(updateLayoutNode(editing, 'nowhere', () => left())).toEqual(editing);
});

test('layouts out of files: the built-in ones are read back, others refused', () => {
  for (const layout of Object.values(WORKSPACE_LAYOUTS)) expect(readLayout(JSON.parse(JSON.stringify(layout)))).toEqual(layout);
  const frame = allFrames(editing)[0]!;
  // Each entry breaks one rule or more; the bare frame is refused because the root has to be a
  // split.
  const wrong: unknown[] = [
    null, {}, frame, { ...editing, children: [] }, { ...editing, size: -1 }, { ...editing, direction: 'diagonal' }, { ...editing, children: [null] },
    layoutSplit('root', 'row', [{ ...frame, panels: ['constructor'] as never, active: 'constructor' as never }]),
    layoutSplit('root', 'row', [{ ...frame, active: 'timeline' }]), layoutSplit('root', 'row', [frame, { ...frame, id: 'other' }]),
    layoutSplit('root', 'row', [layoutFrame('a', ['info']), layoutFrame('a', ['history'])]),
  ];
  // Whatever was read in spite of its fault would be left in the list and show up in the failure.
  expect(wrong.filter((layout) => readLayout(layout))).toEqual([]);
});

test('a workspace stands as it was saved; what could not be written was not saved', async () => {
  let stored = defaultPreferences();
  // While this is true, every save throws, as on a full disk.
  let isFull = true;
  openForTest(createProject('Film'), {
    'sx:prefs.load': () => stored,
    'sx:prefs.save': ([prefs]: [typeof stored]) => {
      if (isFull) throw new Error('No space left on the disk.');
      stored = JSON.parse(JSON.stringify(prefs)) as typeof stored;
    },
  });
  chooseWorkspace('editing');
  const docked = togglePanel(editing, 'captions');
  set({ layout: docked });
  await expect(saveWorkspace()).rejects.toThrow('No space left');
  resetWorkspace();
  // The reset brings back the built-in layout, so the failed save left nothing in the preferences.
  // Its "info" is the only toast, because the one for success comes after the write.
  expect([getState().layout, getState().toasts.map(({ kind }) => kind)]).toEqual([editing, ['info']]);

  isFull = false;
  set({ layout: docked });
  await saveWorkspace();
  await saveWorkspaceAs('Subtitles');
  chooseWorkspace('color');
  chooseWorkspace('editing');
  // Going to another workspace and back docks the saved layout, not the built-in one.
  expect(getState().layout).toEqual(docked);
  expect(workspacesOf(stored).map(({ name }) => name).slice(-2)).toEqual(['Vertical', 'Subtitles']);
  // Somebody wrote into the file.
  expect(workspacesOf({ workspaces: { editing: { name: 'Editing', layout: {} }, mine: 7, yours: null } })).toHaveLength(9);
});

test('keys follow the eye: no panel that is out of sight has them, and a maximised one makes room for what somebody wants to see', () => {
  chooseWorkspace('editing');
  revealPanel('source-monitor');
  chooseWorkspace('assembly');
  // "assembly" shows the source monitor too, so it keeps the keys.
  expect([getState().focusedPanel, getState().activeFrame]).toEqual(['source-monitor', 'source']);
  chooseWorkspace('audio');
  // "audio" has no source monitor, so the keys come back to the timeline.
  expect([getState().focusedPanel, getState().activeFrame]).toEqual(['timeline', 'timeline']);
  set({ maximizedFrame: 'timeline' });
  revealPanel('timeline');
  // The wanted panel is in the maximised frame itself, so nothing has to make room.
  expect(getState().maximizedFrame).toBe('timeline');
  revealPanel('program-monitor');
  expect(getState().maximizedFrame).toBe(null);
});
