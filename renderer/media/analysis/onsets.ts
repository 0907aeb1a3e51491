import { fft, hannWindow } from '../../audio/kernels/fft';

/** How much louder a recording gets, `rate` times a second, around 0 and with a root mean square of 1. */
export function onsetEnvelope(samples: Float32Array, sampleRate: number, rate = 200): Float64Array {
  const hop = Math.max(1, Math.round(sampleRate / rate));
  const count = Math.floor(samples.length / hop);
  const onsets = new Float64Array(count);
  let before = 0;
  for (let t = 0; t < count; t++) {
    let level = 0;
    for (let i = t * hop; i < (t + 1) * hop; i++) level += Math.abs(samples[i]!);
    level /= hop;
    if (t > 0) onsets[t] = Math.max(0, level - before);
    before = level;
  }
  return evened(onsets);
}

/** Values around 0 with a root mean square of 1. */
export function evened(values: Float64Array): Float64Array {
  const count = Math.max(1, values.length);
  const mean = values.reduce((sum, value) => sum + value, 0) / count;
  const strength = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / count) || 1;
  return values.map((value) => (value - mean) / strength);
}

/** Samples. */
export const WINDOW = 1024;
/** Drums and basses, voices and instruments, cymbals; in Hz. */
const BANDS = [[30, 150], [150, 2500], [2500, 9000]] as const;

/**
 * How much louder each band gets, `rate` times a second. Value t belongs to the `size` samples that begin t / rate seconds
 * into the recording.
 */
export function bandOnsets(samples: Float32Array, sampleRate: number, rate: number, size: number, bands: readonly (readonly [low: number, high: number])[]): Float64Array[] {
  const hop = Math.round(sampleRate / rate);
  const count = Math.max(0, Math.floor((samples.length - size) / hop));
  const bins = bands.map(([low, high]) => {
    const from = Math.floor(low * size / sampleRate);
    return [from, Math.min(size / 2, Math.max(1, Math.floor(high * size / sampleRate)))] as const;
  });
  const bell = hannWindow(size);
  const [real, imaginary] = [new Float64Array(size), new Float64Array(size)];
  const before = bands.map(() => 0);
  const onsets = bands.map(() => new Float64Array(count));
  for (let t = 0; t < count; t++) {
    for (let k = 0; k < size; k++) real[k] = samples[t * hop + k]! * bell[k]!;
    imaginary.fill(0);
    fft(real, imaginary);
    for (const [band, [from, to]] of bins.entries()) {
      let energy = 0;
      for (let bin = from; bin < to; bin++) energy += real[bin]! ** 2 + imaginary[bin]! ** 2;
      const loudness = Math.log1p(energy);
      onsets[band]![t] = Math.max(0, loudness - before[band]!);
      before[band] = loudness;
    }
  }
  return onsets;
}

/** How much new sound begins, in three bands that count alike. Slow changes are taken away. */
export function onsetStrength(samples: Float32Array, sampleRate: number, rate = 100): Float64Array {
  const [first, ...others] = bandOnsets(samples, sampleRate, rate, WINDOW, BANDS);
  const strength = first!.map((onset, t) => others.reduce((sum, band) => sum + band[t]!, onset));
  return aboveSurroundings(strength, Math.round(rate / 2));
}

/** What each value has over the mean of those up to `reach` places before and after it. */
function aboveSurroundings(values: Float64Array, reach: number): Float64Array {
  const sums = new Float64Array(values.length + 1);
  for (const [i, value] of values.entries()) sums[i + 1] = sums[i]! + value;
  return values.map((value, i) => {
    const [from, to] = [Math.max(0, i - reach), Math.min(values.length, i + reach)];
    return Math.max(0, value - (sums[to]! - sums[from]!) / (to - from));
  });
}
