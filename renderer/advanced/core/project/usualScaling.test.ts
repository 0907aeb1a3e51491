/*
 * Checks how preferences decide the scaling of an ordinary clip and of a nested sequence larger
 * than the active one. Each row sets its preferences in the store and asks for both items.
 */
import { afterEach, expect, test } from 'vitest';
import type { FrameScaling } from '../../../../src/core/model/clip';
import type { Preferences } from '../../../../src/core/project/preferences';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { addTestItem, testTimeline } from '../../../model/timeline/testTimeline';
import { set } from '../store/store';
import { openForTest } from '../testing';
import { usualScaling } from './usualScaling';

// The store outlives a test, so the preferences go back to their defaults.
afterEach(() => set({ prefs: defaultPreferences() }));

test.each<[Partial<Preferences['media'] & Preferences['general']>, FrameScaling | undefined, FrameScaling | undefined]>([
  [{}, undefined, undefined],
  [{ defaultScaleToFrameSize: true }, 'scale-to-frame', 'scale-to-frame'],
  [{ defaultMediaScaling: 'set-to-frame-size', scaleLargerSequencesToFrameSize: false }, 'set-to-frame', 'none'],
])('%o: a film lies in the frame as %s, a larger sequence as %s', (wishes, film, larger) => {
  const context = testTimeline({ V1: [] });
  const { project, sequence } = context;
  // Only the width is changed: exceeding the frame in one dimension is enough to count as larger.
  project.sequences.large = { ...sequence, id: 'large', settings: { ...sequence.settings, frameWidth: 3840 } };
  addTestItem(context, { id: 'film' });
  addTestItem(context, { id: 'nested', kind: 'sequence', sequenceId: 'large' });
  openForTest(project);
  const prefs = defaultPreferences();
  // The wishes go into both groups, so a row needn't say which group holds its preference.
  set({ prefs: { ...prefs, general: { ...prefs.general, ...wishes }, media: { ...prefs.media, ...wishes } } });
  expect([usualScaling('film'), usualScaling('nested')]).toEqual([film, larger]);
});
