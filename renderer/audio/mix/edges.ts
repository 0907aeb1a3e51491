import type { ClipEdge } from '../types';

/** Seconds in which a clip comes in or goes out: too short to be heard, long enough not to click. */
const EDGE_SECONDS = 0.002;

/** Samples in which a clip comes in or goes out. */
export const edgeLength = (sampleRate: number): number => Math.round(EDGE_SECONDS * sampleRate);

/** Whether an edge is heard in a part of so many samples. */
export const reachesInto = ({ at, side }: ClipEdge, length: number, sampleRate: number): boolean =>
  (side === 'start' ? at > -edgeLength(sampleRate) && at < length : at > 0 && at - edgeLength(sampleRate) < length);

/**
 * Leads a clip's part from the gain at the clip's beginning to its own level, or from there to the gain at its end. Where
 * the edge lies outside the part, only what reaches into it. `source`: the part before it was given that level.
 */
export function applyEdge(samples: Float32Array, { at, gain, side }: ClipEdge, sampleRate: number, source = samples): void {
  const length = edgeLength(sampleRate);
  const [from, to] = side === 'start' ? [at, at + length] : [at - length, at];
  for (let i = Math.max(0, from); i < Math.min(samples.length, to); i++) {
    // Without a corner at either end.
    const share = Math.sin((side === 'start' ? i - at : at - 1 - i) / length * Math.PI / 2) ** 2;
    samples[i] = samples[i]! * share + source[i]! * gain * (1 - share);
  }
}
