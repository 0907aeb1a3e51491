/*
 * Runs the lost-copy, replaced-file and proxy code against the real simpleStore, with pretendMain
 * giving the answers that would come from the main process. The usual path is to build a project
 * with testFilm, open it in the store, await the function under test and read the items back from
 * the store. The store is one object shared by the whole file, so it has to be closed after each
 * test. Several tests keep mutable variables that the pretended handlers read at call time, so
 * changing one between two awaits stands for a change on disk.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { parseProjectFile, serializeProject } from '../../../src/core/project/file';
import { rational } from '../../../src/core/time/rational';
import { baseName } from '../../bridge/files';
import { pretendMain } from '../../bridge/testing';
import { mediaReaderFor } from '../../media/reading/mediaReaders';
import { addressOf } from '../../media/testing/files';
import { addItem } from '../../model/simple/addItem';
import { testFilm, testItem } from '../../model/simple/testFilm';
import { simpleStore } from '../store/simpleStore';
import { followCopies, followReplacedFiles } from './lostCopies';
import { filesToPrepare, prepareProxy } from './prepareProxy';

afterEach(() => simpleStore.close());

test('a lost editing copy gives way to the original, or is offered anew', async () => {
  pretendMain({ 'media:url': addressOf });
  const project = testFilm(100);
  // All four start with a copy and marked decodable, so whatever filesToPrepare lists later comes
  // from followCopies having looked at the originals again. The copy of turned.mp4 is left out of
  // the missing set and must stay attached.
  for (const name of ['numbered.mp4', 'foreign.mp4', 'old.mpg', 'turned.mp4']) {
    const item = testItem(project, name);
    Object.assign(item, { proxyPath: `/copies/${name}.webm` });
    Object.assign(item.media!, { path: name, decodable: true });
  }
  simpleStore.open(project, '/film.movrivid');
  await followCopies(new Set(['numbered.mp4', 'foreign.mp4', 'old.mpg'].map((name) => `/copies/${name}.webm`)));
  const { items } = simpleStore.get().project!;
  expect(Object.values(items).flatMap(({ proxyPath }) => proxyPath ?? [])).toEqual(['/copies/turned.mp4.webm']);
  // numbered.mp4 lost its copy too but is not listed: its original plays by itself. The other two
  // need a new copy.
  expect(filesToPrepare(items).map(({ path }) => path)).toEqual(['foreign.mp4', 'old.mpg']);
  // Losing a copy is no edit by the user, so it may neither mark the film as unsaved nor leave a
  // step to undo.
  expect([simpleStore.get().dirty, simpleStore.get().undoLabel]).toEqual([false, undefined]);
});

test('a copy that is away together with its original plays again once their disk is back', async () => {
  const project = testFilm(100);
  const photo = testItem(project, 'photo');
  Object.assign(photo, { proxyPath: '/stick/photo.movri-proxy.jpg', media: { ...photo.media, path: '/stick/photo.heic', decodable: true } });
  simpleStore.open(project, '/stick/film.movrivid');
  // With the original away as well there is nothing to make a new copy from, so the link must
  // survive this call for the empty set below to bring it back.
  await followCopies(new Set(['/stick/photo.movri-proxy.jpg', '/stick/photo.heic']));
  await followCopies(new Set());
  expect(simpleStore.get().project!.items[photo.id]).toMatchObject({ proxyPath: '/stick/photo.movri-proxy.jpg', media: { decodable: true } });
  // Now only the copy is gone while the original is there, and the photo is offered for preparing.
  await followCopies(new Set(['/stick/photo.movri-proxy.jpg']));
  expect(filesToPrepare(simpleStore.get().project!.items).map(({ path }) => path)).toEqual(['/stick/photo.heic']);
});

test('photos that are dark without a copy are prepared before films, and what the film shows before other rushes', () => {
  const project = testFilm();
  for (const name of ['old.mpg', 'one.HEIC', 'camera.mts', 'two.heic']) Object.assign(testItem(project, name).media!, { path: name, decodable: false });
  // Photos move to the front whatever the case of their extension, and inside each group the order
  // of the items is kept.
  expect(filesToPrepare(project.items).map(({ path }) => path)).toEqual(['one.HEIC', 'two.heic', 'old.mpg', 'camera.mts']);
  // Being shown in the film sorts only within a group: camera.mts passes old.mpg, but stays behind
  // one.HEIC, a photo the film does not show.
  expect(filesToPrepare(project.items, new Set(['camera.mts', 'two.heic'])).map(({ path }) => path)).toEqual(['two.heic', 'one.HEIC', 'camera.mts', 'old.mpg']);
});

test('a proxy that somebody attached gives way while its disk is away, also over a save, and is back with it', async () => {
  pretendMain({ 'media:url': addressOf });
  const project = testFilm(100);
  const item = testItem(project, 'numbered.mp4');
  Object.assign(item, { proxyPath: '/disk/film_proxy.mp4', media: { ...item.media, path: 'numbered.mp4' } });
  // Reads through the store at each call, because the test closes it and opens another project
  // object halfway.
  const seen = () => simpleStore.get().project!.items[item.id]!.proxyPath;
  simpleStore.open(project, '/film.movrivid');
  await followCopies(new Set(['/disk/film_proxy.mp4']));
  expect(seen()).toBeUndefined();
  // The project is written while proxyPath is undefined, so the attached path has to get through
  // the saved text in some other place than that field.
  const saved = parseProjectFile(serializeProject(simpleStore.get().project!));
  simpleStore.close();
  simpleStore.open(saved, '/film.movrivid');
  await followCopies(new Set());
  expect(seen()).toBe('/disk/film_proxy.mp4');
  expect([simpleStore.get().dirty, simpleStore.get().undoLabel]).toEqual([false, undefined]);
});

test('a film in whose place another was put keeps its own shape and all of its sounds, and no copy of the old one plays', async () => {
  const { facts: { width, height } } = await mediaReaderFor('turned.mp4');
  const sound = { index: 1, codec: 'pcm', channels: 1, sampleRate: 48_000, layout: 'mono', durationSeconds: 1 };
  const found = { durationSeconds: 1, startTimecode: '10:00:00:00', audio: [sound, { ...sound, index: 2 }] };
  const file = { fingerprint: '5:new' };
  pretendMain({
    'sx:media.probe': ([path]: [string]) => ({ ...testItem(testFilm(), path).media, ...found, path, video: { width, height, frameRate: rational(25), durationSeconds: 1 } }),
    'media:url': addressOf, 'media:replaced': (files: [string, string][]) => files.flatMap(([path, fingerprint]) => (fingerprint === file.fingerprint ? [] : path)),
    'media:fingerprint': (paths: string[]) => paths.map(() => file.fingerprint),
  });
  const project = testFilm(100);
  // 900 frames is longer than the one second the new file lasts, which is what leads to the
  // shortened item and the toast below.
  const item = testItem(project, 'turned.mp4', { length: 900 });
  Object.assign(item, { proxyPath: '/copies/old.webm' });
  Object.assign(item.media!, { path: 'turned.mp4', fingerprint: '9:old' });
  addItem(project, item);
  simpleStore.open(project, '/film.movrivid');
  await followReplacedFiles([]);
  const now = simpleStore.get().project!.items[item.id]!;
  expect(width).toBeLessThan(height);
  expect(now).toMatchObject({ media: { ...found, fingerprint: '5:new', video: { width, height } } });
  expect([now.proxyPath, now.durationFrames! < 900]).toEqual([undefined, true]);
  expect(simpleStore.get().toast?.text).toBe('turned.mp4: The new file is shorter: some clips go on after its end.');
  expect([simpleStore.get().dirty, simpleStore.get().undoLabel]).toEqual([false, undefined]);
  simpleStore.commit('Rename', ({ items }) => { items[item.id]!.name = 'Boat'; });
  // A second replacement after an undoable edit. The undo must take back the name only: were the
  // older media restored with it, the item would describe a file that is gone.
  Object.assign(file, { fingerprint: '6:newer' });
  await followReplacedFiles([]);
  simpleStore.undo();
  expect(simpleStore.get().project!.items[item.id]).toMatchObject({ name: item.name, media: file });
});

test('a copy that becomes ready while its film is with the other editor is there when that comes back', async () => {
  let state = '';
  // The first status request turns the empty state into 'running', which lets the test see that
  // the job is being polled. Once set to 'done' the state stays so, as `||=` leaves a non-empty
  // string alone.
  const answers: Record<string, () => unknown> = { 'media.job.start': () => ({ job: 1 }), 'media.job.status': () => ({ state: state ||= 'running' }) };
  pretendMain({ 'project:proxyDir': () => '/copies', 'sx:media.stamp': () => 'late', helper: ({ method }: { method: string }) => answers[method]?.() ?? {} });
  const project = testFilm(100, 100);
  simpleStore.open(project, '/film.movrivid');
  const ready = prepareProxy({ path: '/media/a.mp4', name: 'a', reason: 'codec' });
  await expect.poll(() => state).toBe('running');
  // The store may close only after the job was seen running; the job then ends with no film open,
  // and its result has to wait for the next open.
  simpleStore.close();
  state = 'done';
  await ready;
  simpleStore.open(project, '/film.movrivid');
  // One item must have the copy and another must be without it, so the copy is not handed to
  // unrelated items.
  expect(Object.values(simpleStore.get().project!.items).map(({ proxyPath }) => proxyPath)).toEqual(expect.arrayContaining(['/copies/a.movri-proxy.webm', undefined]));
  expect([simpleStore.get().dirty, simpleStore.get().undoLabel]).toEqual([false, undefined]);
});

test('photos are prepared some at a time, and films alone', async () => {
  // What preparing leaves in localStorage would otherwise reach later tests, which could then find
  // a copy already known and start no job.
  onTestFinished(() => localStorage.clear());
  const running: string[] = [];
  const finished = new Set<number>();
  const answers: Record<string, (params: { spec: { input: string }; job: number }) => unknown> = {
    'media.job.start': ({ spec }) => ({ job: running.push(baseName(spec.input)) }),
    'media.job.status': ({ job }) => ({ state: finished.has(job) ? 'done' : 'running' }),
  };
  pretendMain({
    'project:proxyDir': () => '/copies', 'sx:media.stamp': ([path]: [string]) => path,
    helper: ({ method, params }: { method: string; params: never }) => answers[method]?.(params) ?? {},
  });
  simpleStore.open(testFilm(100), null);
  const files = ['1.heic', '2.heic', '3.heic', '4.heic', '5.heic', 'film.mov', '6.heic'];
  const ready = Promise.all(files.map((name) => prepareProxy({ path: `/phone/${name}`, name, reason: 'codec' })));
  // Each pair holds how many jobs have ended and how many must have begun. Four photos start
  // together, and when one ends the fifth follows. The film waits until all five are done, giving
  // [5, 6], and 6.heic neither overtakes it nor runs beside it, starting only at [6, 7].
  for (const [ended, begun] of [[0, 4], [1, 5], [5, 6], [6, 7], [7, 7]] as const) {
    for (let job = 1; job <= ended; job++) finished.add(job);
    await expect.poll(() => running).toEqual(files.slice(0, begun));
  }
  await ready;
});

test('a file is prepared once for all films, as long as its copy is there and it is the same', async () => {
  onTestFinished(() => localStorage.clear());
  let [stamp, next, missing]: [string, string, string[]] = ['first', 'first', []];
  const started: unknown[] = [];
  const answers: Record<string, () => unknown> = {
    'media.job.start': () => {
      // Starting a job moves the file on to `next`. If that differs from the stamp before, the
      // file has changed while it was being prepared.
      stamp = next;
      return { job: started.push('job') };
    },
    'media.job.status': () => ({ state: 'done', output: `/copies/a-${started.length}.webm` }),
  };
  pretendMain({
    'media:missing': () => missing, 'project:proxyDir': () => '/copies', 'sx:media.stamp': () => stamp,
    helper: ({ method }: { method: string }) => answers[method]?.() ?? {},
  });
  // Opens a fresh film with the same undecodable file each time, so a copy can only come from a
  // new job or from what an earlier film's job left behind.
  const copyInNextFilm = async () => {
    const project = testFilm(100);
    Object.assign(project.items.a!.media!, { decodable: false, fingerprint: '5:same' });
    simpleStore.open(project, null);
    await prepareProxy(filesToPrepare(project.items)[0]!);
    return simpleStore.get().project!.items.a!.proxyPath;
  };
  // The second film gets the copy of job 1 without starting another.
  expect([await copyInNextFilm(), await copyInNextFilm()]).toEqual(['/copies/a-1.webm', '/copies/a-1.webm']);
  missing = ['/copies/a-1.webm'];
  expect([await copyInNextFilm(), started.length]).toEqual(['/copies/a-2.webm', 2]);
  // The fingerprint in the project stays the same here; the changed stamp alone calls for a third
  // job.
  stamp = next = 'rendered anew';
  expect([await copyInNextFilm(), started.length]).toEqual(['/copies/a-3.webm', 3]);
  [stamp, next] = ['once more', 'and again while it is prepared'];
  // Job 4 ends with a stamp other than the one it began with, so its copy is not attached. The
  // next call finds the stamp steady and job 5 supplies the copy.
  expect([await copyInNextFilm(), await copyInNextFilm()]).toEqual([undefined, '/copies/a-5.webm']);
});
