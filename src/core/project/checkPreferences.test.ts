/*
 * Checks that stored preferences are laid over the defaults: usable and unknown values survive,
 * and an unusable one gives way to its default. Both tests compare the whole result, so a change
 * that strays into another field fails too.
 */
import { expect, test } from 'vitest';
import { checkedPreferences } from './checkPreferences';
import { defaultPreferences } from './preferences';

const defaults = defaultPreferences('/u/Scratch');

test('what can be true stays, also what another version wrote', () => {
  const label = { id: 'one', name: 'One', color: '#123456' };
  const stored = { trim: { largeTrimOffsetFrames: 10 }, labels: { labels: [label] }, workspaces: { own: { name: 'Own' } }, later: { a: 1 } };
  expect(checkedPreferences(stored, '/u/Scratch')).toEqual({
    ...defaults, trim: { ...defaults.trim, largeTrimOffsetFrames: 10 }, labels: { ...defaults.labels, labels: [label] },
    workspaces: { own: { name: 'Own' } }, later: { a: 1 },
  });
});

// 'gone' is text and so passes the check of kinds. It falls only later, because no label in the
// list has that id.
test.each([
  null, 'text', [1], { autoSave: null, general: [1], trim: 5 },
  { playback: { preroll: '2', postroll: 11, stepForwardBackMany: null, defaultPausedResolution: '2/1' } },
  { appearance: { theme: 'blue', showToolTips: 1, highlightColor: 'red', uiScale: 1e9 }, memory: { ramReservedForOtherApplicationsGb: -1 } },
  { labels: { defaults: { Video: 'gone' } }, mediaCache: { cacheLocation: '' } }, { mediaCache: { cacheLocation: 'Cache' } },
  { labels: { labels: [{ id: 'one' }], defaults: { Bin: 4 } }, controlSurface: { devices: ['a'] }, timeline: { defaultAudioTracks: { mono: 99 } } },
])('%j counts as never stored', (stored) => {
  expect(checkedPreferences(stored, '/u/Scratch')).toEqual(defaults);
});
