import type { PointerEvent } from 'react';
import { EdgeScroll, useDrag } from '../../ui';
import { scrubTo, stopPlayback } from '../player/transport';
import type { Point } from './scene';
import { placeAt, presentScene, STILL } from './scene';
import { LANE_HEAD_WIDTH } from './zoom';

/** Beyond an edge of the lanes the playhead waits there, while the film scrolls under it. */
function withinLanes(area: HTMLElement, x: number): number {
  const { left } = area.getBoundingClientRect();
  return Math.max(left + LANE_HEAD_WIDTH, Math.min(x, left + area.clientWidth));
}

/** Lets the playhead follow the pointer from a press until it is let go. */
export function useScrub(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    if (event.button !== 0) return;
    const area = event.currentTarget;
    let point: Point = { x: event.clientX, y: event.clientY };
    const scrub = () => {
      const scene = presentScene();
      if (scene) scrubTo(placeAt(scene, area, { ...point, x: withinLanes(area, point.x) }).frame);
    };
    const edge = new EdgeScroll(area, STILL, scrub);
    stopPlayback();
    scrub();
    follow(event, {
      onMove: (movement) => {
        point = movement;
        edge.follow(movement);
        scrub();
      },
      onEnd: () => edge.stop(),
      isLook: true,
    });
  };
}
