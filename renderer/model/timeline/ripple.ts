import type { Track } from '../../../src/core/model/sequence';
import { shiftTrack } from './cutting';
import { roomAt } from './gaps';

/** What moves in a ripple: the clips of a track that start at or after a frame. */
export interface RippleFrom {
  track: Track;
  frame: number;
}

/**
 * Moves clips on several tracks by one common amount, so that they stay in step. A move to the left ends where the
 * first of them meets an earlier clip. Answers how far they went.
 */
export function rippleTracks(starts: readonly RippleFrom[], delta: number): number {
  const moved = delta < 0 ? -Math.min(-delta, ...starts.map(({ track, frame }) => roomAt(track, frame))) : delta;
  if (moved === 0) return 0;
  for (const { track, frame } of starts) shiftTrack(track, frame, moved);
  return moved;
}
