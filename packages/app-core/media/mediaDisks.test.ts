/*
 * Checks that media reads stuck on a silent disk leave Node's file threads free for saving. Named
 * pipes without a writer play that disk, because opening one blocks its thread; six are more than
 * the four threads. The project must be saved meanwhile, then the pipes are released and a plain
 * file is read.
 */
import { execFile, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { atomicWrite } from '../files/atomicWrite';
import { readMedia } from './mediaDisks';

const RANGE = { start: 0, end: 3, highWaterMark: 2 };

test('a project is saved while a disk with its media doesn\'t answer, and they are read once it does', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-disks-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Whoever opens a pipe waits for its other end.
  const pipes = Array.from({ length: 6 }, (_, i) => path.join(folder, `take ${i}.mp4`));
  execFileSync('mkfifo', pipes);
  const takes = pipes.map((pipe) => readMedia(pipe, RANGE));
  const opened = takes.map((take) => once(take, 'open'));
  try {
    const project = path.join(folder, 'film.movrivid');
    // Without the limit of 2 seconds, a blocked save would hang the test rather than fail it.
    const saved = await Promise.race([atomicWrite(project, 'film').then(() => true), new Promise((late) => { setTimeout(late, 2000, false); })]);
    expect([saved, saved && readFileSync(project, 'utf8')]).toEqual([true, 'film']);
  } finally {
    // In a program of its own: this one may have no thread left.
    await promisify(execFile)('sh', ['-c', 'for pipe; do : > "$pipe"; done', 'sh', ...pipes]);
    // A stream may still be queued for its turn, so destroying waits until each has opened.
    await Promise.all(opened);
    for (const take of takes) take.destroy();
  }
  const film = path.join(folder, 'film.mp4');
  writeFileSync(film, '0123456');
  // The end is included: bytes 1 to 3, read as 12 and 3.
  expect(String(Buffer.concat(await readMedia(film, { ...RANGE, start: 1 }).toArray() as Buffer[]))).toBe('123');
});
