import { getState, set } from '../store/store';
import { dockPanels } from './dockPanels';
import { findFrame, togglePanel } from './layout';
import type { PanelId } from './panels';

/** Brings a panel to the front, wherever it is docked, and gives it the focus. */
export function revealPanel(panel: PanelId): void {
  dockPanels((layout) => (findFrame(layout, panel)?.active === panel ? layout : togglePanel(layout, panel)), panel);
  set({ activeFrame: findFrame(getState().layout, panel)?.id ?? null, focusedPanel: panel });
}
