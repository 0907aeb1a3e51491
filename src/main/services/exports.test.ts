/*
 * Runs the export handlers and the list of finished exports against real files in a folder made
 * for each test. Requests go by name through one helper, as the window would send them, and the
 * tests then compare the answers with what lies on disk. Most follow one path: open gives an id,
 * writes carry it, and close ends it.
 */
import { execFile, execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { ExportFiles, removeIntermediates } from './exportFiles';
import { exportListServices } from './exportList';
import { TestContext } from './testContext';

let context: TestContext;
let files: ExportFiles;
let ask: (name: string, payload?: unknown) => Promise<unknown>;
beforeEach(() => {
  context = new TestContext();
  files = new ExportFiles(context.activity, context.editor);
  const handlers = { ...files.handlers, ...exportListServices(context) };
  // Being async, it also turns what a handler throws at once into a rejection, and a plain answer
  // such as that of 'exports:brokenOff' into a promise.
  ask = async (name, payload) => handlers[name]!(payload);
});
afterEach(() => context.dispose());

const bytes = (text: string) => new TextEncoder().encode(text);
const videos = () => readdirSync(context.at('Videos')).sort();

test('pieces land at their positions, and the film takes its place when it is finished', async () => {
  const target = context.at('Videos/film.mp4');
  const id = await ask('export:open', target);
  expect([id, files.anyOpen, videos()]).toEqual([expect.stringMatching(/^[0-9a-f]{16}$/), true, ['film.mp4.movri-partial']]);
  // The later piece is sent first. The size is the highest end position, not the sum of the
  // pieces: max(100 + 10, 0 + 4) = 110.
  await Promise.all([ask('export:write', { id, position: 100, data: bytes('0123456789') }), ask('export:write', { id, position: 0, data: bytes('head') })]);
  expect(await ask('export:close', { id, ok: true })).toEqual({ path: target, bytes: 110 });
  const film = readFileSync(target);
  expect([film.toString('utf8', 0, 4), film.toString('utf8', 100), film.length]).toEqual(['head', '0123456789', 110]);
  // The first close dropped the id, so a second one finds no export and answers null instead of
  // failing.
  expect([await ask('export:close', { id, ok: true }), files.anyOpen, videos()]).toEqual([null, false, ['film.mp4']]);
});

test('two exports to one target don’t meet, and neither replaces a file', async () => {
  const target = context.at('Videos/film.mp4');
  writeFileSync(target, 'mine');
  // Only exports that are open now reserve a partial name, so the first export takes this one
  // over. The text is longer than "film 0" so that its end would show if opening didn't empty the
  // file.
  writeFileSync(`${target}.movri-partial`, 'left by a crash, and longer');
  // Opens on one disk take turns, so the second sees the partial name of the first and picks
  // another number.
  const ids = await Promise.all([ask('export:open', target), ask('export:open', target)]);
  await Promise.all(ids.map((id, n) => ask('export:write', { id, position: 0, data: bytes(`film ${n}`) })));
  const closed = [];
  // Closed one by one, so that the first id gets "(2)" and the second "(3)". Closing both at once
  // would leave that order open.
  for (const id of ids) closed.push(await ask('export:close', { id, ok: true }));
  expect(closed).toEqual([2, 3].map((n) => ({ path: context.at(`Videos/film (${n}).mp4`), bytes: 6 })));
  expect(videos()).toEqual(['film (2).mp4', 'film (3).mp4', 'film.mp4']);
  expect([2, 3].map((n) => readFileSync(context.at(`Videos/film (${n}).mp4`), 'utf8'))).toEqual(['film 0', 'film 1']);
});

test('an export whose disk doesn’t answer holds up none on another disk', async () => {
  // Whoever writes into a pipe waits for its other end.
  const pipe = context.at('Videos/far.mp4.movri-partial');
  // The pipe stands exactly where the export puts its partial file, so this open hangs until
  // somebody reads.
  execFileSync('mkfifo', [pipe]);
  const far = ask('export:open', context.at('Videos/far.mp4'));
  // This has to count as another disk than the one with the videos, because opens on the same disk
  // would wait for the pipe.
  const near = mkdtempSync('/dev/shm/movri-near-');
  onTestFinished(() => rmSync(near, { recursive: true }));
  const opened = ask('export:open', `${near}/film.mp4`);
  // The reader starts whether or not the near file appeared, which lets the far open return. It
  // runs in the background, since waiting for it here would block the test.
  await expect.poll(() => readdirSync(near)).toEqual(['film.mp4.movri-partial']).finally(() => execFile('cat', [pipe]));
  for (const id of await Promise.all([far, opened])) await ask('export:close', { id, ok: false });
});

test('a file takes the place of an older one when that was agreed to', async () => {
  const target = context.at('Videos/Cut.aaf');
  writeFileSync(target, 'older');
  const id = await ask('export:open', target);
  await ask('export:write', { id, position: 0, data: bytes('new') });
  // Until the close, the pieces are in the partial file and the target keeps its old content.
  // Without `replace`, the film would get a free name beside it.
  expect(readFileSync(target, 'utf8')).toBe('older');
  expect(await ask('export:close', { id, ok: true, replace: true })).toEqual({ path: target, bytes: 3 });
  expect([videos(), readFileSync(target, 'utf8')]).toEqual([['Cut.aaf'], 'new']);
});

test('a given up export leaves nothing, and bad calls say why', async () => {
  const id = await ask('export:open', context.at('Videos/film.mp4'));
  expect(await ask('export:close', { id, ok: false })).toBeNull();
  await ask('export:open', context.at('Videos/film.mp4'));
  // Leaving the page discards open exports in the background, so the result has to be polled for.
  // The export closed above doesn't count as broken off; the one still open does.
  context.pageLeft();
  await expect.poll(() => [videos(), files.anyOpen]).toEqual([[], false]);
  // The next page says so once.
  expect([await ask('exports:brokenOff'), await ask('exports:brokenOff')]).toEqual([true, false]);
  await expect(ask('export:write', { id, position: 0, data: bytes('') })).rejects.toThrow('no such export');
  await expect(ask('export:open', context.at('nowhere/film.mp4'))).rejects.toThrow('choose a folder that exists');
  // The film would have no place once it is made.
  await expect(ask('export:open', context.at(`Videos/${'a'.repeat(252)}.mp4`))).rejects.toThrow('name too long');
  // The folder exists and the name is short, so the refusal comes from the activity alone. The
  // empty folder afterwards shows that no refused open left a partial file.
  context.activity.freeze(true);
  await expect(ask('export:open', context.at('Videos/film.mp4'))).rejects.toThrow('The update is being prepared.');
  expect(videos()).toEqual([]);
});

test('what ended exports left on the way goes, and editing copies stay', async () => {
  const folder = context.at('data/proxies');
  mkdirSync(folder, { recursive: true });
  // Near misses that have to stay: "x12.movri-proxy.webm" begins like an intermediate but has
  // another ending. "x3.wav.movri-partial" below does go, as the pattern asks for a word boundary
  // after "wav", not for the end of the name.
  const copies = ['holiday.movri-proxy.webm', 'x12.movri-proxy.webm', 'x1.mp4'];
  for (const name of [...copies, 'x12.wav', 'x12.movri-gif.webm', 'x12-0.movri-original.webm', 'x12-1.movri-original.movri-making.jpg', 'x3.wav.movri-partial']) {
    writeFileSync(`${folder}/${name}`, '');
  }
  await removeIntermediates(context.folders.userData);
  expect(readdirSync(folder).sort()).toEqual(copies.sort());
  // A missing folder counts as an empty one; the test passes when this doesn't throw.
  await removeIntermediates(context.at('nowhere'));
});

test('finished exports are listed newest first, while their file exists', async () => {
  // With the folder gone, the files below can be written only if 'export:defaultDir' makes it
  // again.
  rmSync(context.at('Videos'), { recursive: true });
  const folder = await ask('export:defaultDir') as string;
  const [a, b] = ['a.mp4', 'b.mp4'].map((name) => `${folder}/${name}`) as [string, string];
  for (const file of [a, b]) writeFileSync(file, '');
  // Adding takes turns, so the list grows as [a], [b, a], [a, b]: the second record of a path
  // replaces the first. The first call sends "x" as its size, which counts as 0.
  await Promise.all([a, b, a].map((path, n) => ask('exports:add', { path, name: `n${n}`, bytes: n || 'x', preset: 'YouTube' })));
  expect(await ask('exports:list')).toMatchObject([{ path: a, name: 'n2', bytes: 2, preset: 'YouTube' }, { path: b, bytes: 1 }]);
  rmSync(a);
  expect(await ask('exports:list')).toMatchObject([{ path: b }]);
  // Records of missing files are left out only when the list is read, so the one of the removed
  // file is still stored.
  expect(JSON.parse(readFileSync(context.at('data/exports.json'), 'utf8'))).toHaveLength(2);
});
