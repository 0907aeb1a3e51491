import type { PanelId } from './panels';

/** A place for panels, which share it as tabs. */
export interface LayoutFrame {
  /** Unique within its tree, like every node's. */
  id: string;
  /** In the order of the tabs. */
  panels: PanelId[];
  /** The panel that is shown. */
  active: PanelId;
  /** Its share of the split's length, relative to its neighbours'. */
  size: number;
}

export interface LayoutSplit {
  id: string;
  /** "row": the children lie side by side. */
  direction: 'row' | 'column';
  children: LayoutNode[];
  size: number;
}

export type LayoutNode = LayoutSplit | LayoutFrame;
/** How panels are docked. Replaced on every change, never changed in place. */
export type WorkspaceLayout = LayoutSplit;

export type WorkspaceId =
  | 'all-panels' | 'assembly' | 'audio' | 'captions-and-graphics' | 'color' | 'editing' | 'effects' | 'essentials' | 'vertical';

export const isLayoutFrame = (node: LayoutNode): node is LayoutFrame => 'panels' in node;

export const layoutSplit = (id: string, direction: LayoutSplit['direction'], children: LayoutNode[], size = 1): LayoutSplit =>
  ({ id, direction, children, size });

export const layoutFrame = (id: string, panels: [PanelId, ...PanelId[]], size = 1, active = panels[0]): LayoutFrame =>
  ({ id, panels, active, size });

/** The workspace that the editor opens with. */
export const EDITING_LAYOUT: WorkspaceLayout = layoutSplit('root', 'column', [
  layoutSplit('top', 'row', [
    layoutFrame('left', ['project', 'media-browser', 'effects', 'markers', 'history', 'info'], 0.26),
    layoutFrame('source', ['source-monitor', 'effect-controls', 'audio-clip-mixer'], 0.37),
    layoutFrame('program', ['program-monitor', 'reference-monitor'], 0.37),
  ], 0.58),
  layoutSplit('bottom', 'row', [
    layoutFrame('tools', ['tools'], 0.035),
    layoutFrame('timeline', ['timeline'], 0.9),
    layoutFrame('meters', ['audio-meters'], 0.065),
  ], 0.42),
]);
