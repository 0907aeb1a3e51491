import { afterEach, expect, test } from 'vitest';
import { runMediaJob } from '../../bridge/mediaJob';
import type { Answers, PretendedMain } from '../../bridge/testing';
import { pretendMain } from '../../bridge/testing';
import { simpleStore } from '../store/simpleStore';
import type { RunningExport } from './runExport';
import { runExport } from './runExport';

let main: PretendedMain;
const ENTRY = { target: '/v/Film.mp4', preset: 'Small file, 1280 × 720', total: 300 };

/** A main process that writes files and a helper that reads them back. */
function start(answers: Answers = {}): void {
  main = pretendMain({
    'export:open': (path: string) => `id of ${path}`,
    'export:write': () => undefined,
    'export:close': ({ ok }: { ok: boolean }) => (ok ? { path: '/v/Film (2).mp4', bytes: 9 } : null),
    'exports:add': () => true,
    'temp:remove': () => true,
    helper: () => ({}),
    ...answers,
  });
}

async function film(job: RunningExport) {
  const file = await job.openFile(ENTRY.target);
  await file.write(0, new Uint8Array(3));
  job.reportFrames({ frame: 7, total: 300, fps: 60 });
  job.reportFrames({ frame: 20, total: 300, fps: 60 });
  return file.finish();
}

const last = () => simpleStore.get().exports[0]!;
/** How all files that were opened end when nothing is left of them. */
const dropped = () => main.payloads('export:open').map((path) => ({ id: `id of ${String(path)}`, ok: false }));

afterEach(() => simpleStore.set({ exports: [], toast: null }));

test('a finished export has its real name, is listed, and can no longer be cancelled', async () => {
  start();
  const seen: number[] = [];
  const end = simpleStore.subscribe(() => seen.push(last().frame));
  await runExport(ENTRY, film);
  end();
  expect(last()).toMatchObject({ state: 'done', name: 'Film (2).mp4', target: '/v/Film (2).mp4', bytes: 9, frame: 300, cancel: undefined });
  expect(seen).toContain(20);
  expect(seen).not.toContain(7);
  expect(main.payloads('exports:add')).toEqual([{ path: '/v/Film (2).mp4', name: 'Film (2).mp4', bytes: 9, preset: ENTRY.preset }]);
  expect(simpleStore.get().toast).toEqual({ kind: 'info', text: 'Film (2).mp4 is ready.' });
});

test('a film that is whole is ready, also where the list of exports can\'t be written', async () => {
  start({ 'exports:add': () => { throw new Error('The disk is full.'); } });
  await runExport(ENTRY, film);
  expect(last()).toMatchObject({ state: 'done', target: '/v/Film (2).mp4' });
  expect(simpleStore.get().toast).toEqual({ kind: 'error', text: 'Film (2).mp4 is ready, but not in the list of exports: The disk is full.' });
});

test('a failure drops the unfinished file and what was made on the way, and is told', async () => {
  start({ 'export:write': () => { throw new Error('no room left'); } });
  await runExport(ENTRY, (job) => {
    job.removeLater('/proxies/copy.webm');
    return film(job);
  });
  expect(last()).toMatchObject({ state: 'failed', error: 'no room left', preset: ENTRY.preset });
  expect(main.payloads('export:close')).toEqual(dropped());
  expect(main.payloads('temp:remove')).toEqual(['/proxies/copy.webm']);
  expect(simpleStore.get().toast?.text).toBe('The export stopped: no room left');
});

test('a folder that can only be read ends an export before any work', async () => {
  start({ 'export:open': () => { throw new Error('You may not write there.'); } });
  const works: string[] = [];
  await runExport(ENTRY, (job) => {
    works.push(job.id);
    return film(job);
  });
  expect([works, last().error, simpleStore.get().toast?.text]).toEqual([[], 'You may not write there.', 'The export stopped: You may not write there.']);
});

test('a cancelled export ends quietly', async () => {
  start();
  await runExport(ENTRY, async (job) => {
    const file = await job.openFile(ENTRY.target);
    last().cancel!();
    if (job.isCancelled()) throw new Error('cancelled');
    return file.finish();
  });
  expect(last()).toMatchObject({ state: 'cancelled', cancel: undefined });
  expect(main.payloads('export:close')).toEqual(dropped());
  expect(simpleStore.get().toast).toBeNull();
});

test('two films are made at once; the next begins as one ends, and one that waits can be cancelled', async () => {
  start();
  const ends: Record<string, () => void> = {};
  const runs = ['A', 'B', 'C', 'D'].map((name) => runExport({ ...ENTRY, target: `/v/${name}.mp4` }, (job) => job.inTurn(async () => {
    await new Promise<void>((end) => { ends[name] = end; });
    if (name === 'A') throw new Error('no room left');
    return film(job);
  })));
  const waiting = () => simpleStore.get().exports.filter(({ isWaiting, state }) => isWaiting && state === 'running').map(({ target }) => target);
  await expect.poll(() => Object.keys(ends)).toEqual(['A', 'B']);
  expect(waiting()).toEqual(['/v/D.mp4', '/v/C.mp4']);
  simpleStore.get().exports[1]!.cancel!();
  await runs[2];
  ends.A!();
  await expect.poll(() => Object.keys(ends)).toEqual(['A', 'B', 'D']);
  expect(waiting()).toEqual([]);
  for (const name of ['B', 'D']) ends[name]!();
  await Promise.all(runs);
  expect(simpleStore.get().exports.map(({ state }) => state)).toEqual(['done', 'cancelled', 'done', 'failed']);
});

test('a file that can\'t be read back is no success, and isn\'t listed', async () => {
  start({ helper: () => { throw new Error('moov atom not found'); } });
  await runExport(ENTRY, film);
  expect(last()).toMatchObject({ state: 'failed', error: 'The exported file could not be read back: moov atom not found' });
  expect(main.payloads('exports:add')).toEqual([]);
});

test.each([
  [[{ state: 'running', progress: 0.5 }, { state: 'done', output: '/v/a (2).gif', bytes: 5 }], { output: '/v/a (2).gif', bytes: 5 }],
  [[{ state: 'failed', message: 'no such encoder' }], 'no such encoder'],
  [[{ state: 'cancelled' }], 'cancelled'],
  // Cancelled a moment after it was finished: the file is there.
  [[{ state: 'cancelled', output: '/v/a.gif', bytes: 5 }], { output: '/v/a.gif', bytes: 5 }],
  [[], 'connection lost'],
])('a helper job is closed however it ends: %j', async (states, result) => {
  const asked: string[] = [];
  const answers = [...states];
  pretendMain({ helper: ({ method }: { method: string }) => {
    asked.push(method);
    if (method === 'media.job.start') return { job: 4 };
    if (method === 'media.job.close') return {};
    const answer = answers.shift();
    if (!answer) throw new Error('connection lost');
    return answer;
  } });
  const run = runMediaJob({ input: 'a.webm', output: '/v/a.gif', video: { encoder: 'gif', fps: 15 }, audio: { mode: 'none' } });
  expect(await run.catch((error: Error) => error.message)).toEqual(result);
  expect(asked.at(-1)).toBe('media.job.close');
});
