/*
 * Checks how stored preferences are laid over the defaults, and that the defaults are made anew at
 * each call.
 */
import { expect, test } from 'vitest';
import { defaultPreferences, mergePreferences } from './preferences';

test('stored preferences are completed, lists and nulls taken as they are', () => {
  // `later` is a section the defaults don't know; it must survive the merge.
  const stored = { trim: { largeTrimOffsetFrames: 10 }, autoSave: null, labels: { labels: [{ id: 'one' }] }, later: { a: 1 } };
  const defaults = defaultPreferences('/u/Scratch');
  expect(mergePreferences(stored, '/u/Scratch')).toEqual({
    ...defaults,
    trim: { ...defaults.trim, largeTrimOffsetFrames: 10 },
    autoSave: null,
    labels: { ...defaults.labels, labels: [{ id: 'one' }] },
    later: { a: 1 },
  });
  expect([defaults.mediaCache.cacheLocation, defaults.mediaCache.cacheDatabaseLocation, defaults.media.mediaCacheDatabase])
    .toEqual(['/u/Scratch/MediaCache', '/u/Scratch/MediaCacheDB', '/u/Scratch/MediaCacheDB']);
  // Changes one result, then asks for another: label objects shared between calls would carry the
  // black over.
  defaults.labels.labels[0]!.color = '#000000';
  expect(defaultPreferences().labels.labels[0]!.color).toBe('#9b8ec4');
});
