/*
 * Asks the handlers of mediaLookupServices about real files in a TestContext: what a folder holds,
 * what a fingerprint is, and which files are missing, moved, changed or replaced. The handlers are
 * made anew for each test, since they remember the states of files from one request to the next.
 * Within a test the order of requests and writes therefore matters.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { askMediaDisk } from '../../../packages/app-core/media/mediaDisks';
import { mediaLookupServices } from './mediaLookup';
import { TestContext } from './testContext';

let context: TestContext;
let ask: (name: string, payload?: unknown) => Promise<unknown>;
beforeEach(() => {
  context = new TestContext();
  const handlers = mediaLookupServices(context);
  ask = async (name, payload) => handlers[name]!(payload);
});
afterEach(() => context.dispose());

function write(name: string, content = name): string {
  const file = context.at(name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
}

// The chosen folder is level 0, so m/d/1/2/3 is level 4, the last one that is read: deep.wav is
// found, and the folder 4 below it isn't opened. letter.txt is no media, but stays because it was
// chosen itself.
test('a folder becomes its media in natural order, a file stays what it is', async () => {
  const clips = ['m/clip 2.mp4', 'm/clip 10.MP4', 'm/d/1/2/3/deep.wav', 'm/mail.jfif', 'm/plan.jp2'].map((name) => write(name));
  for (const name of ['m/notes.txt', 'm/.hidden/a.mp4', 'm/$Recycle.Bin/a.mp4', 'm/d/1/2/3/4/too deep.wav']) write(name);
  const letter = write('letter.txt');
  expect(await ask('media:expand', [letter, context.at('m'), 'relative', context.at('gone'), 5])).toEqual([letter, ...clips]);
  expect(await ask('media:expand', 'no list')).toEqual([]);
  context.copiedFiles = [letter];
  expect(await ask('clipboard:files')).toEqual([letter]);
  // Both are asked without waiting in between. Clearing notes its promise at once, and reading
  // waits for that, so the letter copied before doesn't turn up.
  expect(await Promise.all([ask('clipboard:clear'), ask('clipboard:files')])).toMatchObject({ 1: [] });
});

test('a large folder gives its first 2000 files', async () => {
  for (let n = 0; n < 2100; n++) write(`many/${n}.mp4`, '');
  const found = await ask('media:expand', [context.at('many')]) as string[];
  expect([found.length, found.at(-1)]).toEqual([2000, context.at('many/1999.mp4')]);
});

// The first 65,536 bytes are all a and the last all b, though the file is longer than both
// together. In a file of two bytes both ends are the whole of it, hence hihi. A folder, a relative
// path and a pipe have no fingerprint.
test('a fingerprint is the size and a digest of both ends', async () => {
  const content = 'a'.repeat(70_000) + 'b'.repeat(70_000);
  const digest = createHash('sha256').update('a'.repeat(65_536) + 'b'.repeat(65_536)).digest('hex').slice(0, 32);
  const short = createHash('sha256').update('hihi').digest('hex').slice(0, 32);
  execFileSync('mkfifo', [context.at('pipe')]);
  expect(await ask('media:fingerprint', [write('long.mp4', content), write('short.mp4', 'hi'), context.root, 'x', context.at('pipe')]))
    .toEqual([`140000:${digest}`, `2:${short}`, null, null, null]);
});

// The decoy is as long as the lost film, so only the digest tells them apart. Once a file with the
// old name and the same content exists, it wins over the copy, though it lies deeper and differs
// in capitals.
test('moved files are found by content, the old name first, and by name without a fingerprint', async () => {
  const lost = write('old/Beach.mp4', 'the sea');
  const [fingerprint] = await ask('media:fingerprint', [lost]) as string[];
  renameSync(lost, context.at('old/gone'));
  write('new/decoy.mp4', 'the sky');
  const other = write('new/a copy.mp4', 'the sea');
  const folder = context.at('new');
  const search = () => ask('media:search', { folder, wanted: [{ path: lost, fingerprint }, { path: 'C:\\clips\\DECOY.MP4' }, { path: '/no.mp4' }] });
  expect(await search()).toEqual({ [lost]: other, 'C:\\clips\\DECOY.MP4': context.at('new/decoy.mp4') });
  const same = write('new/deeper/beach.MP4', 'the sea');
  expect(await search()).toMatchObject({ [lost]: same });
  expect(await ask('media:search', { folder: 'new', wanted: [{ path: lost }] })).toEqual({});
});

test('only what names nothing is missing', async () => {
  const there = write('there.mp4');
  expect(await ask('media:missing', [there, '/gone.mp4', 5])).toEqual(['/gone.mp4']);
  // Only the first 10,000 entries are looked at, so the missing file behind them isn't reported.
  expect(await ask('media:missing', [...Array<string>(10_000).fill(there), '/gone.mp4'])).toEqual([]);
});

test('nothing is missing on a disk that doesn\'t answer, and nobody waits for it for long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const answers: (() => void)[] = [];
  onTestFinished(() => {
    vi.useRealTimers();
    for (const answer of answers) answer();
  });
  // As many as are asked at once.
  for (let i = 0; i < 2; i++) void askMediaDisk('/film.mp4', () => new Promise<void>((answer) => { answers.push(answer); }));
  const missing = ask('media:missing', ['/gone.mp4', '/lost.mp4']);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await missing).toEqual([]);
});

test('a file that was written anew has changed once', async () => {
  const [film, other] = [write('film.mp4', 'a'), write('other.mp4', 'b')];
  const changed = () => ask('media:changed', [film, other, '/gone.mp4', 5]);
  // The first request has nothing to compare with and only notes the states.
  expect(await changed()).toEqual([]);
  write('film.mp4', 'longer');
  expect([await changed(), await changed()]).toEqual([[film], []]);
});

test('a file in whose place another was put has another size than its fingerprint says', async () => {
  const [film, other] = [write('film.mp4', 'a'), write('other.mp4', 'bb')];
  // Sizes decide here: 1 byte is not 5, while 2 bytes match and the digest cd is never compared,
  // as no true stands behind it.
  expect(await ask('media:replaced', [[film, '5:ab'], [other, '2:cd'], ['/gone.mp4', '1:ef'], 7])).toEqual([film]);
  // Many masters are as large as others of their length. A prepared copy would go on showing the old one.
  const [fingerprint] = await ask('media:fingerprint', [other]) as string[];
  const replaced = () => ask('media:replaced', [[other, fingerprint, true]]);
  expect(await replaced()).toEqual([]);
  write('other.mp4', 'cc');
  // Same size, other content. It is reported twice because a state is only remembered when the
  // content still fits the fingerprint.
  expect([await replaced(), await replaced()]).toEqual([[other], [other]]);
});
