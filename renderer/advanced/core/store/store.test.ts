import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { editTitle } from '../commands/addTitle';
import { setStatus, toast } from './notices';
import { selectClips, selectInOrder, setSelection } from './selection';
import { getState, subscribe } from './store';
import { closeDialog, enterTrimMode, exitTrimMode, openContextMenu, openDialog, updateTrimMode } from './windows';

beforeEach(() => { vi.useFakeTimers(); });
afterEach(() => { vi.useRealTimers(); });

test('five notices at most, errors twice as long as others', () => {
  toast('error', 'one');
  for (const text of ['two', 'three', 'four', 'five', 'six']) toast('info', text);
  const texts = () => getState().toasts.map(({ text }) => text).join(' ');
  expect(texts()).toBe('two three four five six');
  toast('error', 'seven');
  vi.advanceTimersByTime(4500);
  expect(texts()).toBe('seven');
  vi.advanceTimersByTime(4500);
  expect(texts()).toBe('');
});

test('the status bar tells what is over for a few seconds, and what goes on until it ends', () => {
  setStatus('Undo Trim');
  vi.advanceTimersByTime(8000);
  expect(getState().statusText).toBe('Undo Trim');
  vi.advanceTimersByTime(2000);
  expect(getState().statusText).toBe('Ready');
  setStatus('Copied');
  setStatus('Rendering', true);
  vi.advanceTimersByTime(60_000);
  expect(getState()).toMatchObject({ statusText: 'Rendering', busy: true });
  setStatus('Ready');
});

test('the clip selected last has the focus, also when it was selected before', () => {
  selectClips(['a', 'b', 'c']);
  selectClips(['b'], true);
  expect(getState().selection).toMatchObject({ clipIds: ['a', 'b', 'c'], focusedClipId: 'c' });
  selectClips([]);
  expect(getState().selection.focusedClipId).toBeNull();
});

test('a clip that is selected anywhere takes the place of a transition and a caption, in the panels too', () => {
  for (const select of [() => selectClips(['a']), () => editTitle('a', 'title', undefined)]) {
    setSelection({ clipIds: [], transitionIds: ['dissolve'], cueIds: ['said'] });
    select();
    expect(getState().selection).toMatchObject({ clipIds: ['a'], transitionIds: [], cueIds: [] });
  }
});

test('clips that are selected at once stay in their order, for what begins with the first, which has the focus', () => {
  selectInOrder(['picture', 'sound']);
  expect(getState().selection).toMatchObject({ clipIds: ['picture', 'sound'], focusedClipId: 'picture' });
});

test('dialogs are a stack, and one id may stand twice in it', () => {
  for (const id of ['find', 'export', 'find', 'about']) openDialog(id);
  const ids = () => getState().dialogs.map(({ id }) => id);
  closeDialog();
  expect(ids()).toEqual(['find', 'export', 'find']);
  closeDialog('find');
  closeDialog();
  closeDialog();
  expect(ids()).toEqual([]);
});

test('a menu opens at the pointer; trim mode changes only while it is on, and shows the program monitor', () => {
  const preventDefault = vi.fn();
  openContextMenu('timeline-clip', { clientX: 3, clientY: 4, preventDefault }, { clipId: 'a' });
  expect([getState().contextMenu, preventDefault.mock.calls.length]).toEqual([{ surface: 'timeline-clip', x: 3, y: 4, target: { clipId: 'a' } }, 1]);
  const heard = vi.fn();
  const end = subscribe(heard);
  updateTrimMode({ delta: 2 });
  exitTrimMode();
  expect([getState().trimMode, heard.mock.calls.length]).toEqual([null, 0]);
  enterTrimMode({ trackId: 'v', cutAt: 5, side: 'out', kind: 'ripple', delta: 0 });
  updateTrimMode({ delta: 2 });
  expect(getState()).toMatchObject({ trimMode: { cutAt: 5, delta: 2 }, focusedPanel: 'program-monitor' });
  end();
});
