import { useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { panelRegistry } from '../registry/panels';
import { PanelGuard } from './PanelGuard';
import type { PanelId } from './panels';

/**
 * What a panel shows lives in an element of its own, which moves from frame to frame. So a monitor keeps its picture, and a list
 * its place, when panels are docked anew.
 */
const elements = new Map<PanelId, HTMLElement>();

function elementOf(panel: PanelId): HTMLElement {
  let element = elements.get(panel);
  if (!element) {
    element = document.createElement('div');
    element.className = 'advanced-panel';
    elements.set(panel, element);
  }
  return element;
}

/** Where a frame shows its panel. */
export function PanelPlace({ panel }: { panel: PanelId }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => place.current?.replaceChildren(elementOf(panel)), [panel]);
  return <div ref={place} className="advanced-frame__panel" />;
}

/** Draws the panels into their elements. It comes after the frames, so that panels measure themselves in place. */
export function Panels({ shown }: { shown: readonly PanelId[] }) {
  return shown.map((panel) => {
    const View = panelRegistry.get(panel)!;
    return createPortal(<PanelGuard><View panel={panel} /></PanelGuard>, elementOf(panel), panel);
  });
}
