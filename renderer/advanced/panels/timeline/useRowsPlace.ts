import { useCallback, useLayoutEffect, useRef } from 'react';
import type { RefObject, UIEvent } from 'react';
import { stage } from './stage';

/**
 * Follows how far the rows are scrolled down. A panel that has room for more of them, such as a maximised one, lets them slide down:
 * as soon as it is small again, they are where they were.
 */
export function useRowsPlace(scroller: RefObject<HTMLElement | null>, height: number): (event: UIEvent<HTMLElement>) => void {
  const wanted = useRef(0);
  useLayoutEffect(() => {
    const rows = scroller.current;
    if (rows && wanted.current > rows.scrollTop) rows.scrollTo({ top: wanted.current });
  }, [scroller, height]);
  return useCallback(({ currentTarget: { scrollTop: top, scrollHeight, clientHeight } }) => {
    // Nobody gets to the end by scrolling up.
    const { top: before } = stage.get();
    const hasSlid = top < before && top + clientHeight >= scrollHeight - 1;
    wanted.current = hasSlid ? Math.max(wanted.current, before) : top;
    stage.set({ top });
  }, []);
}
