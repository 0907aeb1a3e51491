/*
 * Runs the queue with two exports whose encoder ignores being killed and never reports its end,
 * and expects the second to start all the same. What lets go of the first is the time limit on
 * cleaning up in the run, which begins when its signal is aborted.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { ExportJob } from '../../../core/export/exportJob';
import { defaultExportSettings } from '../../../core/export/exportSettings';
import { rational } from '../../../core/time/rational';
import { RenderQueue } from './renderQueue';
import type { EncoderProcess } from './spawnFfmpeg';

test.each(['is cancelled', 'fails'])('an export that %s frees the queue though its encoder can’t be ended, as one that waits for a dead disk', async (how) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-queue-'));
  const input = { write: () => Promise.resolve(true), end: () => undefined };
  const undying: EncoderProcess = { pictures: input, sound: input, kill: () => undefined, done: new Promise(() => {}), onStderr: () => undefined };
  // The rejection becomes the abort reason of the run, and so the error that the job ends with.
  const renderFrame = () => (how === 'fails' ? Promise.reject(new Error('No picture.')) : new Promise<never>(() => {}));
  const none = () => Promise.resolve(undefined);
  let jobs: ExportJob[] = [];
  const queue = new RenderQueue(
    ({ id }) => ({ tempDir: path.join(folder, id), renderFrame, renderTitles: none, renderAudio: none, writeCaptions: none, writeLut: none }),
    () => undying, (changed) => { jobs = changed; }, none,
  );
  const film = { width: 16, height: 16, pixels: 'rgba' as const, timebase: rational(25) };
  for (const id of ['first', 'second']) {
    const settings = defaultExportSettings({ outputPath: path.join(folder, `${id}.mp4`), exportAudio: false });
    queue.add({ id, label: id, sequenceId: '', settings, startFrame: 0, endFrame: 10, status: 'queued', progress: 0, queuedAt: 0 }, film);
  }
  // The first add has already begun the first job, so this cancels a running one.
  if (how === 'is cancelled') queue.cancel('first');
  // Each report hands over fresh copies, so the list is read anew at every poll. A queued job has
  // no start time.
  await expect.poll(() => jobs[1]!.startedAt, { timeout: 10_000 }).toBeGreaterThan(0);
  expect(jobs[0]).toMatchObject(how === 'fails' ? { status: 'failed', error: 'No picture.' } : { status: 'cancelled' });
  // Waits for the second run to end before its folder goes.
  await queue.cancelAll();
  rmSync(folder, { recursive: true, force: true });
});
