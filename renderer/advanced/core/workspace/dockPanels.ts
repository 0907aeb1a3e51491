import { set } from '../store/store';
import type { WorkspaceLayout } from './layout';
import { allFrames } from './layout';
import type { PanelId } from './panels';

/**
 * Docks the panels in another way. Keys never go to a panel that is out of sight: from there they come back to the timeline.
 * A maximised frame makes room for the panel that somebody wants to see.
 */
export function dockPanels(change: (layout: WorkspaceLayout) => WorkspaceLayout, wanted?: PanelId): void {
  set((state) => {
    const layout = change(state.layout);
    const frames = allFrames(layout);
    const frameOf = (panel?: PanelId) => frames.find(({ active }) => active === panel)?.id;
    const focusedPanel = frameOf(state.focusedPanel) === undefined ? 'timeline' : state.focusedPanel;
    const stays = frames.some(({ id }) => id === state.maximizedFrame) && [undefined, state.maximizedFrame].includes(frameOf(wanted));
    return {
      layout,
      focusedPanel,
      activeFrame: state.activeFrame && (frameOf(focusedPanel) ?? null),
      maximizedFrame: stays ? state.maximizedFrame : null,
    };
  });
}
