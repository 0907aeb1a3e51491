import { useCallback, useState } from 'react';
import { flushSync } from 'react-dom';

/** Columns from `first` up to `end`, which doesn't belong to them. The names before them are always there. */
export interface ColumnsInSight {
  first: number;
  end: number;
}

/** Which columns of a table that scrolls sideways are in sight, and whether it has (`data-aside`). The row of its headings gets the `ref`. */
export function useColumnsInSight(count: number): [ref: (headings: HTMLElement | null) => (() => void) | undefined, inSight: ColumnsInSight] {
  const [inSight, setInSight] = useState<ColumnsInSight>({ first: 0, end: count });
  const ref = useCallback((headings: HTMLElement | null) => {
    const scroller = headings?.closest('.data-table');
    if (!headings || !scroller) return undefined;
    let lookedAt = NaN;
    const look = () => {
      const { left, right } = scroller.getBoundingClientRect();
      const isSeen = [...headings.children].map((heading) => heading.getBoundingClientRect()).map((place) => place.right > left && place.left < right);
      const [first, end] = [Math.max(1, isSeen.indexOf(true, 1)), isSeen.lastIndexOf(true) + 1];
      lookedAt = scroller.scrollLeft;
      scroller.toggleAttribute('data-aside', lookedAt !== 0);
      setInSight((last) => (last.first === first && last.end === end ? last : { first, end }));
    };
    // In this frame, as the rows.
    const scroll = () => { if (scroller.scrollLeft !== lookedAt) flushSync(look); };
    const watcher = new ResizeObserver(look);
    watcher.observe(scroller);
    scroller.addEventListener('scroll', scroll, { passive: true });
    return () => {
      watcher.disconnect();
      scroller.removeEventListener('scroll', scroll);
    };
  }, []);
  return [ref, inSight];
}
