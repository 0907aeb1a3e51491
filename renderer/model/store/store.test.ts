/*
 * Checks that state and records are replaced, not changed in place, first for the store, then for
 * edits. The edit tests compare by identity as well as by value, since whatever an edit leaves
 * alone has to stay the same object. Each test builds its own data, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { applyEdit } from './edit';
import { createStore } from './store';

test('every set replaces the state and tells all listeners of that round', () => {
  const store = createStore({ a: 1, b: 1 });
  const first = store.get();
  const seen: string[] = [];
  // Filled in once the second subscription exists, so that the first listener can end it. That
  // happens before the second's turn in round one, yet it is still told, and only round two passes
  // it by.
  const endSecond = { now: () => {} };
  store.subscribe(() => { seen.push(`first ${store.get().a}`); endSecond.now(); });
  endSecond.now = store.subscribe(() => seen.push('second'));
  store.set({ a: 2 });
  store.set({ a: 3 });
  expect([first, store.get(), seen]).toEqual([{ a: 1, b: 1 }, { a: 3, b: 1 }, ['first 2', 'second', 'first 3']]);
});

test('an edit keeps the identity of what it leaves alone, and one that fails leaves no trace', () => {
  const project = { clips: [{ start: 0 }, { start: 5 }], names: ['a'] };
  // The second edit starts from the outcome of the first: 0 becomes 1, then 2.
  const edited = applyEdit(project, (draft) => { draft.clips[0]!.start = 1; }, (draft) => { draft.clips[0]!.start *= 2; })!;
  expect([edited.clips[0], edited.clips[1] === project.clips[1], edited.names === project.names]).toEqual([{ start: 2 }, true, true]);
  expect(applyEdit(project, (draft) => { draft.clips.pop(); return false; })).toBeUndefined();
  expect(() => applyEdit(project, (draft) => { draft.clips.pop(); throw new Error('no'); })).toThrow('no');
  expect(project.clips).toHaveLength(2);
});

test.each<[what: string, isSame: boolean, edit: (record: Record<string, unknown>) => void]>([
  ['writes an equal value', true, (record) => { record.range = { from: 1, to: [2, 3] }; }],
  ['names the fields in another order', true, (record) => { record.range = { to: [2, 3], from: 1 }; }],
  ['writes a field that no file would hold', true, (record) => { record.name = undefined; }],
  ['adds a field', false, (record) => { record.name = ''; }],
  ['removes one', false, (record) => { delete record.range; }],
  ['shortens a list', false, (record) => { record.range = { from: 1, to: [2] }; }],
  ['makes a list a record', false, (record) => { record.range = { from: 1, to: { 0: 2, 1: 3 } }; }],
])('an edit that %s: the record is the one from before: %s', (_, isSame, edit) => {
  const record = { range: { from: 1, to: [2, 3] } };
  // Compares identity, not content: true in the table means that the very record passed in came
  // back.
  expect(applyEdit(record, edit) === record).toBe(isSame);
});

interface Entry {
  start: number;
  effects: { id: string }[];
}

test.each<[string, (list: Entry[], copy: Entry) => void]>([
  ['sorted in', (list, copy) => { list.push(copy); list.sort((a, b) => a.start - b.start); }],
  ['put in front', (list, copy) => { list.unshift(copy); }],
  ['put in, then moved', (list, copy) => { list.splice(1, 0, copy); list.push(...list.splice(1, 1)); }],
  ['put in, then turned round', (list, copy) => { list.push(copy); list.reverse(); }],
  ['put in place of another', (list, copy) => { list.splice(0, 2, copy); list.splice(0, 0, list.pop()!); }],
])('a copy that shares a draft\'s fields can be %s, and the result is read afterwards', (_, change) => {
  const clips = [3, 1, 2].map((start): Entry => ({ start, effects: [{ id: `fx ${start}` }] }));
  const run = (list: Entry[]) => {
    const [first] = list;
    first!.effects[0]!.id = 'changed';
    // The spread copies references, so `copy.effects` is the same draft that the first entry
    // holds, already changed above. Where that entry is replaced, only the copy still leads to it.
    change(list, { ...first!, start: 0 });
  };
  const plain = structuredClone(clips);
  run(plain);
  // Stringifying reads every nested value after the drafts have ended, so one left in the result
  // would throw here.
  expect(JSON.stringify(applyEdit({ clips }, (draft) => run(draft.clips)))).toBe(JSON.stringify({ clips: plain }));
});
