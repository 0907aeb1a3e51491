import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { host } from '../host/hostAdapter';
import { autoSaveProject, makeRoom } from '../project/projectFiles';
import { updateWindowTitle } from '../project/windowTitle';
import { toast } from '../store/notices';
import { withPreferences } from '../store/preferences';
import { getState, set } from '../store/store';
import { WORKSPACE_LAYOUTS } from '../workspace/builtIn';
import { chooseWorkspace } from '../workspace/workspaces';

/** What the main process keeps for this editor: preferences, keys and recent projects. Its facts come later: FFmpeg is asked for some. */
export async function loadHostState(): Promise<void> {
  try {
    const [prefs, shortcuts, recents] = await Promise.all([host.prefs.load(), host.shortcuts.load(), host.project.recents()]);
    // Monitors begin as the person prefers, and stay as they are when the editor is shown again.
    const isFirst = getState().info === null;
    const { defaultPlaybackResolution: playbackResolution, defaultPausedResolution: pausedResolution } = prefs.playback;
    set(withPreferences(prefs));
    set(({ monitor, ...state }) => ({
      shortcuts: shortcuts ?? state.shortcuts, recents, monitor: isFirst ? { ...monitor, playbackResolution, pausedResolution } : monitor,
    }));
    // The panels stand as the person saved them, unless they were moved since.
    if (getState().layout === WORKSPACE_LAYOUTS.editing) chooseWorkspace('editing');
    updateWindowTitle();
    set({ info: await host.info() });
  } catch (error) {
    toast('error', t('Could not load the application state.'), hostErrorMessage(error));
  }
}

/** Follows the main process for as long as the editor is shown; the answer ends that. */
export function followHost(): () => void {
  return host.window.onBeforeClose(async () => {
    if (!await makeRoom()) return;
    const { dirty } = getState();
    // What is still unsaved was given up: closing asks and keeps nothing more. Whoever then stays, for a running export, has it unsaved.
    set({ dirty: false });
    window.addEventListener('beforeunload', () => setTimeout(() => set({ dirty })), { once: true });
    host.window.allowClose();
  });
}

/** Saves a copy of unsaved work every so many minutes; the answer ends that. */
export function autosaveEvery(minutes: number): () => void {
  const timer = setInterval(() => void autoSaveProject(), Math.max(1, minutes) * 60_000);
  return () => clearInterval(timer);
}
