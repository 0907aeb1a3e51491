/*
 * Runs beginWork against a pretended main process and checks what is open afterwards. Each case
 * sets the start-up preferences and may interfere while the last project is being read. Projects
 * for the advanced editor end up in a list of names, those of the simple editor in the store.
 */
import { beforeEach, expect, test } from 'vitest';
import { defaultPreferences } from '../../../src/core/project/preferences';
import { pretendMain } from '../../bridge/testing';
import { toText } from '../../model/saving/projectText';
import { newProject } from '../../model/simple/project';
import { openProject } from '../home/openProject';
import { simpleStore } from '../store/simpleStore';
import { beginWork } from './beginWork';
import type { AdvancedEditor } from './editors';
import { setAdvancedEditor } from './editors';

/** What the advanced editor was given: an empty project is its own. */
let empty: string[];

beforeEach(() => {
  simpleStore.close();
  empty = [];
  // Only open and close exist behind the cast. A test that leads to another member of the editor
  // has to add it here.
  setAdvancedEditor(async () => ({ open: ({ project }) => void empty.push(project.name), close: () => undefined }) as Partial<AdvancedEditor> as AdvancedEditor);
});

/** Starts with a film that was open last, and answers what is open then. */
async function start(general: Partial<ReturnType<typeof defaultPreferences>['general']>, read: (path: string) => unknown = () => undefined): Promise<unknown> {
  const preferences = defaultPreferences();
  pretendMain({
    'sx:prefs.load': () => ({ ...preferences, general: { ...preferences.general, ...general } }),
    'settings:get': () => ({ recent: [{ path: '/Last.movrivid' }] }),
    'project:read': async (path: string) => {
      await read(path);
      return toText(newProject(path, '16:9'), '1.0.0');
    },
  });
  await beginWork();
  // The simple editor's project comes first, then a name given to the advanced editor, and the
  // screen's name only if neither has anything.
  return simpleStore.get().project?.name ?? empty[0] ?? simpleStore.get().screen;
}

test('a start after a crash of the window says that its export has to be made again', async () => {
  pretendMain({ 'exports:brokenOff': () => true, 'sx:prefs.load': () => defaultPreferences(), 'settings:get': () => ({ recent: [] }) });
  await beginWork();
  // Polled because beginWork starts this message without waiting for it.
  await expect.poll(() => simpleStore.get().toast?.text).toMatch(/^The export stopped: .* Export it again\.$/);
});

/**
 * Makes the read of the last project fail. The screen then is still home, so the start goes on to
 * the empty project.
 */
const fail = () => { throw new Error('gone'); };

test.each([
  ['the home screen', { atStartupOpen: 'home', showHomeOnStartup: true }, undefined, 'home'],
  ['the last project', { atStartupOpen: 'most-recent', showHomeOnStartup: false }, undefined, 'Last'],
  ['an empty project', { atStartupOpen: 'home', showHomeOnStartup: false }, undefined, 'Untitled Project'],
  ['an empty project where the last one is gone', { atStartupOpen: 'most-recent', showHomeOnStartup: false }, fail, 'Untitled Project'],
] as const)('a start shows %s', async (_what, general, read, shown) => expect(await start(general, read)).toBe(shown));

test('what somebody opens while the last project is still on its way stays', async () => {
  // Opening the other project goes through this same reader, so without the check of the path it
  // would open itself again and again.
  const read = async (path: string) => { if (path === '/Last.movrivid') await openProject('/Other.movrivid'); };
  expect(await start({ atStartupOpen: 'most-recent', showHomeOnStartup: false }, read)).toBe('Other');
  expect(empty).toEqual([]);
});
