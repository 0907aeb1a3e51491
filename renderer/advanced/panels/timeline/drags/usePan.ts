/*
 * Scrolls the lanes with a drag: distances count from the press, so they are taken from the scroll
 * position noted there, not from the present one.
 */
import type { PointerEvent } from 'react';
import { useDrag } from '../../../../ui';
import { Lanes } from '../scene';

/** Moves the lanes with the hand. */
export function usePan(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    const { scrolled } = new Lanes(event.currentTarget);
    const { scrollLeft, scrollTop } = scrolled;
    follow(event, {
      onMove: ({ dx, dy }) => scrolled.scrollBy(scrollLeft - dx - scrolled.scrollLeft, scrollTop - dy - scrolled.scrollTop),
      onEnd: () => undefined,
    });
  };
}
