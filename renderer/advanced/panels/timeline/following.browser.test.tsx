import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { Preferences } from '../../../../src/core/project/preferences';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { clearPage, drag } from '../../../ui/testing';
import { getState, set } from '../../core/store/store';
import '../../found';
import { at, lanes, openTimeline, testCut } from './testing';

beforeEach(() => page.viewport(1280, 720));
afterEach(() => {
  set({ prefs: defaultPreferences() });
  clearPage();
});

function prefer(timeline: Partial<Preferences['timeline']>): void {
  const { prefs } = getState();
  set({ prefs: { ...prefs, timeline: { ...prefs.timeline, ...timeline } } });
}

test('the playhead snaps to a cut, where somebody wants that', async () => {
  openTimeline(testCut(100, 60));
  const nearCut = { ...at(102, 'V1'), y: lanes().top - 10 };
  await drag(nearCut);
  expect(getState().playhead).toBe(100);
  prefer({ snapPlayheadInTimelineWhenSnapIsOn: false });
  await drag(nearCut);
  expect(getState().playhead).toBe(102);
});

test('times are those of the sound, where somebody wants that', async () => {
  openTimeline(testCut(100));
  const written = () => [...document.querySelectorAll('.tracks-tick')].slice(0, 2).map((tick) => tick.textContent);
  const before = written();
  prefer({ showAudioTimeUnits: true });
  await expect.poll(written).not.toEqual(before);
  expect(written()[0]).toBe('00:00:00:0');
});
