import { Fragment, useMemo } from 'react';
import type { DragEvent, FocusEvent, PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { around, EmptyState, PanelGap } from '../../../ui';
import { panelRegistry } from '../registry/panels';
import { getState, set } from '../store/store';
import { useApp } from '../store/useApp';
import type { LayoutNode, LayoutSplit } from './layout';
import { allFrames, isLayoutFrame, updateLayoutNode } from './layout';
import { Panels } from './panelPlaces';
import type { PanelId } from './panels';
import { PANEL_TITLES } from './panels';
import { WorkspaceFrame } from './WorkspaceFrame';

/** The tree without panels that nobody has built, and without frames that hold no others. */
function withBuiltPanels(node: LayoutNode): LayoutNode | null {
  if (isLayoutFrame(node)) {
    const panels = node.panels.filter((panel) => panelRegistry.get(panel));
    return panels.length > 0 ? { ...node, panels, active: panels.includes(node.active) ? node.active : panels[0]! } : null;
  }
  const children = node.children.flatMap((child) => withBuiltPanels(child) ?? []);
  return children.length > 0 ? { ...node, children } : null;
}

/** No panel is made smaller than this share of the split; a smaller one stays as it is. */
const LEAST = 0.05;

const totalOf = ({ children }: LayoutSplit): number => children.reduce((sum, { size }) => sum + size, 0);

/** The gap after a child of a split. It moves what two neighbours have together from one to the other. */
function FrameResizer({ split, index }: { split: LayoutSplit; index: number }) {
  const { direction, children } = split;
  const gaps = children.length - 1;
  const [before, after] = [children[index]!, children[index + 1]!];
  const both = before.size + after.size;
  const resize = (size: number) => set(({ layout }) => ({
    layout: [[before.id, size], [after.id, both - size]].reduce(
      (tree, [id, share]) => updateLayoutNode(tree, id as string, (node) => ({ ...node, size: share as number })), layout,
    ),
  }));
  return (
    <PanelGap
      label={t('Size of {item}', { item: PANEL_TITLES[allFrames(before)[0]!.active] })} direction={direction} value={before.size}
      min={Math.min(LEAST, before.size)} max={both - Math.min(LEAST, after.size)} onResize={resize}
      perPixel={(gap) => {
        const { clientWidth, clientHeight } = gap.parentElement!;
        const length = direction === 'row' ? clientWidth - gaps * gap.offsetWidth : clientHeight - gaps * gap.offsetHeight;
        return totalOf(split) / Math.max(1, length);
      }}
    />
  );
}

function LayoutGroup({ split, flexBasis }: { split: LayoutSplit; flexBasis?: string }) {
  const { children, direction } = split;
  // Between two pixels icons would blur, and words stand unevenly. The last child takes what is left.
  const basisOf = ({ size }: LayoutNode) => `round(down, (100% - ${children.length - 1} * var(--mv-gap)) * ${size / totalOf(split)}, 1px)`;
  return (
    <div className="advanced-split" style={{ flexDirection: direction, flexBasis }}>
      {children.map((child, index) => (
        <Fragment key={child.id}>
          {isLayoutFrame(child) ? <WorkspaceFrame frame={child} flexBasis={basisOf(child)} /> : <LayoutGroup split={child} flexBasis={basisOf(child)} />}
          {index < children.length - 1 && <FrameResizer split={split} index={index} />}
        </Fragment>
      ))}
    </div>
  );
}

/** A press anywhere in a frame, something dropped there, or the way there by keys, makes it the active one, and its panel the one whose keys are tried first. */
function takeFocus(event: PointerEvent | DragEvent | FocusEvent): void {
  const { frame, panel } = around(event, '[data-frame]')?.dataset ?? {};
  const { activeFrame, focusedPanel } = getState();
  if (frame && (frame !== activeFrame || panel !== focusedPanel)) set({ activeFrame: frame, focusedPanel: panel as PanelId });
}

/** The docked panels. */
export function Workspace() {
  const layout = useApp((state) => state.layout);
  const tree = useMemo(() => withBuiltPanels(layout), [layout]);
  if (!tree || isLayoutFrame(tree)) return <EmptyState icon="grid" title={t('No panels are open.')} />;
  return (
    <div
      className="advanced-workspace" onPointerDownCapture={takeFocus} onDropCapture={takeFocus}
      onFocusCapture={(event) => { if (event.target.matches(':focus-visible')) takeFocus(event); }}
    >
      <LayoutGroup split={tree} />
      <Panels shown={allFrames(tree).map(({ active }) => active)} />
    </div>
  );
}
