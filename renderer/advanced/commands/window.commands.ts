import { TOOLS } from '../core/commands/catalogue/tools';
import { opensDialog } from '../core/registry/commands';
import type { Commands } from '../core/registry/commands';
import { getState, set } from '../core/store/store';
import { setTool } from '../core/store/windows';
import { WORKSPACE_NAMES } from '../core/workspace/builtIn';
import { togglePanel } from '../core/workspace/layout';
import type { PanelId } from '../core/workspace/panels';
import { PANEL_TITLES } from '../core/workspace/panels';
import { chooseWorkspace, resetWorkspace, saveWorkspace } from '../core/workspace/workspaces';

/** One command for each of a list's ids. */
const each = <Id extends string>(family: string, ids: readonly Id[], run: (id: Id) => void): Commands =>
  Object.fromEntries(ids.map((id) => [`${family}.${id}`, { run: () => run(id) }]));

export default {
  ...each('tool', TOOLS.map(({ id }) => id), setTool),
  ...each('window.workspace', Object.keys(WORKSPACE_NAMES), chooseWorkspace),
  ...Object.fromEntries((Object.keys(PANEL_TITLES) as PanelId[]).map((panel) => (
    [`window.panel.${panel}`, { panel, run: () => set(({ layout }) => ({ layout: togglePanel(layout, panel) })) }]
  ))),
  'window.maximizeFrame': { run: () => set({ maximizedFrame: getState().maximizedFrame === null ? getState().activeFrame : null }) },
  'window.workspace.resetToSavedLayout': { run: resetWorkspace },
  'window.workspace.saveChangesToThisWorkspace': { run: saveWorkspace },
  'window.workspace.saveAsNewWorkspace': opensDialog('save-workspace'),
  'window.workspace.editWorkspaces': opensDialog('edit-workspaces'),
  'window.workspace.importWorkspaceFromProject': opensDialog('import-workspace'),
} satisfies Commands;
