import { useCallback, useState } from 'react';

/** Of an element's content box, in whole pixels. */
export interface ElementSize {
  width: number;
  height: number;
}

/** Watches the size of the element that gets the `ref`. */
export function useElementSize(): [ref: (element: HTMLElement | null) => (() => void) | undefined, size: ElementSize] {
  const [size, setSize] = useState<ElementSize>({ width: 0, height: 0 });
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
