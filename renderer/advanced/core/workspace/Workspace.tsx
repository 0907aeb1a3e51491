import { createElement } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { EmptyState, Tabs } from '../../../ui';
import { panelRegistry } from '../registry/panels';
import { set, getState } from '../store/store';
import { useApp } from '../store/useApp';
import type { LayoutFrame, LayoutNode, LayoutSplit } from './layout';
import { isLayoutFrame } from './layout';
import type { PanelId } from './panels';
import { PANEL_TITLES } from './panels';

/** The tree without panels that nobody has built, and without frames that hold no others. */
function withBuiltPanels(node: LayoutNode): LayoutNode | null {
  if (isLayoutFrame(node)) {
    const panels = node.panels.filter((panel) => panelRegistry.get(panel));
    return panels.length > 0 ? { ...node, panels, active: panels.includes(node.active) ? node.active : panels[0]! } : null;
  }
  const children = node.children.flatMap((child) => withBuiltPanels(child) ?? []);
  return children.length > 0 ? { ...node, children } : null;
}

function showPanel(frameId: string, active: PanelId): void {
  const changed = (node: LayoutNode): LayoutNode => {
    if (isLayoutFrame(node)) return node.id === frameId ? { ...node, active } : node;
    return { ...node, children: node.children.map(changed) };
  };
  set({ layout: changed(getState().layout) as LayoutSplit, activeFrame: frameId, focusedPanel: active });
}

function Frame({ frame }: { frame: LayoutFrame }) {
  const { id, panels, active, size } = frame;
  return (
    <section
      className="mv-panel advanced-frame" style={{ flexGrow: size }} aria-label={PANEL_TITLES[active]}
      onPointerDownCapture={() => set({ activeFrame: id, focusedPanel: active })}
    >
      <Tabs
        label={t('Panels')} tabs={panels.map((panel) => ({ id: panel, label: PANEL_TITLES[panel] }))} current={active}
        onSelect={(panel) => showPanel(id, panel as PanelId)}
      />
      <div className="advanced-frame__panel">{createElement(panelRegistry.get(active)!, { key: active, panel: active })}</div>
    </section>
  );
}

function Split({ split: { direction, children, size } }: { split: LayoutSplit }) {
  return (
    <div className="advanced-split" style={{ flexDirection: direction, flexGrow: size, flexBasis: 0 }}>
      {children.map((child) => (isLayoutFrame(child) ? <Frame key={child.id} frame={child} /> : <Split key={child.id} split={child} />))}
    </div>
  );
}

/** The docked panels. */
export function Workspace() {
  const tree = withBuiltPanels(useApp((state) => state.layout));
  if (!tree || isLayoutFrame(tree)) return <EmptyState icon="grid" title={t('No panels are open.')} />;
  return <Split split={tree} />;
}
