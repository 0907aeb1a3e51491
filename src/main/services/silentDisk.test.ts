/*
 * Mocks stat so that paths under /silent/ wait on a promise, then starts an export list, media
 * lookups, a project folder, a file dialog and work on another disk side by side. These requests
 * aren't awaited when they are made, so they are pending together. After five faked seconds all of
 * them must settle, though the promise is resolved only in the cleanup.
 */
import { writeFileSync } from 'node:fs';
import type * as Files from 'node:fs/promises';
import { stat } from 'node:fs/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { askMediaDisk } from '../../../packages/app-core/media/mediaDisks';
import { createDesktop } from '../desktop';
import { addExport, exportListServices } from './exportList';
import { mediaLookupServices } from './mediaLookup';
import { readyProjectFolder } from './projectFolder';
import { TestContext } from './testContext';

vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof Files>();
  return { ...files, stat: vi.fn(files.stat) };
});

test('a disk that doesn\'t answer leaves threads for others, however often it is asked as the window comes forward', async () => {
  const context = new TestContext();
  // The implementation is taken out first, because calling stat itself in the new one would
  // recurse without end.
  const ask = vi.mocked(stat).getMockImplementation()!;
  let answer = () => {};
  const answered = new Promise<void>((resolve) => { answer = resolve; });
  vi.mocked(stat).mockImplementation((async (file: string) => {
    if (file.startsWith('/silent/')) await answered;
    return ask(file);
  }) as typeof stat);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    // Lets the held stat calls finish, so that none stays pending after the test.
    answer();
    context.dispose();
  });
  for (const n of [1, 2, 3, 4]) await addExport(context.folders, { path: `/silent/${n}.mp4` });
  const handlers = { ...mediaLookupServices(context), ...exportListServices(context) };
  const exported = handlers['exports:list']!(null);
  // The list has to be stuck on its fourth film before the lookups join in.
  await expect.poll(() => stat).toHaveBeenCalledWith('/silent/4.mp4');
  const looks = [1, 2, 3].map((n) => `/silent/${n}.mp4`).flatMap((film) => [
    handlers['media:missing']!([film]), handlers['media:changed']!([film]), handlers['media:replaced']!([[film, '1:ab']]),
  ]);
  // A dialog that asks where to save a film has to begin somewhere.
  context.settings.set({ projectDir: '/silent/films' });
  const projects = readyProjectFolder(context);
  // With the test's folder first in PATH, this script is the zenity that gets run, and it prints
  // the chosen path.
  writeFileSync(context.at('zenity'), '#!/bin/sh\necho /films/take.mp4\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${context.root}:${process.env.PATH}`);
  const chosen = createDesktop(() => () => undefined).dialogs.open({ start: '/silent/films' });
  let isPlayed = false;
  // There is always another disk.
  void askMediaDisk('/dev/film.mp4', async () => { isPlayed = true; });
  await vi.advanceTimersByTimeAsync(5000);
  expect(isPlayed).toBe(true);
  expect([await projects, await chosen]).toEqual([context.at('Videos/Movri Video Editor'), ['/films/take.mp4']]);
  expect(await exported).toHaveLength(4);
  // Three films with three requests each give nine empty lists: a silent disk counts neither as
  // missing nor as changed or replaced.
  expect((await Promise.all(looks)).flat()).toEqual([]);
});
