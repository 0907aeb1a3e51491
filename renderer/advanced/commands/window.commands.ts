import { isWalking } from '../../ui';
import { TOOLS } from '../core/commands/catalogue/tools';
import { opensDialog } from '../core/registry/commands';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { getState, set } from '../core/store/store';
import { setTool } from '../core/store/windows';
import { WORKSPACE_NAMES } from '../core/workspace/builtIn';
import { dockPanels } from '../core/workspace/dockPanels';
import { findFrame, togglePanel } from '../core/workspace/layout';
import type { PanelId } from '../core/workspace/panels';
import { PANEL_TITLES } from '../core/workspace/panels';
import { goToPanel } from '../core/workspace/walkToFrame';
import { chooseWorkspace, resetWorkspace, saveWorkspace } from '../core/workspace/workspaces';

/** Draws the frame in use over all others, or puts it back. */
const maximizeFrame = (): void => set(({ maximizedFrame, activeFrame, layout, focusedPanel }) => (
  { maximizedFrame: maximizedFrame === null ? activeFrame ?? findFrame(layout, focusedPanel)?.id ?? null : null }
));

/** Opens a panel, or closes it where it is shown. One that has its frame to itself stays. */
const togglesPanel = (panel: PanelId): CommandHandler => ({
  panel,
  run: () => {
    dockPanels((layout) => togglePanel(layout, panel), panel);
    const { layout, focusedPanel } = getState();
    // Whoever opens it by keyboard goes on in it, and whoever closes it where the keys are then.
    if (isWalking()) goToPanel(findFrame(layout, panel)?.active === panel ? panel : focusedPanel);
  },
  isEnabled: ({ layout }) => togglePanel(layout, panel) !== layout,
});

/** One command for each of a list's ids. */
const each = <Id extends string>(family: string, ids: readonly Id[], run: (id: Id) => void): Commands =>
  Object.fromEntries(ids.map((id) => [`${family}.${id}`, { run: () => run(id) }]));

export default {
  ...each('tool', TOOLS.map(({ id }) => id), setTool),
  ...each('window.workspace', Object.keys(WORKSPACE_NAMES), chooseWorkspace),
  ...Object.fromEntries((Object.keys(PANEL_TITLES) as PanelId[]).map((panel) => [`window.panel.${panel}`, togglesPanel(panel)])),
  'window.maximizeFrame': { run: maximizeFrame },
  'window.workspace.resetToSavedLayout': { run: resetWorkspace },
  'window.workspace.saveChangesToThisWorkspace': { run: saveWorkspace },
  'window.workspace.saveAsNewWorkspace': opensDialog('save-workspace'),
  'window.workspace.editWorkspaces': opensDialog('edit-workspaces'),
  'window.workspace.importWorkspaceFromProject': opensDialog('import-workspace'),
} satisfies Commands;
