/*
 * Checks which project ends up in front when files arrive late or out of order, what it is then
 * called, and what is said when a disk stays silent. Paths under /slow/ wait until a test calls
 * wake; others are answered at once.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { toText } from '../../model/saving/projectText';
import { newProject } from '../../model/simple/project';
import { simpleStore } from '../store/simpleStore';
import { openProject } from './openProject';

/** Ends the wait for a disk that sleeps. */
let wake: () => void;

beforeEach(() => {
  simpleStore.close();
  // A new promise for each test, as one that is resolved can't be made to wait again.
  const awake = new Promise<void>((resolve) => { wake = resolve; });
  pretendMain({
    'project:read': async (path: string) => {
      if (path.startsWith('/slow/')) await awake;
      return toText(newProject(path, '16:9'), '1.0.0');
    },
    'media:missing': () => [],
  });
});

const inFront = () => simpleStore.get().project?.name;

test('a project that a slow disk brings late does not take the place of what was opened meanwhile', async () => {
  const late = openProject('/slow/A.movrivid');
  expect(await openProject('/B.movrivid')).toBe(true);
  wake();
  expect([await late, inFront()]).toEqual([false, 'B']);
});

test('nor of a film that was begun anew, and the last one asked for comes also after the others', async () => {
  const first = openProject('/slow/A.movrivid');
  // This goes past openProject, so only the store can reveal that another project was opened
  // meanwhile.
  simpleStore.open(newProject('Slideshow', '16:9'), null, { dirty: true });
  wake();
  expect([await first, inFront()]).toEqual([false, 'Slideshow']);
  simpleStore.close();
  // The disk is awake by now, and the later request still wins.
  expect(await Promise.all([openProject('/slow/A.movrivid'), openProject('/slow/B.movrivid')])).toEqual([false, true]);
  expect(inFront()).toBe('B');
});

test('a project is called by its file, which may have been copied or renamed, unless no file could have its name', async () => {
  const names = [];
  // The last pair keeps its own name, since a question mark can't stand in a file name everywhere.
  for (const [name, file] of [['Trip', 'Trip final'], ['Trip', 'Trip (copy)'], ['Who? Me', 'Who_ Me']] as const) {
    pretendMain({ 'project:read': () => toText(newProject(name, '16:9'), '1.0.0'), 'media:missing': () => [] });
    await openProject(`/v/${file}.movrivid`);
    names.push(inFront());
  }
  expect(names).toEqual(['Trip final', 'Trip (copy)', 'Who? Me']);
});

test('a disk that doesn\'t answer is told of', async () => {
  // The clock must be replaced before opening starts the time limit. Nobody calls wake here.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const opened = openProject('/slow/A.movrivid');
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await opened, simpleStore.get().toast?.text]).toEqual([false, 'This project could not be opened: The disk does not answer. Is it still connected?']);
});
