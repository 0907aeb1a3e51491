import { useCallback } from 'react';
import type { RefObject } from 'react';
import { getState } from '../../core/store/store';
import { restStrips } from './picture/stripSprites';
import { Lanes } from './scene';
import { scrollTo, zoomBy } from './view';

const ZOOM = 1.15;
/** A notch of a wheel that counts lines, in pixels. */
const LINE = 40;

/** Zooms and scrolls with the wheel over the element that gets the `ref`. React's own listeners couldn't keep the page from zooming. */
export function useWheel(rows: RefObject<HTMLElement | null>): (area: HTMLElement | null) => (() => void) | undefined {
  return useCallback((area: HTMLElement | null) => {
    if (!area) return undefined;
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      restStrips();
      const { ctrlKey, metaKey, shiftKey, deltaMode, target } = event;
      const unit = deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : LINE;
      const [across, down] = [event.deltaX * unit, event.deltaY * unit];
      if (ctrlKey || metaKey) {
        if (down) zoomBy(down > 0 ? ZOOM : 1 / ZOOM, Math.max(0, new Lanes(area).place({ x: event.clientX, y: event.clientY }).x));
        return;
      }
      const isOnHeader = target instanceof Element && target.closest('.tracks-headers') !== null;
      const isAlong = shiftKey || (getState().prefs.general.timelineMouseScrolling === 'horizontal' && !isOnHeader);
      scrollTo(getState().timelineView.scroll + across + (isAlong ? down : 0));
      // By hand, so that names and clips move in the same frame.
      if (!isAlong) rows.current?.scrollBy(0, down);
    };
    area.addEventListener('wheel', turn, { passive: false });
    return () => area.removeEventListener('wheel', turn);
  }, [rows]);
}
