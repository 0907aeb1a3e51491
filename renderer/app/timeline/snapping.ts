import type { Sequence } from '../../../src/core/model/sequence';
import { nearestTo } from '../../model/timeline/lookup';
import { clipEdges } from '../../model/timeline/snap';

export interface Magnet {
  sequence: Sequence;
  playhead: number;
  /** Frames within which an edge is drawn to a point; 0 while snapping is off. */
  reach: number;
}

/**
 * What draws an edge at a frame to itself: the film's beginning, the playhead, or the nearest of the clips' `edges`. Of two at the same
 * distance the one named first.
 */
export function snapPoint({ sequence, playhead, reach }: Magnet, frame: number, edges = clipEdges(sequence)): number | undefined {
  const nearest = nearestTo(frame, [0, playhead, ...edges])!;
  return Math.abs(nearest - frame) < reach ? nearest : undefined;
}
