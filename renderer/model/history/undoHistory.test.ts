import fc from 'fast-check';
import { createDraft, finishDraft, produce } from 'immer';
import { expect, test } from 'vitest';
import { createClip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { SharedText } from './sharedText';
import { UndoHistory } from './undoHistory';

function film(): Project {
  const project = createProject('Film');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  for (let i = 0; i < 5; i++) sequence.videoTracks[0]!.clips.push(createClip({ start: i * 10, duration: 10 }));
  project.sequences[sequence.id] = sequence;
  return project;
}

const dated = (createdAt: number): Project => ({ ...film(), createdAt });

/** The history after the edits A, B, C … and the project that the last one made. Each is `createdAt` 1 later. */
function after(labels: string) {
  const history = new UndoHistory(200);
  let project = dated(0);
  for (const label of labels) {
    history.push(project, label, project.createdAt);
    project = { ...project, createdAt: project.createdAt + 1 };
  }
  return { history, project };
}

const labels = (history: UndoHistory) => history.entries.map((entry) => entry.label).join('');

test.each([[399, 1], [400, 2]])('the same edit again after %i ms makes %i steps', (ms, steps) => {
  const history = new UndoHistory();
  history.push(film(), 'Move', 1000);
  expect(history.push(film(), 'Move', 1000 + ms)).toBe(steps === 2);
  expect(history.depth).toBe(steps);
});

test('a steady stream of one edit is one step; an undo ends it', () => {
  const history = new UndoHistory();
  for (let at = 1000; at < 5000; at += 300) history.push(dated(at), 'Move', at);
  expect(history.entries.map((entry) => entry.snapshot.createdAt)).toEqual([1000]);
  history.push(film(), 'Trim', 5000);
  history.undo(film());
  expect(history.push(film(), 'Trim', 5001)).toBe(true);
});

test('an edit that fails leaves the steps to undo and to redo as they were', () => {
  const { history, project } = after('AB');
  const back = history.undo(project)!;
  expect([history.push(back, 'C', Date.now(), true), history.redoLabel]).toEqual([true, undefined]);
  history.drop(true);
  expect([labels(history), history.redoLabel]).toEqual(['A', 'B']);
  history.push(back, 'C', 9000, true);
  history.commitPush();
  expect(history.push(back, 'C', 9001, true)).toBe(false);
  history.drop(false);
  expect([labels(history), history.redoLabel]).toEqual(['AC', undefined]);
});

test('a jump leaves the steps that single undos would', () => {
  const { history, project } = after('ABCD');
  let now = history.jumpTo(1, project)!;
  expect([now.createdAt, labels(history), history.redoLabel]).toEqual([1, 'A', 'B']);
  for (const [label, createdAt] of [['B', 2], ['C', 3], ['D', 4]] as const) {
    expect(history.redoLabel).toBe(label);
    now = history.redo(now)!;
    expect(now.createdAt).toBe(createdAt);
  }
  expect([history.redo(now), history.jumpTo(4, now), history.jumpTo(-1, now), labels(history)])
    .toEqual([undefined, undefined, undefined, 'ABCD']);
});

test('undo, redo and jumps leave the file that the project is saved to', () => {
  const { history, project } = after('AB');
  const saved = { ...project, path: '/second.corvel', name: 'second' };
  const undone = history.undo(saved)!;
  const redone = history.redo(undone)!;
  const jumped = history.jumpTo(0, redone)!;
  for (const step of [undone, redone, jumped]) expect(step).toMatchObject({ path: '/second.corvel', name: 'second' });
  expect([undone.createdAt, redone.createdAt, jumped.createdAt]).toEqual([1, 2, 0]);
});

const textLength = (...documents: object[]) => new SharedText().lengthOf(documents);

test('steps beyond the limit go, oldest first; the budget leaves the newest', () => {
  const few = new UndoHistory(3);
  for (const label of 'ABCDE') few.push(film(), label);
  expect(labels(few)).toBe('CDE');
  const films = [film(), film(), film()];
  const tight = new UndoHistory(200, textLength(...films) - 1);
  for (const [i, project] of films.entries()) tight.push(project, 'ABC'[i]!);
  expect([labels(tight), tight.bytes]).toEqual(['BC', textLength(films[1]!, films[2]!)]);
  const none = new UndoHistory(200, 1);
  for (const label of 'AB') none.push(film(), label);
  expect(labels(none)).toBe('B');
});

test('a long film keeps all its steps in a budget of two films: what steps share counts once', () => {
  let project = film();
  Object.values(project.sequences)[0]!.videoTracks[1]!.clips = Array.from({ length: 1000 }, (_, start) => createClip({ start }));
  const history = new UndoHistory(200, 2 * textLength(project));
  for (let step = 0; step < 200; step++) {
    history.push(project, `edit ${step}`);
    project = produce(project, (draft) => { Object.values(draft.sequences)[0]!.videoTracks[0]!.clips[step % 5]!.start++; });
  }
  expect(history.depth).toBe(200);
});

test('lengths are those of the text, whatever the records hold', () => {
  fc.assert(fc.property(fc.object({ maxDepth: 8, withNullPrototype: false }), (record) => {
    expect(textLength(record)).toBe(JSON.stringify(record).length);
  }));
  const odd = { list: [undefined, Number.NaN, 'ü"\n'], gone: undefined, empty: {}, none: [] };
  expect(textLength(odd)).toBe(JSON.stringify(odd).length);
});

test('documents that come and go leave nothing behind', () => {
  const [shared, deep] = [{ name: 'shared' }, { clips: [{ id: 1 }, { id: 2 }] }];
  const documents = [{ shared, deep }, { shared, later: { deep } }, { shared: [shared], own: true }];
  const text = new SharedText();
  fc.assert(fc.property(fc.subarray(documents), (some) => {
    expect(text.lengthOf(some)).toBe(textLength(...some));
  }));
  expect(text.lengthOf([])).toBe(0);
});

/** One of some edits that add, change, move and remove records at every depth. */
function edit(project: Project, kind: number, at: number): void {
  const sequence = Object.values(project.sequences)[0]!;
  const { clips } = sequence.videoTracks[0]!;
  const clip = clips[at % Math.max(1, clips.length)];
  if (kind === 0 || !clip) clips.splice(at % (clips.length + 1), 0, createClip({ start: at }));
  else if (kind === 1) clips.splice(clips.indexOf(clip), 1);
  else if (kind === 2) clip.speed.rate = at;
  else if (kind === 3) sequence.videoTracks.reverse();
  else project.items[`item_${at}`] = { id: `item_${at}`, kind: 'offline', name: '', parentId: null, createdAt: at };
}

test('undo everything, redo everything: equal projects, after any edits', () => {
  const edits = fc.array(fc.tuple(fc.nat(4), fc.nat(9)), { minLength: 1, maxLength: 30 });
  fc.assert(fc.property(edits, (list) => {
    const history = new UndoHistory(200);
    const first = film();
    const texts = [JSON.stringify(first)];
    let project = first;
    list.forEach(([kind, at], step) => {
      const draft = createDraft(project);
      edit(draft, kind, at);
      history.push(project, `edit ${step}`);
      project = finishDraft(draft);
      texts.push(JSON.stringify(project));
    });
    for (const text of texts.slice(0, -1).reverse()) expect(JSON.stringify(project = history.undo(project)!)).toBe(text);
    expect(history.undo(project)).toBeUndefined();
    for (const text of texts.slice(1)) expect(JSON.stringify(project = history.redo(project)!)).toBe(text);
  }), { numRuns: 50 });
});
