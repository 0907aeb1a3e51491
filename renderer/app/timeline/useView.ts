import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { RefObject } from 'react';
import { flushSync } from 'react-dom';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { simpleStore } from '../store/simpleStore';
import { LANE_HEAD_WIDTH, zoomBy } from './zoom';

/** The part of the timeline that is drawn: what is in sight, and some more on each side. Pixels. */
export interface View {
  /** Room for the lanes, without their names. */
  width: number;
  /** Of the whole scroll area. */
  height: number;
  /** Along the film. */
  from: number;
  to: number;
  /** The left edge of what is in sight lies between this and a step further. */
  edge: number;
  /** From the first lane's upper edge. */
  top: number;
  bottom: number;
}

/** The view moves in steps, so that scrolling rarely draws anew. Pixels. */
export const STEP = 256;
const UNSEEN_WIDTH = 900 - LANE_HEAD_WIDTH;
const UNSEEN: View = { width: UNSEEN_WIDTH, height: 232, from: 0, to: UNSEEN_WIDTH + STEP, edge: 0, top: 0, bottom: 232 + STEP };
/** A notch of the mouse wheel, in pixels of scrolling; touchpads send less at a time. */
const NOTCH = 25;
const ZOOM_PER_NOTCH = 1.25;

function viewOf({ clientWidth, clientHeight, scrollLeft, scrollTop }: HTMLElement): View {
  const width = Math.max(0, clientWidth - LANE_HEAD_WIDTH);
  const before = (place: number) => Math.max(0, (Math.floor(place / STEP) - 1) * STEP);
  const after = (place: number) => (Math.ceil(place / STEP) + 1) * STEP;
  return {
    width, height: clientHeight, from: before(scrollLeft), to: after(scrollLeft + width), edge: Math.floor(scrollLeft / STEP) * STEP,
    top: before(scrollTop), bottom: after(scrollTop + clientHeight),
  };
}

const isSame = (one: View, other: View): boolean =>
  (Object.keys(one) as (keyof View)[]).every((key) => one[key] === other[key]);

/** Where the area has to scroll so that a zoom leaves in its place what a person looks at. */
function scrollAfterZoom(before: { left: number; zoom: number }, zoom: number, room: number, pointer: number | undefined): number {
  const { project, playhead } = simpleStore.get();
  if (!project) return 0;
  const sequence = seqOf(project);
  const { num, den } = sequence.settings.timebase;
  if (filmLength(sequence) * den / num * zoom <= room) return 0;
  const head = playhead * den / num * before.zoom - before.left;
  const still = pointer ?? (head >= 0 && head <= room ? head : room / 2);
  return (before.left + still) / before.zoom * zoom - still;
}

/** Follows how far the timeline is scrolled, and keeps the place when it is zoomed. Scrolls and zooms with the wheel. */
export function useView(area: RefObject<HTMLElement | null>, zoom: number): View {
  const [view, setView] = useState(UNSEEN);
  const shown = useRef({ left: 0, zoom });
  /** Where the wheel zooms, in pixels from the lanes' left edge. */
  const pointer = useRef<number>(undefined);

  const look = useCallback(() => {
    const element = area.current;
    if (!element) return;
    shown.current.left = element.scrollLeft;
    const next = viewOf(element);
    setView((now) => (isSame(now, next) ? now : next));
  }, [area]);

  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return undefined;
    const turn = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey, metaKey, shiftKey, clientX } = event;
      if (ctrlKey || metaKey) {
        event.preventDefault();
        pointer.current = Math.max(0, clientX - element.getBoundingClientRect().left - LANE_HEAD_WIDTH);
        zoomBy(ZOOM_PER_NOTCH ** Math.max(-1, Math.min(1, -deltaY / NOTCH)));
        if (simpleStore.get().zoom === shown.current.zoom) pointer.current = undefined;
      } else if (!shiftKey && !deltaX && element.scrollHeight <= element.clientHeight) {
        // With all lanes in sight, the wheel goes along the film.
        event.preventDefault();
        element.scrollLeft += deltaY;
      }
    };
    // In this frame: whatever comes into sight would be missing in it.
    const lookNow = () => flushSync(look);
    const watcher = new ResizeObserver(lookNow);
    watcher.observe(element);
    element.addEventListener('scroll', lookNow, { passive: true });
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      watcher.disconnect();
      element.removeEventListener('scroll', lookNow);
      element.removeEventListener('wheel', turn);
    };
  }, [area, look]);

  useLayoutEffect(() => {
    const element = area.current;
    if (!element || shown.current.zoom === zoom) return;
    element.scrollTo({ left: scrollAfterZoom(shown.current, zoom, element.clientWidth - LANE_HEAD_WIDTH, pointer.current) });
    shown.current.zoom = zoom;
    pointer.current = undefined;
    look();
  }, [area, zoom, look]);
  return view;
}
