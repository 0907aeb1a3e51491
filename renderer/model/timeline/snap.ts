import type { Sequence } from '../../../src/core/model/sequence';
import { allTracks, clipEnd } from './lookup';
import { forReading } from './reading';

export interface SnapOptions {
  /** Clips whose edges don't attract: those being dragged. */
  ignoreClipIds?: readonly string[];
  includePlayhead?: boolean;
}

/** The nearest edge, marker or mark within the threshold, in frames. */
export function snapPoint(sequence: Sequence, frame: number, threshold: number, options: SnapOptions = {}): number | undefined {
  if (!sequence.snap) return undefined;
  const plain = forReading(sequence);
  const ignored = new Set(options.ignoreClipIds);
  let nearest = 0;
  const attract = (candidate: number) => {
    if (Math.abs(candidate - frame) < Math.abs(nearest - frame)) nearest = candidate;
  };
  for (const track of allTracks(plain)) {
    for (const clip of track.clips) {
      if (ignored.has(clip.id)) continue;
      attract(clip.start);
      attract(clipEnd(clip));
    }
  }
  for (const marker of plain.markers) attract(marker.start);
  if (plain.inPoint != null) attract(plain.inPoint);
  if (plain.outPoint != null) attract(plain.outPoint);
  if (options.includePlayhead !== false) attract(plain.playhead);
  return Math.abs(nearest - frame) <= threshold ? nearest : undefined;
}

/** The same, else the frame itself. */
export const snapFrame = (sequence: Sequence, frame: number, threshold: number, options?: SnapOptions): number =>
  snapPoint(sequence, frame, threshold, options) ?? frame;
