/*
 * Runs the built helper program, twice through the Helper class and twice as a process started
 * from another Node process, and checks its answers and that it ends when it should. A new context
 * and Helper are made for each test, while the two films are made once and shared. Requests go
 * through ask. Jobs and process ends take time, so until repeats a check until it gives something
 * truthy. Some tests look for processes with pgrep or read /proc, so they need Linux.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { readdir, readlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { run } from '../packages/app-core/media/run';
import { Helper } from '../src/main/services/helper';
import { TestContext } from '../src/main/services/testContext';
import { until } from './program';

const PROGRAM = path.resolve(import.meta.dirname, '../dist/helper/movri-helper.js');

const films = mkdtempSync(path.join(tmpdir(), 'movri-films-'));
const [SHORT, LONG] = ['short.mp4', 'long.mp4'].map((name) => path.join(films, name)) as [string, string];
beforeAll(async () => {
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=640x360:r=30:d=60', '-c:v', 'libx264', '-preset', 'ultrafast', LONG]);
  // Copies the first second of the long film without encoding it again. The short film lets a job
  // finish soon; the long one keeps a job running while it is cancelled or its helper is killed.
  await run('ffmpeg', ['-v', 'error', '-i', LONG, '-t', '1', '-c', 'copy', SHORT]);
});
afterAll(() => rmSync(films, { recursive: true, force: true }));

let context: TestContext;
let helper: Helper;
beforeEach(() => {
  process.env.MOVRI_HELPER_EXE = PROGRAM;
  context = new TestContext();
  helper = new Helper(context);
});
afterEach(async () => {
  await helper.stop();
  context.dispose();
});

const ask = async (method: string, params: object = {}) => await helper.handlers.helper!({ method, params }) as Record<string, unknown>;
const job = (input: string) => ({
  spec: { input, output: context.at('film.webm'), video: { encoder: 'libvpx-vp9', quality: 34, maxHeight: 720 } },
});
const alive = (pid: number) => {
  try {
    // Signal 0 reaches nobody: the call returns true if the process exists and throws if it
    // doesn't, which counts as ended.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

test('the window’s calls reach the helper, and an update waits for open jobs', async () => {
  await expect(ask('rec.start')).rejects.toThrow('not allowed');
  expect(await ask('media.probe', { path: LONG })).toMatchObject({ video: { width: 640 }, durationSeconds: 60 });
  expect(await ask('media.thumbnail', { path: LONG, seconds: 2 })).toEqual({ image: expect.stringMatching(/^data:image\/jpeg;base64,\/9j/) as string });
  expect([await ask('bg.ready'), await ask('cap.ready')]).toMatchObject([{ ready: true }, { built: true }]);
  const started = await ask('media.job.start', job(SHORT));
  // From here until the job ends, activity.safe is false, which is what holds an update back.
  expect([Object.keys(started), context.activity.safe]).toEqual([['job'], false]);
  const done = await until(async () => {
    const status = await ask('media.job.status', started);
    return status.state !== 'running' && status;
  }, 'the job');
  expect(done).toMatchObject({ state: 'done', output: context.at('film.webm'), bytes: expect.any(Number) as number });
  expect(context.activity.safe).toBe(true);
  await ask('media.job.close', started);
  // A closed job is forgotten: asking for it gives a failed state instead of a rejected call.
  expect(await ask('media.job.status', started)).toMatchObject({ state: 'failed', message: 'This job was lost. Please start it again.' });

  const long = await ask('media.job.start', job(LONG));
  await ask('media.job.cancel', long);
  await until(async () => (await ask('media.job.status', long)).state === 'cancelled', 'the job to be cancelled');
  // Both jobs name film.webm as their output. The one left is the first job's; the cancelled job
  // left no other file whose name starts with film.
  expect([readdirSync(context.root).filter((name) => name.startsWith('film')), context.activity.safe]).toEqual([['film.webm'], true]);
});

test('a lost helper is replaced at the next call, and its programs end with it', async () => {
  await ask('media.job.start', job(LONG));
  // pgrep exits with an error when nothing matches, so execFileSync throws until the worker runs.
  // The context's folder in the pattern keeps out ffmpeg processes of other runs.
  const workers = () => execFileSync('pgrep', ['-f', `ffmpeg .*${context.root}/film.movri-making`]).toString().trim().split('\n').map(Number);
  const [worker] = await until(() => { try { return workers(); } catch { return null; } }, 'the job’s program');
  const [pid] = execFileSync('pgrep', ['-P', String(process.pid), '-f', 'movri-helper.js serve']).toString().trim().split('\n').map(Number);
  // Sent but not awaited before the kill, so this call is still open when the helper dies and must
  // be rejected rather than hang.
  const waiting = ask('media.engine');
  process.kill(pid!, 'SIGKILL');
  await expect(waiting).rejects.toMatchObject({ code: -2 });
  // SIGKILL can't be caught, so the helper had no chance to stop its worker itself.
  await until(() => !alive(worker!), 'the program to end');
  expect(await ask('media.engine')).toMatchObject({ ffmpeg: 'ffmpeg' });
});

test('a library that is being made ends with the program, and nothing half-made stays', async () => {
  const folder = context.at('library');
  // A Node process in between, kept running by the interval, is the one to be killed; killing the
  // test's own process would end the test.
  const start = `child_process.spawn(process.execPath, ${JSON.stringify([PROGRAM, 'library', folder, 'music'])}); setInterval(() => {}, 1000)`;
  const parent = spawn(process.execPath, ['-e', start], { stdio: 'ignore' });
  const note = path.join(folder, 'music.making/maker.txt');
  // An empty note is falsy too, so the wait goes on until the maker's process number is in it.
  const maker = Number(await until(() => existsSync(note) && readFileSync(note, 'utf8'), 'the first songs'));
  parent.kill('SIGKILL');
  await until(() => !alive(maker), 'the work to end');
  expect(readdirSync(folder)).toEqual([]);
});

/** Numbers of the local sockets that wait for anybody to connect. */
const listening = () => readFileSync('/proc/net/unix', 'utf8').split('\n').map((line) => line.trim().split(/\s+/))
  .flatMap(([, , , flags, , , inode]) => (flags === '00010000' ? [`socket:[${inode}]`] : []));

test('the helper has no door for others, and ends with who started it', async () => {
  const log = context.at('helper.log');
  // An editor that only starts the helper, whose number it tells.
  const start = `const { pid } = child_process.spawn(process.execPath, ${JSON.stringify([PROGRAM, 'serve', '--log', log])},
    { stdio: ['ignore', 'ignore', 'inherit', 'pipe'] }); console.log(pid); setInterval(() => {}, 1000)`;
  const editor = spawn(process.execPath, ['-e', start], { stdio: ['ignore', 'pipe', 'inherit'] });
  const [said] = await once(editor.stdout, 'data') as [Buffer];
  const pid = Number(said.toString());
  await until(() => existsSync(log), 'the helper');
  // A descriptor may close between listing and reading; the text it gets instead matches no
  // socket.
  const opened = (await readdir(`/proc/${pid}/fd`)).map((fd) => readlink(`/proc/${pid}/fd/${fd}`).catch(() => 'closed by now'));
  const doors = listening();
  expect((await Promise.all(opened)).filter((socket) => doors.includes(socket))).toEqual([]);
  editor.kill('SIGKILL');
  await until(() => !alive(pid), 'the helper to end');
});
