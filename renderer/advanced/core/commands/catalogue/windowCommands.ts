/*
 * Builds the Window menu from two tables kept elsewhere, the workspaces and the panel titles, with
 * a few fixed rows between them. Workspaces become radio items, panels checkboxes. Their names are
 * used as those tables give them, without a call to `t` here.
 */
import { t } from '../../../../../packages/app-core/i18n/translator';
import { WORKSPACE_NAMES } from '../../workspace/builtIn';
import type { PanelId } from '../../workspace/panels';
import { PANEL_TITLES } from '../../workspace/panels';
import type { Command } from './command';
import { makeCommand } from './command';

const MENU = [t('Window')];
const WORKSPACES = [...MENU, t('Workspaces')];

/** By the alphabet of their first names. */
const PANELS: readonly PanelId[] = [
  'audio-clip-mixer', 'audio-meters', 'audio-track-mixer', 'captions', 'effect-controls', 'effects', 'essential-graphics', 'essential-sound',
  'events', 'history', 'info', 'ruzudod-color', 'color-nodes', 'ruzudod-scopes', 'markers', 'media-browser', 'metadata', 'program-monitor',
  'progress', 'project', 'properties', 'reference-monitor', 'source-monitor', 'text', 'timecode', 'timeline', 'tools',
];

/**
 * Workspace keys follow the order of `WORKSPACE_NAMES`: index 0 gives Alt+Shift+1, index 1 gives
 * Alt+Shift+2, so reordering that table moves the default keys. Alt+Shift+0 stays free for the
 * reset. Workspace ids share their prefix with the fixed rows, so none may be called
 * `resetToSavedLayout` or the like.
 */
export const WINDOW_COMMANDS: readonly Command[] = [
  ...Object.entries(WORKSPACE_NAMES).map(([id, name], index) => (
    makeCommand(`window.workspace.${id}`, name, WORKSPACES, { kind: 'radio', shortcut: `Alt+Shift+${index + 1}`, group: 0 })
  )),
  makeCommand('window.workspace.resetToSavedLayout', t('Reset to Saved Layout'), WORKSPACES, { shortcut: 'Alt+Shift+0', group: 1 }),
  makeCommand('window.workspace.saveChangesToThisWorkspace', t('Save Changes to This Workspace'), WORKSPACES),
  makeCommand('window.workspace.saveAsNewWorkspace', t('Save as New Workspace…'), WORKSPACES),
  makeCommand('window.workspace.editWorkspaces', t('Edit Workspaces…'), WORKSPACES),
  makeCommand('window.workspace.importWorkspaceFromProject', t('Import Workspace from Project…'), WORKSPACES),
  makeCommand('window.maximizeFrame', t('Maximize Frame'), MENU, { shortcut: '`', group: 2 }),
  ...PANELS.map((id) => makeCommand(`window.panel.${id}`, PANEL_TITLES[id], MENU, { kind: 'checkbox', group: 3 })),
];
