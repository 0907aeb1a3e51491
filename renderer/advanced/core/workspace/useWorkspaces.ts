/*
 * Gives components the list of workspaces and the chosen one, both worked out from the store.
 */
import { useMemo } from 'react';
import { useApp } from '../store/useApp';
import type { Workspace } from './workspaces';
import { workspaceIn, workspacesOf } from './workspaces';

/** Every workspace, and the one that is chosen. */
export function useWorkspaces(): { all: readonly Workspace[]; current: Workspace } {
  const prefs = useApp((state) => state.prefs);
  const id = useApp((state) => state.workspace);
  // Every saved layout is checked anew in workspacesOf, so the list is kept until the preferences
  // change.
  const all = useMemo(() => workspacesOf(prefs), [prefs]);
  return { all, current: workspaceIn(all, id) };
}
