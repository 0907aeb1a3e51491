import type { Preferences } from '../../../../src/core/project/preferences';
import { host } from '../host/hostAdapter';
import type { AppState } from './appState';
import { set } from './store';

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
 * Changes stored preferences, then those in use. Begins with what the file holds now, and fails without a trace when it can't be
 * read or written.
 */
export async function changePreferences(change: (stored: Preferences) => Partial<Preferences>): Promise<void> {
  const stored = await host.prefs.load();
  const prefs = { ...stored, ...change(stored) };
  await host.prefs.save(prefs);
  set(withPreferences(prefs));
}
