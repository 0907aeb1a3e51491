import { beforeEach, expect, test } from 'vitest';
import type { HostInfo } from '../../../../src/core/host/hostInfo';
import { createProject } from '../../../../src/core/model/project';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { openForTest } from '../testing';
import { changePreferences } from './preferences';
import { getState, set } from './store';

let file = defaultPreferences('/u/Scratch');

beforeEach(() => {
  file = defaultPreferences('/u/Scratch');
  openForTest(createProject('Film'), { 'sx:prefs.load': () => file, 'sx:prefs.save': ([given]: [typeof file]) => { file = given; } });
  set({ prefs: file, info: { paths: { scratch: '/u/Scratch' } } as HostInfo });
});

test('changes that come at once are all kept', async () => {
  await Promise.all([
    changePreferences(({ trim }) => ({ trim: { ...trim, largeTrimOffsetFrames: 8 } })),
    changePreferences(() => ({ imports: { recent: ['/u/sea.mp4'] } })),
  ]);
  expect(file).toMatchObject({ trim: { largeTrimOffsetFrames: 8 }, imports: { recent: ['/u/sea.mp4'] } });
  expect(getState().prefs).toEqual(file);
});

test('a cache folder that was cleared is the usual one again', async () => {
  await changePreferences(({ mediaCache }) => ({ mediaCache: { ...mediaCache, cacheLocation: '' } }));
  expect([file, getState().prefs].map(({ mediaCache }) => mediaCache.cacheLocation)).toEqual(['/u/Scratch/MediaCache', '/u/Scratch/MediaCache']);
});
