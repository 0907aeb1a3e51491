import { useCallback, useState } from 'react';

/** Of an element's content box, in whole pixels. */
export interface ElementSize {
  width: number;
  height: number;
}

/** Watches the size of the element that gets the `ref`. `first`: what it is taken for until it was looked at. */
export function useElementSize(first: ElementSize = { width: 0, height: 0 }): [ref: (element: HTMLElement | null) => (() => void) | undefined, size: ElementSize] {
  const [size, setSize] = useState(first);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined;
    const watcher = new ResizeObserver(([entry]) => {
      if (!entry) return;
      const [width, height] = [Math.round(entry.contentRect.width), Math.round(entry.contentRect.height)];
      setSize((before) => (before.width === width && before.height === height ? before : { width, height }));
    });
    watcher.observe(element);
    return () => watcher.disconnect();
  }, []);
  return [ref, size];
}
