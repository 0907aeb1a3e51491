import { t } from '../../../../packages/app-core/i18n/translator';
import { newId } from '../../../../src/core/model/ids';
import type { Preferences } from '../../../../src/core/project/preferences';
import { toast } from '../store/notices';
import { changePreferences } from '../store/preferences';
import { getState, set } from '../store/store';
import { WORKSPACE_LAYOUTS, WORKSPACE_NAMES } from './builtIn';
import { dockPanels } from './dockPanels';
import type { WorkspaceLayout } from './layout';
import { readLayout } from './readLayout';

export interface Workspace {
  id: string;
  name: string;
  /** As the person saved it, else as it comes with the program. */
  layout: WorkspaceLayout;
  isSaved: boolean;
}

/** What the preferences keep of a workspace. */
interface SavedWorkspace {
  name: string;
  layout: WorkspaceLayout;
}

function readSaved(value: unknown): SavedWorkspace | undefined {
  const { name, layout: stored } = (value ?? {}) as Partial<Record<keyof SavedWorkspace, unknown>>;
  const layout = readLayout(stored);
  return layout && typeof name === 'string' ? { name, layout } : undefined;
}

/** The built-in workspaces, then the person's own in the order in which they were saved. */
export function workspacesOf({ workspaces }: Pick<Preferences, 'workspaces'>): Workspace[] {
  const builtIn = Object.entries(WORKSPACE_NAMES).map(([id, name]) => {
    const saved = readSaved(workspaces[id]);
    return { id, name, layout: saved?.layout ?? WORKSPACE_LAYOUTS[id as keyof typeof WORKSPACE_LAYOUTS], isSaved: saved !== undefined };
  });
  const own = Object.entries(workspaces).flatMap(([id, saved]) => {
    const workspace = isOwnWorkspace({ id }) ? readSaved(saved) : undefined;
    return workspace ? { id, ...workspace, isSaved: true } : [];
  });
  return [...builtIn, ...own];
}

/** The workspace with that id; Editing, should it have gone. */
export const workspaceIn = (all: readonly Workspace[], wanted: string): Workspace =>
  all.find(({ id }) => id === wanted) ?? all.find(({ id }) => id === 'editing')!;

const currentWorkspace = (): Workspace => workspaceIn(workspacesOf(getState().prefs), getState().workspace);

export function chooseWorkspace(id: string): void {
  const chosen = workspacesOf(getState().prefs).find((workspace) => workspace.id === id);
  if (!chosen) return;
  set({ workspace: id, maximizedFrame: null });
  dockPanels(() => chosen.layout);
}

/** Keeps the panels as they are docked now. Fails when the preferences can't be written. */
function keepLayout(id: string, name: string): Promise<void> {
  const saved: SavedWorkspace = { name, layout: getState().layout };
  return changePreferences(({ workspaces }) => ({ workspaces: { ...workspaces, [id]: saved } }));
}

export async function saveWorkspace(): Promise<void> {
  const { id, name } = currentWorkspace();
  await keepLayout(id, name);
  toast('success', t('Saved the {item} layout', { item: name }));
}

export async function saveWorkspaceAs(name: string): Promise<void> {
  const id = newId('workspace');
  await keepLayout(id, name);
  set({ workspace: id });
  toast('success', t('Saved the “{name}” workspace.', { name }));
}

/** Whether a workspace was saved by the person, who may name it anew or remove it. */
export const isOwnWorkspace = ({ id }: Pick<Workspace, 'id'>): boolean => !Object.hasOwn(WORKSPACE_NAMES, id);

/**
 * Gives the person's own workspaces other names, by id. Null removes one, whose panels stay as they are; a built-in one that was
 * saved over is as it came again.
 */
export async function renameWorkspaces(names: Readonly<Record<string, string | null>>): Promise<void> {
  await changePreferences(({ workspaces }) => ({
    workspaces: Object.fromEntries(Object.entries(workspaces).flatMap(([id, saved]) => {
      const [workspace, name] = [readSaved(saved), names[id]];
      if (name === null) return [];
      return [[id, workspace && name !== undefined ? { ...workspace, name } : saved]];
    })),
  }));
  const { id } = currentWorkspace();
  set({ workspace: id });
  if (names[id] === null) resetWorkspace();
}

/** Docks the panels as they were saved, else as the workspace came. */
export function resetWorkspace(): void {
  const { name, layout } = currentWorkspace();
  dockPanels(() => layout);
  toast('info', t('Reset {item} layout', { item: name }));
}

/** Docks the panels as they were when a project's file was saved. False when it doesn't say; fails when they can't be docked so. */
export function importWorkspace(file: unknown): boolean {
  const { workspace } = (file ?? {}) as { workspace?: { id?: unknown; layout?: unknown } | null };
  if (!workspace?.layout) return false;
  const layout = readLayout(workspace.layout);
  if (!layout) throw new Error(t('Its workspace is damaged, or has panels that this version doesn’t know.'));
  const all = workspacesOf(getState().prefs);
  set((state) => ({ maximizedFrame: null, workspace: all.find(({ id }) => id === workspace.id)?.id ?? state.workspace }));
  dockPanels(() => layout);
  return true;
}
