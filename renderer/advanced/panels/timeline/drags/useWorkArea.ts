import type { PointerEvent } from 'react';
import { useDrag } from '../../../../ui';
import { activeSequence, touchProject } from '../../../core/store/edits';
import { getState } from '../../../core/store/store';
import { placeOf } from '../geometry';
import { Lanes } from '../scene';

/** Pixels inside the work area's ends in which a press moves that end alone. */
const END = 6;

/** The work area as a hand leaves it that went so many frames: always at least one frame long, from frame 0 on. */
export function movedWorkArea([start, end]: readonly [number, number], part: 'start' | 'end' | 'both', frames: number): [start: number, end: number] {
  if (part === 'start') return [Math.max(0, Math.min(end - 1, start + frames)), end];
  if (part === 'end') return [start, Math.max(start + 1, end + frames)];
  const shift = Math.max(-start, frames);
  return [start + shift, end + shift];
}

/** Lets the work area and its ends be moved on the ruler. */
export function useWorkArea(): (event: PointerEvent<HTMLElement>) => void {
  const follow = useDrag();
  return (event) => {
    const { workAreaStart: start, workAreaEnd: end } = activeSequence() ?? {};
    if (start === undefined || end === undefined) return;
    const lanes = new Lanes(event.currentTarget);
    const { timelineView } = getState();
    const { x } = lanes.place({ x: event.clientX, y: event.clientY });
    const part = x - placeOf(timelineView, start) < END ? 'start' : placeOf(timelineView, end) - x < END ? 'end' : 'both';
    const pressedAt = lanes.frame(event.clientX);
    const set = (area: readonly [number, number]) => touchProject((_, sequence) => {
      if (sequence) [sequence.workAreaStart, sequence.workAreaEnd] = area;
    });
    follow(event, {
      onMove: (movement) => set(movedWorkArea([start, end], part, lanes.frame(movement.x) - pressedAt)),
      onEnd: (movement) => { if (!movement) set([start, end]); },
    });
  };
}
