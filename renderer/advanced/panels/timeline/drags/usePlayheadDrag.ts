import type { PointerEvent } from 'react';
import { EdgeScroll, useDrag } from '../../../../ui';
import { scrub } from '../../../media/transport';
import { TRACK_HEADER_WIDTH } from '../geometry';
import { Lanes } from '../scene';

/** Lets the playhead follow the pointer from a press until it is let go, while the film scrolls under it at the edges. */
export function usePlayheadDrag(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    const lanes = new Lanes(event.currentTarget);
    const { left } = event.currentTarget.getBoundingClientRect();
    const right = left + lanes.scrolled.clientWidth;
    let x = event.clientX;
    const move = () => scrub(lanes.frame(Math.max(left + TRACK_HEADER_WIDTH, Math.min(x, right))));
    const edge = new EdgeScroll(lanes.scrolled, { x: TRACK_HEADER_WIDTH, y: 0 }, move);
    move();
    follow(event, {
      onMove(movement) {
        ({ x } = movement);
        edge.follow(movement);
        move();
      },
      onEnd: () => edge.stop(),
    });
  };
}
