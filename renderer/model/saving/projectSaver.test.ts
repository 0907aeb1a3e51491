/*
 * Drives `ProjectSaver` on a faked clock against a faked main process, so that minutes of work and
 * slow disks pass at once. `change` replaces the project in `open` and tells the saver, `seconds`
 * lets timers and promises run, and `invoke` notes the requests in order and answers them from
 * `answers`. The tests then read which requests went out, with which text and key, and what became
 * of `open`. `beforeEach` sets this shared state anew, but what the saver's class and the queue of
 * writes hold lives on from test to test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { journalKey } from '../../../src/core/project/journalKey';
import { newProject } from '../simple/project';
import type { OpenProject } from './projectSaver';
import { ProjectSaver } from './projectSaver';

/**
 * Handlers by the name of a request. One that throws plays a full disk, and one whose promise
 * stays open plays a disk that doesn't answer.
 */
type Answers = Record<string, (payload: { path?: string; key: string; text: string }) => unknown>;

const SILENT = 'The disk does not answer. Is it still connected?';

let requests: [name: string, payload: { path?: string; key: string; text: string }][];
let answers: Answers;
let complaints: string[];
let open: OpenProject | null;
let saver: ProjectSaver;
/** What the person answers when asked for a file. */
let chosen: string | null;
/** What the person answers to questions. */
let decide: () => unknown;
let warnings: string[];

/** Any editor will do: this one's project is a name that every change makes longer. */
function change(): void {
  // The project must be a new object each time, because the saver and `projectSaved` tell unsaved
  // work by identity. The added plus lets a test count the changes in a text.
  open = { ...open!, project: { ...open!.project, name: `${open!.project.name}+` }, dirty: true };
  saver.changed();
}

const named = (name: string) => requests.filter(([request]) => request === name).map(([, payload]) => payload);
/**
 * Promises are worked off as well, so that even `seconds(0)` lets a write that was just asked for
 * send its request.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  [requests, answers, complaints, warnings] = [[], {}, [], []];
  // A question that a test doesn't expect must not pass as an answer.
  decide = () => { throw new Error('Nobody has a question'); };
  open = { project: newProject('Film', '16:9'), path: '/v/Film.movrivid', key: 'film', dirty: false, opening: 1 };
  Object.assign(globalThis, {
    movri: {
      invoke: async (name: string, payload: { key: string; text: string }) => {
        requests.push([name, payload]);
        // Inside an async function a handler that throws becomes a rejected promise, as a failed
        // request does. Without a handler the empty answer stands for success.
        return answers[name] ? answers[name](payload) : {};
      },
    },
  });
  saver = new ProjectSaver({
    savesInPauses: true,
    takeProject: () => open,
    chooseFile: () => Promise.resolve(chosen),
    // Works as an editor has to: news of another opening is ignored, and the project stays dirty
    // when it was changed after it was taken.
    projectSaved: (taken, file) => {
      if (open?.opening === taken.opening) open = { ...open, ...file, dirty: open.project !== taken.project };
    },
    copyKept: () => undefined,
    // The saves here go without a picture, so they also show that a failing one holds up no save.
    thumbnail: () => Promise.reject(new Error('no picture')),
    complain: (message) => complaints.push(message),
    warn: (message) => warnings.push(message),
    ask: async <Answer,>() => decide() as Answer | null,
  }, { projectFileText: async ({ name }) => name, journalEntryText: async ({ name }) => name });
});
afterEach(() => {
  vi.useRealTimers();
  Reflect.deleteProperty(globalThis, 'movri');
});

test('steady work is copied one delay after its first change, and its file follows in the first pause', async () => {
  // Changes come at 0, 10, … 140 seconds. The first one in no copy starts the delay of 30 seconds,
  // so copies fall at 30, 60, … 150 and hold 3, 6, … 15 changes.
  for (let n = 0; n < 15; n++) {
    change();
    await seconds(10);
  }
  // Killed now, the editor would lose the last half minute at most.
  expect(named('project:autosave').map(({ text }) => text.length - 'Film'.length)).toEqual([3, 6, 9, 12, 15]);
  expect(named('project:save')).toEqual([]);
  // The last change came at 140 seconds, so the pause is long enough at 170. The copy at 150 set
  // the timer for that.
  await seconds(20);
  expect(named('project:save')).toMatchObject([{ path: '/v/Film.movrivid', text: `Film${'+'.repeat(15)}`, version: false, key: 'film' }]);
  await seconds(600);
  expect(requests.filter(([name]) => name !== 'project:autosave')).toHaveLength(1);
});

test('whoever saves without a change between keeps one version of it, and so all the older ones', async () => {
  const versions = () => named('project:save').splice(0).map((payload) => (payload as { version?: boolean }).version);
  const save = async () => {
    await saver.save();
    return versions().at(-1);
  };
  expect([await save(), await save()], 'of a film that was opened').toEqual([true, false]);
  change();
  // The key is held down.
  await Promise.all([saver.save(), saver.save(), saver.save()]);
  // The three wait for each other, and the second and third then find that `saved` is already the
  // very project they took.
  expect(versions().slice(-3)).toEqual([true, false, false]);
  change();
  await seconds(60);
  // An automatic save clears `versioned`, so the next save by hand keeps a version although
  // nothing was changed since.
  expect([versions().at(-1), await save(), await save()], 'after an automatic save, which keeps none').toEqual([false, true, false]);
  chosen = '/v/Copy.movrivid';
  await saver.save(true);
  expect(versions().at(-1), 'in another file').toBe(true);
  // A save with a warning may have kept no version, so it doesn't count as one and the next save
  // asks for it again.
  answers = { 'project:save': () => ({ warning: 'No version could be kept' }) };
  change();
  expect([await save(), await save()]).toEqual([true, true]);
});

test('work without a file is copied again only after another change', async () => {
  open = { ...open!, path: null };
  change();
  // The film stays dirty for want of a file, but once its copy is written at 30 seconds no timer
  // is set.
  await seconds(300);
  expect(requests).toHaveLength(1);
  change();
  await seconds(30);
  expect(named('project:autosave')).toHaveLength(2);
});

test('what neither file nor copy takes is tried again without another change', async () => {
  const full = () => { throw new Error('The disk is full'); };
  answers = { 'project:save': full, 'project:autosave': full };
  change();
  await seconds(60);
  answers = { 'project:save': full };
  const before = named('project:autosave').length;
  // The copy that failed at 60 seconds set the timer itself, which leads to this try at 90.
  await seconds(30);
  expect(named('project:autosave')).toHaveLength(before + 1);
});

test('work that its file did not take when the person saved it is in its copy at once', async () => {
  answers = { 'project:save': () => { throw new Error('The drive is gone'); } };
  change();
  expect(await saver.save()).toBe(false);
  // No time has passed here: `save` writes the copy itself as soon as the file is refused.
  expect(named('project:autosave')).toMatchObject([{ key: 'film', text: 'Film+' }]);
  expect(complaints).toEqual(['The drive is gone']);
});

test('what fails again and again is told once, and again to whoever asks for a save', async () => {
  const full = () => { throw new Error('The disk is full'); };
  answers = { 'project:save': full, 'project:autosave': full };
  change();
  await seconds(300);
  // File and copy fail for the same reason, and `complain` looks through what was told of both, so
  // the second isn't told either.
  expect(complaints).toEqual(['The disk is full']);
  expect(await saver.save()).toBe(false);
  expect(complaints).toHaveLength(2);

  // A save that succeeds clears what was told of the file. The next failure is news again, though
  // its reason is the same.
  answers = {};
  await seconds(60);
  answers = { 'project:save': full };
  change();
  await seconds(60);
  expect(complaints).toHaveLength(3);
});

test('a full disk for copies is told once while the file, on another disk, takes the work in each pause', async () => {
  answers = { 'project:autosave': () => { throw new Error('The disk is full'); } };
  // In each round the changes come at 0 to 40 seconds. The copy is tried at 30 and 60, and at 90
  // the pause is long enough for the file: two tries and one save, so 8 and 4 in four rounds.
  for (let n = 0; n < 4; n++) {
    for (let i = 0; i < 5; i++) {
      change();
      await seconds(10);
    }
    await seconds(60);
  }
  expect(named('project:save')).toHaveLength(4);
  // It is tried again, but not without end.
  expect(named('project:autosave')).toHaveLength(8);
  // A save clears only what was told of the file, so the complaint about the copies stays known
  // through all four rounds.
  expect(complaints).toEqual(['The disk is full']);
});

test('writes of two editors follow each other', async () => {
  let finish = () => {};
  // Each request puts its own resolver into `finish`, so this answers the latest one.
  answers['project:save'] = () => new Promise((done) => { finish = () => done({}); });
  void saver.save();
  await seconds(0);
  const other = new ProjectSaver({
    savesInPauses: true, takeProject: () => ({ ...open!, path: '/v/Other.movrivid' }), chooseFile: async () => null, projectSaved: () => undefined, copyKept: () => undefined,
    thumbnail: async () => null, complain: () => undefined, warn: () => undefined, ask: async () => null,
  }, { projectFileText: async () => '', journalEntryText: async () => '' });
  // Its file is another one, and still its request must wait until the first is answered.
  void other.save();
  await seconds(1);
  expect(named('project:save')).toHaveLength(1);
  finish();
  await seconds(0);
  expect(named('project:save')).toHaveLength(2);
  // This answers the second write. Left open, it would stay in the queue that the savers share.
  finish();
});

test('a first save names the project by its file and moves its recovery copies there', async () => {
  open = { ...open!, path: null };
  // The ending is in capitals and must still be cut off, which leaves Trip as the name.
  chosen = '/v/Trip.MOVRIVID';
  expect(await saver.save()).toBe(true);
  expect(open).toMatchObject({ path: '/v/Trip.MOVRIVID', key: journalKey('/v/Trip.MOVRIVID'), name: 'Trip', dirty: false });
  chosen = null;
  // A cancelled choice ends the save before anything is sent.
  expect(await saver.save(true)).toBe(false);
  expect(named('project:save')).toHaveLength(1);
});

test.each([['a pause', 0], ['steady work', 15]])('a film that gets another file just as it is to be kept in %s stays with that, and leaves no copy', async (_, worked) => {
  answers['project:save'] = () => new Promise((done) => { setTimeout(() => done({}), 2000); });
  change();
  await seconds(worked);
  if (worked > 0) change();
  // Either way it is 29 seconds now, one before the timer. The save takes two, so the timer fires
  // in the middle of it and has to wait: otherwise it would write the old file after a pause, or a
  // copy during steady work.
  await seconds(29 - worked);
  chosen = '/v/Trip.movrivid';
  const saved = saver.save(true);
  await seconds(60);
  expect([await saved, open]).toMatchObject([true, { path: chosen, dirty: false }]);
  expect([named('project:save').length, named('project:autosave')]).toEqual([1, []]);
});

test('whoever saves once more while "Save as…" still writes goes on in the new file', async () => {
  chosen = '/stick/Copy.movrivid';
  let take = () => undefined as unknown;
  // The request is noted before it is answered, so a count of 1 means the first write. Only that
  // one hangs.
  answers = { 'project:save': ({ path }) => (path === chosen && named('project:save').length === 1 ? new Promise((resolve) => { take = () => resolve({}); }) : {}) };
  change();
  const copied = saver.save(true);
  await seconds(1);
  // The film still has its old path when this is asked for. Once its turn comes, `store` sees that
  // the project has moved and writes to the new path instead.
  const again = saver.save();
  await seconds(1);
  take();
  await Promise.all([copied, again]);
  expect(named('project:save').map(({ path }) => path)).toEqual([chosen, chosen]);
  expect(open).toMatchObject({ path: chosen, dirty: false });
});

test('when somebody else has saved the film, the work is copied and the person decides', async () => {
  // Refuses the film's own file until a request comes with `replace`; other files are taken.
  const theirs = ({ replace, path }: { replace?: boolean; path?: string }) =>
    (path === '/v/Film.movrivid' && !replace ? { changedElsewhere: true } : {});
  answers['project:save'] = theirs;
  const questions: number[] = [];
  decide = () => {
    // By now the work is safe, whatever comes.
    questions.push(named('project:autosave').length);
    return null;
  };
  change();
  await seconds(30);
  expect([questions, open?.dirty]).toEqual([[1], true]);
  // Not asked again while the work goes on.
  change();
  // `heldUp` still names this opening, so the pause writes the copy and leaves the file alone.
  await seconds(60);
  expect([questions.length, named('project:save').length]).toEqual([1, 1]);

  // A save by hand tries the file in spite of that. It is refused once more, the question comes,
  // and the answer sends the request again with `replace`.
  decide = () => 'here';
  expect(await saver.save()).toBe(true);
  expect([named('project:save').at(-1), open?.dirty]).toMatchObject([{ path: '/v/Film.movrivid', replace: true, version: true }, false]);

  [chosen, decide] = ['/v/Mine.movrivid', () => 'elsewhere'];
  expect(await saver.save()).toBe(true);
  expect(open).toMatchObject({ path: '/v/Mine.movrivid' });
});

test('what failed beside a save is told, and the film counts as saved', async () => {
  answers['project:save'] = () => ({ warning: 'no version' });
  change();
  expect([await saver.save(), open?.dirty, warnings, complaints]).toEqual([true, false, ['no version'], []]);
});

test('work is copied while the disk of its file doesn\'t answer, and the copy goes once it holds nothing more than that', async () => {
  let answer = () => {};
  answers['project:save'] = () => new Promise((done) => { answer = () => done({}); });
  change();
  void saver.save();
  await seconds(1);
  change();
  await seconds(60);
  expect(named('project:autosave').at(-1)).toMatchObject({ key: 'film', text: 'Film++' });
  // The file has taken Film+ only, so the film stays dirty and keeps its copy. The timer is set by
  // a change long past and fires at once.
  answer();
  // What came since follows at once, and it doesn't answer again.
  await seconds(60);
  expect(named('project:save').at(-1)).toMatchObject({ text: 'Film++' });
  expect(requests.at(-1)).toMatchObject(['project:autosave', { text: 'Film++' }]);
  // Now the second save is answered, the one with Film++. File and copy hold the same, so the copy
  // can go.
  answer();
  await seconds(1);
  expect([open?.dirty, requests.at(-1)?.[0]]).toEqual([false, 'project:discardAutosave']);
});

test('a disk that doesn\'t answer is told of after ten seconds, the work is in its copy by then, and its file takes it later', async () => {
  const waiting: (() => void)[] = [];
  const all = `Film${'+'.repeat(11)}`;
  answers['project:save'] = () => new Promise((done) => { waiting.push(() => done({})); });
  change();
  const saved = saver.save();
  await seconds(5);
  // Who is impatient has nothing begin anew.
  void saver.save();
  // The first save gives up waiting at 10 seconds. The second does so at 15 for the same reason,
  // which isn't told twice.
  await seconds(5);
  expect([await saved, complaints, named('project:autosave').map(({ text }) => text)]).toEqual([false, [SILENT], ['Film+']]);
  for (let n = 0; n < 10; n++) {
    change();
    await seconds(60);
  }
  expect([complaints, named('project:save').length, named('project:autosave').at(-1)]).toMatchObject([[SILENT], 1, { text: all }]);
  // An answer lets the next write in the queue send its request, which adds another resolver, so
  // the list is worked off step by step.
  while (waiting.length > 0) {
    waiting.shift()!();
    await seconds(1);
  }
  // The second save writes the project it took at 5 seconds. That is what the first put into the
  // file, so it keeps no version.
  expect([open, requests.at(-1), named('project:save')]).toMatchObject([
    { dirty: false }, ['project:save', { text: all }], [{ text: 'Film+', version: true }, { text: 'Film+', version: false }, { text: all }],
  ]);
});

test.each(['takes the film', 'gives up'])('whoever saves elsewhere while a disk doesn\'t answer stays there, though it %s later', async (outcome) => {
  let answer = () => {};
  answers['project:save'] = ({ path }) => (path === chosen ? {} : new Promise((done, fail) => {
    answer = () => (outcome === 'gives up' ? fail(new Error('gone')) : done({}));
  }));
  change();
  void saver.save();
  await seconds(20);
  change();
  chosen = '/home/Film.movrivid';
  expect(await saver.save(true)).toBe(true);
  // The project's path is no longer the one this write began with, so its late success or failure
  // is dropped: neither may move the film back or bring a complaint.
  answer();
  await seconds(1);
  expect([open, complaints]).toMatchObject([{ path: chosen, dirty: false }, [SILENT]]);
  change();
  await seconds(30);
  expect([named('project:save').at(-1), open]).toMatchObject([{ path: chosen, text: 'Film+++' }, { dirty: false }]);
});

test('a copy that was made while a slow disk took a film\'s first file isn\'t left behind once the film is called by that', async () => {
  [open, chosen] = [{ ...open!, path: null, key: 'new' }, '/far/Film.movrivid'];
  let answer = () => {};
  answers['project:save'] = () => new Promise((done) => { answer = () => done({}); });
  change();
  void saver.save();
  await seconds(1);
  change();
  await seconds(60);
  // From here on only what follows the late answer counts.
  requests = [];
  answer();
  await seconds(1);
  answer();
  await seconds(1);
  // The film got a new key and is still dirty. Its work is copied under that key, the copy called
  // "new" goes, and the file follows.
  expect(requests).toMatchObject([
    ['project:autosave', { key: journalKey('/far/Film.movrivid') }], ['project:discardAutosave', 'new'], ['project:save', { text: 'Film++' }],
  ]);
});

test('a disk that gives up late is told of, too, and what was done meanwhile is in the copy', async () => {
  answers['project:save'] = () => new Promise((_, fail) => { setTimeout(fail, 30_000, new Error('gone')); });
  change();
  // The pause sent Film+ at 30 seconds. At 40 the saver stops waiting and copies what is open by
  // then, this change included; at 60 the write fails.
  await seconds(35);
  change();
  await seconds(20);
  expect(named('project:autosave').at(-1)).toMatchObject({ text: 'Film++' });
  await seconds(60);
  // Another try goes out at 65 seconds and ends in the same two ways, both told already.
  expect(complaints).toEqual([SILENT, 'gone']);
});

test('who leaves a film finds no copy of it once a slow disk has taken all, and one as long as it has not', async () => {
  let answer = () => {};
  answers['project:save'] = () => new Promise((done) => { answer = () => done({}); });
  change();
  const left = saver.autosave();
  // A film with a path is taken for its write before `autosave` first waits, so it can be closed
  // right away.
  open = null;
  await seconds(25);
  await left;
  expect(requests.at(-1)).toMatchObject(['project:autosave', { key: 'film', text: 'Film+' }]);
  answer();
  await seconds(1);
  // With the film closed, the saver compares it with `saved` to learn that the file has all of it.
  expect(requests.at(-1)).toEqual(['project:discardAutosave', 'film']);
});

test('what is left unsaved stays in its copy, though saves of older work still wait for a slow disk', async () => {
  [open, chosen] = [{ ...open!, path: null, key: 'new' }, '/far/Film.movrivid'];
  answers['project:save'] = () => new Promise((done) => { setTimeout(done, 45_000, {}); });
  for (let times = 0; times < 2; times++) {
    void saver.save();
    await seconds(1);
  }
  // Both saves took the film before this change, so neither can put it into the file.
  change();
  void saver.autosave();
  open = null;
  await seconds(120);
  // The file got Film, which isn't the project in the copy. That still counts as unsaved and keeps
  // its old key, since it was closed before it got a file.
  expect(requests.at(-1)).toMatchObject(['project:autosave', { key: 'new', text: 'Film+' }]);
  expect(requests.map(([name]) => name)).not.toContain('project:discardAutosave');
});

test('whoever moved the file of the open project learns that a save made another, but not of a first save', async () => {
  answers['project:save'] = () => ({ isNew: true });
  change();
  await saver.save();
  expect(warnings).toEqual([expect.stringContaining('/v/Film.movrivid')]);
  // A first save is meant to make a file. The film had no path, so `isNew` brings no warning.
  open = { ...open!, path: null, opening: 2 };
  chosen = '/v/Other.movrivid';
  await saver.save();
  expect(warnings).toHaveLength(1);
});

test.each(['all', 'a part'])('work that goes on in the other editor stays in its copy when a slow disk has taken %s of what was done before', async (share) => {
  let answer = () => {};
  answers['project:save'] = () => new Promise((done) => { answer = () => done({}); });
  change();
  const saved = saver.save();
  await seconds(1);
  // The project stays the same object here, so the copy will hold exactly what the slow disk is
  // taking.
  if (share === 'all') saver.changed();
  else change();
  await seconds(60);
  // It has the key of the film that is left, so both editors write the same recovery copy.
  let elsewhere: OpenProject | null = { ...open!, project: newProject('Goes on', '16:9'), dirty: true };
  const other = new ProjectSaver({
    savesInPauses: false, takeProject: () => elsewhere, chooseFile: async () => null, projectSaved: () => undefined, copyKept: () => undefined,
    thumbnail: async () => null, complain: () => undefined, warn: () => undefined, ask: async () => null,
  }, { projectFileText: async () => '', journalEntryText: async ({ name }) => name });
  other.changed();
  open = null;
  await seconds(60);
  answer();
  await saved;
  await seconds(30);
  // The class still knows this editor in the next run. Were it dirty under the key "film" there,
  // it would keep that copy from being discarded from the start.
  elsewhere = null;
  // When the old save was answered, `settleCopy` found this key dirty in the other editor and left
  // the copy alone.
  expect(requests.at(-1)).toMatchObject(['project:autosave', { key: 'film', text: 'Goes on' }]);
});
