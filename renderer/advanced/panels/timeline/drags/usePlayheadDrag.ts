import type { PointerEvent } from 'react';
import { SNAP_PIXELS, snapFrame } from '../../../../model/timeline/snap';
import { EdgeScroll, useDrag } from '../../../../ui';
import { activeSequence } from '../../../core/store/edits';
import { getState } from '../../../core/store/store';
import { scrub } from '../../../media/transport';
import { TRACK_HEADER_WIDTH } from '../geometry';
import { Lanes } from '../scene';

/** The frame, or what it snaps to. The playhead passes over itself. */
function snapped(frame: number): number {
  const { timelineView: { scale }, prefs: { timeline: { snapPlayheadInTimelineWhenSnapIsOn } } } = getState();
  const sequence = snapPlayheadInTimelineWhenSnapIsOn && activeSequence();
  return sequence ? snapFrame(sequence, frame, SNAP_PIXELS * scale, { includePlayhead: false }) : frame;
}

/** Lets the playhead follow the pointer from a press until it is let go, while the film scrolls under it at the edges. */
export function usePlayheadDrag(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    const lanes = new Lanes(event.currentTarget);
    const { left } = event.currentTarget.getBoundingClientRect();
    const right = left + lanes.scrolled.clientWidth;
    let x = event.clientX;
    const move = () => scrub(snapped(lanes.frame(Math.max(left + TRACK_HEADER_WIDTH, Math.min(x, right)))));
    const edge = new EdgeScroll(lanes.scrolled, { x: TRACK_HEADER_WIDTH, y: 0 }, move);
    move();
    follow(event, {
      onMove(movement) {
        ({ x } = movement);
        edge.follow(movement);
        move();
      },
      onEnd: () => edge.stop(),
      isLook: true,
    });
  };
}
