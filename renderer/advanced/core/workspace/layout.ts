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

export const isLayoutFrame = (node: LayoutNode): node is LayoutFrame => 'panels' in node;

export const layoutSplit = (id: string, direction: LayoutSplit['direction'], children: LayoutNode[], size = 1): LayoutSplit =>
  ({ id, direction, children, size });

export const layoutFrame = (id: string, panels: [PanelId, ...PanelId[]], size = 1, active = panels[0]): LayoutFrame =>
  ({ id, panels, active, size });

/** Every frame, in the order of reading. */
export const allFrames = (node: LayoutNode): LayoutFrame[] => (isLayoutFrame(node) ? [node] : node.children.flatMap(allFrames));

export const findFrame = (node: LayoutNode, panel: PanelId): LayoutFrame | null =>
  allFrames(node).find(({ panels }) => panels.includes(panel)) ?? null;

/** The tree with another node in the place of the one with that id. The rest keeps its identity. */
export function updateLayoutNode<Tree extends LayoutNode>(tree: Tree, id: string, change: (node: LayoutNode) => LayoutNode): Tree {
  if (tree.id === id) return change(tree) as Tree;
  if (isLayoutFrame(tree)) return tree;
  const children = tree.children.map((child) => updateLayoutNode(child, id, change));
  return children.every((child, index) => child === tree.children[index]) ? tree : { ...tree, children };
}

const updateFrame = (layout: WorkspaceLayout, id: string, change: (frame: LayoutFrame) => LayoutFrame): WorkspaceLayout =>
  updateLayoutNode(layout, id, (node) => (isLayoutFrame(node) ? change(node) : node));

export const showPanel = (layout: WorkspaceLayout, frameId: string, active: PanelId): WorkspaceLayout =>
  updateFrame(layout, frameId, (frame) => ({ ...frame, active }));

/** Without the panel, the frame shows its first one. Its only panel stays. */
export const closePanel = (layout: WorkspaceLayout, frameId: string, panel: PanelId): WorkspaceLayout =>
  updateFrame(layout, frameId, (frame) => {
    const panels = frame.panels.filter((other) => other !== panel);
    const [first] = panels;
    return first ? { ...frame, panels, active: frame.active === panel ? first : frame.active } : frame;
  });

/** The layout without the panel. One that has its frame to itself stays. */
export function withoutPanel(layout: WorkspaceLayout, panel: PanelId): WorkspaceLayout {
  const frame = findFrame(layout, panel);
  return frame && frame.panels.length > 1 ? closePanel(layout, frame.id, panel) : layout;
}

/** Shows the panel, or closes it where it was shown already. A new one joins the frame "left", else the first. */
export function togglePanel(layout: WorkspaceLayout, panel: PanelId): WorkspaceLayout {
  const frame = findFrame(layout, panel);
  if (frame) return frame.active === panel ? closePanel(layout, frame.id, panel) : showPanel(layout, frame.id, panel);
  const frames = allFrames(layout);
  const home = frames.find(({ id }) => id === 'left') ?? frames[0];
  return home ? updateFrame(layout, home.id, (into) => ({ ...into, panels: [...into.panels, panel], active: panel })) : layout;
}
