import { checkedPreferences } from '../../../../src/core/project/checkPreferences';
import type { Preferences } from '../../../../src/core/project/preferences';
import { inOwnOrder } from '../../../model/saving/writes';
import { host } from '../host/hostAdapter';
import type { AppState } from './appState';
import { getState, set } from './store';

/** The preferences, and what of the state follows them. */
export function withPreferences(prefs: Preferences): (state: AppState) => Pick<AppState, 'prefs' | 'transitionDefaults'> {
  const { videoTransitionDefaultDuration: duration, videoTransitionDefaultDurationUnit: unit, audioTransitionDefaultDuration } = prefs.general;
  return ({ transitionDefaults }) => ({
    prefs,
    transitionDefaults: {
      ...transitionDefaults,
      videoDurationSeconds: unit === 'seconds' ? duration : transitionDefaults.videoDurationSeconds,
      videoDurationFrames: unit === 'frames' ? duration : undefined,
      audioDurationSeconds: audioTransitionDefaultDuration,
    },
  });
}

/**
 * Changes stored preferences, then those in use. Begins with what the file holds now, also when several change them at once, and
 * fails without a trace when it can't be read or written.
 */
export const changePreferences = (change: (stored: Preferences) => Partial<Preferences>): Promise<void> => inOwnOrder(async () => {
  const stored = await host.prefs.load();
  // What can't be, such as a cache without a folder, is the default at once, not only from the next start.
  const prefs = checkedPreferences({ ...stored, ...change(stored) }, getState().info?.paths.scratch);
  await host.prefs.save(prefs);
  set(withPreferences(prefs));
});
