import { set } from '../store/store';
import { findFrame, togglePanel } from './layout';
import type { PanelId } from './panels';

/** Brings a panel to the front, wherever it is docked, and gives it the focus. */
export function revealPanel(panel: PanelId): void {
  set(({ layout }) => {
    const shown = findFrame(layout, panel)?.active === panel ? layout : togglePanel(layout, panel);
    return { layout: shown, activeFrame: findFrame(shown, panel)?.id ?? null, focusedPanel: panel };
  });
}
