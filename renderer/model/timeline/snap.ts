import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { allClips, clipEnd, nearestTo } from './lookup';
import { cameraParts } from './multicamSound';
import { forReading } from './reading';

/** Pixels within which an edge is drawn to another. */
export const SNAP_PIXELS = 8;

export interface SnapOptions {
  /** Clips whose edges don't attract: those being dragged. */
  ignoreClipIds?: Iterable<string>;
  includePlayhead?: boolean;
}

/** Where a clip begins, shows another camera, and ends: there a person sees cuts. */
export const cutsIn = (clip: Clip): number[] => [...cameraParts(clip).map(({ start }) => start), clipEnd(clip)];

/** The same of all clips but those that are named. */
export function clipEdges(sequence: Sequence, except: Iterable<string> = []): number[] {
  const ignored = new Set(except);
  return allClips(sequence).flatMap((clip) => (ignored.has(clip.id) ? [] : cutsIn(clip)));
}

/** The nearest edge, marker or mark within the threshold, in frames. */
export function snapPoint(sequence: Sequence, frame: number, threshold: number, { ignoreClipIds, includePlayhead = true }: SnapOptions = {}): number | undefined {
  if (!sequence.snap) return undefined;
  const plain = forReading(sequence);
  const marks = [plain.inPoint, plain.outPoint, includePlayhead ? plain.playhead : undefined].flatMap((mark) => mark ?? []);
  const nearest = nearestTo(frame, [0, ...clipEdges(plain, ignoreClipIds), ...plain.markers.map(({ start }) => start), ...marks])!;
  return Math.abs(nearest - frame) <= threshold ? nearest : undefined;
}

/** The same, else the frame itself. */
export const snapFrame = (sequence: Sequence, frame: number, threshold: number, options?: SnapOptions): number =>
  snapPoint(sequence, frame, threshold, options) ?? frame;
