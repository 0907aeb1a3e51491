/** Where a sound lies on the sequence, in samples from the sequence's start. */
export interface EnvelopePlace {
  start: number;
  samplesPerFrame: number;
}

/**
 * Multiplies a sound by a gain that moves in a straight line from one frame's value to the next. The first value
 * belongs to the frame at which the sound begins, and there is one more than the sound has frames.
 */
export function applyEnvelope(
  samples: Float32Array,
  values: Float32Array,
  { start, samplesPerFrame }: EnvelopePlace,
  gainOf: (value: number) => number = (value) => value,
): void {
  const firstFrame = Math.round(start / samplesPerFrame);
  const sampleAt = (frame: number) => Math.round((firstFrame + frame) * samplesPerFrame) - start;
  let from = gainOf(values[0] ?? 1);
  for (let frame = 0; frame + 1 < values.length; frame++) {
    const to = gainOf(values[frame + 1]!);
    const [first, next] = [sampleAt(frame), sampleAt(frame + 1)];
    const end = Math.min(samples.length, next);
    if (from !== 1 || to !== 1) {
      const step = (to - from) / (next - first);
      for (let i = Math.max(0, first); i < end; i++) samples[i]! *= from + step * (i - first);
    }
    from = to;
  }
}
