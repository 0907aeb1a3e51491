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

/** How far each part of a panel was scrolled last. Out of the page, an element forgets it. */
const scrolled = new WeakMap<Element, ScrollToOptions>();

function noteScroll({ target }: Event): void {
  if (target instanceof Element) scrolled.set(target, { top: target.scrollTop, left: target.scrollLeft });
}

/**
 * Scrolls the parts of a panel to where they were last. Those who draw by that hear of it in any case: in a larger place there may be less
 * to scroll.
 */
function scrollBack(panel: HTMLElement): void {
  for (const part of panel.querySelectorAll('*')) {
    const place = scrolled.get(part);
    if (!place) continue;
    part.scrollTo({ ...place, behavior: 'instant' });
    part.dispatchEvent(new Event('scroll'));
  }
}

function elementOf(panel: PanelId): HTMLElement {
  let element = elements.get(panel);
  if (!element) {
    element = document.createElement('div');
    element.className = 'advanced-panel';
    element.addEventListener('scroll', noteScroll, { capture: true, passive: true });
    elements.set(panel, element);
  }
  return element;
}

/** Where a frame shows its panel. */
export function PanelPlace({ panel }: { panel: PanelId }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = elementOf(panel);
    place.current?.replaceChildren(element);
    scrollBack(element);
  }, [panel]);
  return <div ref={place} className="advanced-frame__panel" />;
}

/** Draws the panels into their elements. It comes after the frames, so that panels measure themselves in place. */
export function Panels({ shown }: { shown: readonly PanelId[] }) {
  return shown.map((panel) => {
    const View = panelRegistry.get(panel)!;
    return createPortal(<PanelGuard><View panel={panel} /></PanelGuard>, elementOf(panel), panel);
  });
}
