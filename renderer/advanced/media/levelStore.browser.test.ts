/*
 * Runs the level store against a host faked with an in-memory map of files, and tells by counted
 * media reads whether levels came from the cache or from the sound itself. The steps build on each
 * other: each look finds the files that earlier ones left.
 */
import { expect, test } from 'vitest';
import { createProject } from '../../../src/core/model/project';
import { defaultPreferences } from '../../../src/core/project/preferences';
import { forgetReaders } from '../../media/reading/mediaReaders';
import { forgetSoundLevels, keepSoundLevelsIn, requestSoundLevels } from '../../media/strips/soundLevels';
import { addressOf } from '../../media/testing/files';
import { openForTest } from '../core/testing';
import { levelStore } from './levelStore';

test('a sound that was looked through is not read again before its file changes', async () => {
  const files = new Map<string, Uint8Array>();
  let stamp = 'first';
  let reads = 0;
  openForTest(createProject('Film'), {
    // The store still has the preferences of a first start.
    'sx:prefs.load': () => defaultPreferences('/cache'),
    'media:url': (path: string) => { reads++; return addressOf(path); }, 'sx:media.stamp': () => stamp,
    'sx:media.exists': ([file]: [string]) => files.has(file), 'sx:media.readFile': ([file]: [string]) => files.get(file),
    'sx:media.writeFile': ([file, bytes]: [string, Uint8Array]) => { files.set(file, bytes); },
  });
  keepSoundLevelsIn(levelStore);
  const look = async () => {
    // Levels and readers held in memory must go first, or a second look would prove nothing about
    // the stored file.
    forgetSoundLevels();
    forgetReaders();
    reads = 0;
    const levels = await requestSoundLevels('voice.webm').value;
    return { loudest: levels!.loudest, isRead: reads > 0 };
  };
  const first = await look();
  expect(first.isRead).toBe(true);
  // Polled, as the write may end after the levels arrive. The name joins channels, stamp and
  // levels per second.
  await expect.poll(() => [...files.keys()]).toEqual(['/cache/MediaCache/Peaks/loudest-first-200.peaks']);
  expect(await look()).toEqual({ ...first, isRead: false });
  await requestSoundLevels('voice.webm', [2]).value;
  await expect.poll(() => [...files.keys()].at(-1)).toBe('/cache/MediaCache/Peaks/loudest-2-first-200.peaks');
  stamp = 'second';
  // The new stamp names a file not yet in the map, so isRead is true again.
  expect(await look()).toEqual(first);
  // Half a file counts as none.
  files.set('/cache/MediaCache/Peaks/loudest-second-200.peaks', new Uint8Array(7));
  // Seven bytes are no multiple of four, so Float32Array throws on them, and the sound has to be
  // read anew.
  expect(await look()).toEqual(first);
});
