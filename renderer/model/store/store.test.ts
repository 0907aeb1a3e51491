import { expect, test } from 'vitest';
import { applyEdit } from './edit';
import { createStore } from './store';

test('every set replaces the state and tells all listeners of that round', () => {
  const store = createStore({ a: 1, b: 1 });
  const first = store.get();
  const seen: string[] = [];
  const endSecond = { now: () => {} };
  store.subscribe(() => { seen.push(`first ${store.get().a}`); endSecond.now(); });
  endSecond.now = store.subscribe(() => seen.push('second'));
  store.set({ a: 2 });
  store.set({ a: 3 });
  expect([first, store.get(), seen]).toEqual([{ a: 1, b: 1 }, { a: 3, b: 1 }, ['first 2', 'second', 'first 3']]);
});

test('an edit keeps the identity of what it leaves alone, and one that fails leaves no trace', () => {
  const project = { clips: [{ start: 0 }, { start: 5 }], names: ['a'] };
  const edited = applyEdit(project, (draft) => { draft.clips[0]!.start = 1; }, (draft) => { draft.clips[0]!.start *= 2; })!;
  expect([edited.clips[0], edited.clips[1] === project.clips[1], edited.names === project.names]).toEqual([{ start: 2 }, true, true]);
  expect(applyEdit(project, (draft) => { draft.clips.pop(); return false; })).toBeUndefined();
  expect(() => applyEdit(project, (draft) => { draft.clips.pop(); throw new Error('no'); })).toThrow('no');
  expect(project.clips).toHaveLength(2);
});
