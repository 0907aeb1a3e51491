import type { Sequence } from '../../../src/core/model/sequence';
import { editPointsOf } from './editPoints';
import { allClips, nearestTo } from './lookup';
import { forReading } from './reading';

/** Pixels within which an edge is drawn to another. */
export const SNAP_PIXELS = 8;

export interface SnapOptions {
  /** Clips whose edges don't attract: those being dragged. */
  ignoreClipIds?: Iterable<string>;
  includePlayhead?: boolean;
  /** Leaves out frames, such as the one that an edge comes from: it could hardly leave that. */
  attracts?: (frame: number) => boolean;
}

/** The edit points of all clips, but for those that are named. */
export function clipEdges(sequence: Sequence, except: Iterable<string> = []): number[] {
  const ignored = new Set(except);
  return allClips(sequence).flatMap((clip) => (ignored.has(clip.id) ? [] : editPointsOf(clip)));
}

/** The nearest edge, marker or mark within the threshold, in frames. */
export function snapPoint(sequence: Sequence, frame: number, threshold: number, { ignoreClipIds, includePlayhead = true, attracts = () => true }: SnapOptions = {}): number | undefined {
  if (!sequence.snap) return undefined;
  const plain = forReading(sequence);
  const marks = [plain.inPoint, plain.outPoint, includePlayhead ? plain.playhead : undefined].flatMap((mark) => mark ?? []);
  const points = [0, ...clipEdges(plain, ignoreClipIds), ...plain.markers.map(({ start }) => start), ...marks];
  const nearest = nearestTo(frame, points.filter(attracts));
  return nearest !== undefined && Math.abs(nearest - frame) <= threshold ? nearest : undefined;
}

/** The point within reach to which a frame snaps, else the frame itself. */
export const snapFrame = (sequence: Sequence, frame: number, threshold: number, options?: SnapOptions): number =>
  snapPoint(sequence, frame, threshold, options) ?? frame;
