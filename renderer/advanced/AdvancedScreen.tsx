/*
 * Renders the editor shell and, for as long as it is mounted, runs the watchers that keep the
 * store in step with host, files and fonts.
 */
import { useEffect } from 'react';
import { followFonts } from '../media/reading/installedFonts';
import { watchFiles } from '../media/reading/watchFiles';
import { EditorShell } from './shell/EditorShell';
import { watchFirstClips } from './core/project/clipMismatch';
import { lookForFilesAgain, neededFiles } from './core/project/lostFiles';
import { autosaveEvery, followHost, loadHostState } from './core/shell/startUp';
import type { Surroundings } from './shell/TitleBar';
import { getState } from './core/store/store';
import { useApp } from './core/store/useApp';
import { followChangedFiles } from './media/changedFiles';

/** The advanced editor, with the project that is in its store. */
export function AdvancedScreen(surroundings: Surroundings) {
  const { enabled, intervalMinutes } = useApp((state) => state.prefs.autoSave);
  useEffect(() => {
    // Not awaited: an effect has to return its cleanup at once, and a promise is none.
    void loadHostState();
    return followHost();
  }, []);
  useEffect(watchFirstClips, []);
  useEffect(followChangedFiles, []);
  useEffect(followFonts, []);
  // Whoever comes back may have connected a disk meanwhile.
  useEffect(() => {
    window.addEventListener('focus', lookForFilesAgain);
    return () => window.removeEventListener('focus', lookForFilesAgain);
  }, []);
  // The lost files are read through a function, so that each look sees the store's present list
  // and not the one at mount.
  useEffect(() => watchFiles(neededFiles, () => getState().lostFiles, lookForFilesAgain), []);
  // Runs again when either preference changes, so a new interval counts without a remount.
  useEffect(() => (enabled ? autosaveEvery(intervalMinutes) : undefined), [enabled, intervalMinutes]);
  return <EditorShell {...surroundings} />;
}
