import type { PointerEvent } from 'react';
import { scrubTo, stopPlayback } from '../player/transport';
import { useDrag } from '../player/useDrag';
import { EdgeScroll } from './edgeScroll';
import type { Point } from './scene';
import { placeAt, presentScene } from './scene';

/** Lets the playhead follow the pointer from a press until it is let go. */
export function useScrub(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    if (event.button !== 0) return;
    const area = event.currentTarget;
    let point: Point = { x: event.clientX, y: event.clientY };
    const scrub = () => {
      const scene = presentScene();
      if (scene) scrubTo(placeAt(scene, area, point).frame);
    };
    const edge = new EdgeScroll(area, scrub);
    stopPlayback();
    scrub();
    follow(event, {
      onMove: (movement) => {
        point = movement;
        edge.follow(point);
        scrub();
      },
      onEnd: () => edge.stop(),
    });
  };
}
