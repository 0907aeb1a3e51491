import type { Sequence } from '../../../src/core/model/sequence';
import { allTracks, clipEnd } from '../../model/timeline/lookup';

/** Pixels within which an edge is drawn to another. */
export const SNAP_PIXELS = 8;

export interface Magnet {
  sequence: Sequence;
  playhead: number;
  /** Frames within which an edge is drawn to a point; 0 while snapping is off. */
  reach: number;
}

/**
 * What draws an edge at a frame to itself: the film's beginning, the playhead, or the nearest edge of a clip other than
 * those named by `except`. Of two at the same distance the one named first.
 */
export function snapPoint({ sequence, playhead, reach }: Magnet, frame: number, except: readonly string[] = []): number | undefined {
  let nearest: number | undefined;
  let closest = reach;
  const consider = (point: number) => {
    const distance = Math.abs(point - frame);
    if (distance < closest) [nearest, closest] = [point, distance];
  };
  consider(0);
  consider(playhead);
  for (const { clips } of allTracks(sequence)) {
    for (const clip of clips) {
      if (except.includes(clip.id)) continue;
      consider(clip.start);
      consider(clipEnd(clip));
    }
  }
  return nearest;
}
