/*
 * Turns unknown data into a layout or undefined: readNode checks and copies node by node and
 * throws at the first wrong one, then readLayout checks what only the whole tree can show.
 */
import type { LayoutFrame, LayoutNode, WorkspaceLayout } from './layout';
import { allFrames, isLayoutFrame } from './layout';
import type { PanelId } from './panels';
import { PANEL_TITLES } from './panels';

/**
 * Only own keys count, so an inherited name such as "constructor" is no panel.
 */
const isPanel = (value: unknown): value is PanelId => typeof value === 'string' && Object.hasOwn(PANEL_TITLES, value);

/** Deeper than any person docks panels, and shallow enough to draw. */
const DEEPEST = 12;

function readNode(value: unknown, depth: number): LayoutNode {
  const { id, size, panels, active, direction, children } = value as Partial<Record<keyof LayoutFrame | 'direction' | 'children', unknown>>;
  // NaN fails here too, since it is not above 0.
  if (typeof id !== 'string' || typeof size !== 'number' || !(size > 0 && size < Infinity)) throw new TypeError('no node');
  if (Array.isArray(panels)) {
    if (panels.length === 0 || !panels.every(isPanel) || !isPanel(active) || !panels.includes(active)) throw new TypeError('no frame');
    return { id, panels, active, size };
  }
  // The root has depth 0, so splits may lie at depths 0 to 12, and frames one deeper.
  if ((direction !== 'row' && direction !== 'column') || !Array.isArray(children) || children.length === 0 || depth > DEEPEST) {
    throw new TypeError('no split');
  }
  return { id, direction, children: children.map((child) => readNode(child, depth + 1)), size };
}

const idsOf = (node: LayoutNode): string[] => [node.id, ...isLayoutFrame(node) ? [] : node.children.flatMap(idsOf)];
const isDistinct = (list: readonly string[]) => new Set(list).size === list.length;

/** A layout out of a file. Undefined unless it can be drawn: known panels, each of them once, and sizes above 0. */
export function readLayout(value: unknown): WorkspaceLayout | undefined {
  try {
    const layout = readNode(value, 0);
    // Ids must be distinct because updateLayoutNode finds nodes by them, and panels because each
    // has a single element to move about.
    const isSound = !isLayoutFrame(layout) && isDistinct(idsOf(layout)) && isDistinct(allFrames(layout).flatMap(({ panels }) => panels));
    return isSound ? layout : undefined;
  } catch {
    // Null as a node also ends here, since taking it apart throws.
    return undefined;
  }
}
