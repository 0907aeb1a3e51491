/** White noise between -level and level, the same for every run. */
export function noise(length: number, level = 0.5, seed = 1): Float32Array {
  let state = seed;
  return Float32Array.from({ length }, () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return (state / 2 ** 31 - 1) * level;
  });
}

export function sine(length: number, hz: number, level = 0.5, sampleRate = 48_000): Float32Array {
  return Float32Array.from({ length }, (_, i) => level * Math.sin(2 * Math.PI * hz * i / sampleRate));
}

/** A single full sample, the rest silent: what comes out of a filter is its impulse response. */
export function impulse(length: number, at = 0): Float32Array {
  const samples = new Float32Array(length);
  samples[at] = 1;
  return samples;
}

/** The largest difference between two sounds, over the samples from `from` up to `to`. */
export function difference(a: Float32Array, b: Float32Array, from = 0, to = Math.max(a.length, b.length)): number {
  let most = 0;
  for (let i = from; i < to; i++) {
    const gap = Math.abs((a[i] ?? 0) - (b[i] ?? 0));
    if (!(gap <= most)) most = gap;
  }
  return most;
}
