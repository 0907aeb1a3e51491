import { useEffect, useRef, useState } from 'react';
import type { RefObject } from 'react';
import { flushSync } from 'react-dom';

export interface Measured {
  width: number;
  /** Stays in the row whatever happens. */
  keep: boolean;
}

/**
 * Which things of a row don't fit into `room` pixels and leave it, the last ones first. Once something leaves, the
 * button that holds it needs `more` pixels.
 */
export function leaving(things: readonly Measured[], gap: number, room: number, more: number): boolean[] {
  const total = things.reduce((sum, { width }) => sum + width + gap, -gap);
  if (total <= room) return things.map(() => false);
  let left = room - more - things.reduce((sum, { width, keep }) => sum + (keep ? width + gap : 0), 0);
  let full = false;
  return things.map(({ width, keep }) => {
    if (keep) return false;
    left -= width + gap;
    full ||= left < 0;
    return full;
  });
}

/**
 * Watches a row whose last child is the button for what leaves it. Things that left stay in the page, out of sight, so
 * that their width is known. A child with `data-keep` never leaves, one with `data-flexible` needs no room. Before the
 * first thing leaves, the row gets `data-wordless`. `content` is any text that changes when the widths of things may.
 */
export function useLeaving(row: RefObject<HTMLElement | null>, content: string): readonly boolean[] {
  const [gone, setGone] = useState<readonly boolean[]>([]);
  const latest = useRef('');
  useEffect(() => {
    const element = row.current;
    if (!element) return undefined;
    const look = () => {
      const next = measure(element);
      if (next.join() === latest.current) return;
      latest.current = next.join();
      // Before the window is painted: nobody sees the row overflow.
      flushSync(() => setGone(next));
    };
    const watcher = new ResizeObserver(look);
    // This alone also measures at once.
    watcher.observe(element);
    // Things grow with the size of all texts. What then leaves would change their sizes while they are watched.
    let next = 0;
    const things = new ResizeObserver(() => {
      cancelAnimationFrame(next);
      next = requestAnimationFrame(look);
    });
    for (const thing of element.children) things.observe(thing);
    document.fonts.addEventListener('loadingdone', look);
    return () => {
      watcher.disconnect();
      things.disconnect();
      cancelAnimationFrame(next);
      document.fonts.removeEventListener('loadingdone', look);
    };
  }, [row, content]);
  return gone;
}

function measure(row: HTMLElement): boolean[] {
  row.removeAttribute('data-wordless');
  const roomy = leavingNow(row);
  if (!roomy.includes(true)) return roomy;
  row.setAttribute('data-wordless', '');
  return leavingNow(row);
}

function leavingNow(row: HTMLElement): boolean[] {
  const style = getComputedStyle(row);
  const children = [...row.children] as HTMLElement[];
  const more = children.pop()?.offsetWidth ?? 0;
  const gap = Number.parseFloat(style.columnGap) || 0;
  const room = row.clientWidth - Number.parseFloat(style.paddingLeft) - Number.parseFloat(style.paddingRight);
  const things = children.map(({ dataset, offsetWidth }) => ({
    width: 'flexible' in dataset ? 0 : offsetWidth, keep: 'keep' in dataset,
  }));
  return leaving(things, gap, room, more);
}
