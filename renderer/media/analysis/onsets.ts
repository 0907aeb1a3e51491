import { fft, hannWindow } from '../../audio/kernels/fft';

/** What a mean amplitude is compared as: as it is, or as the ear does, to which a quiet note begins as clearly as a loud one. */
type Loudness = (amplitude: number) => number;
export const toTheEar: Loudness = (amplitude) => Math.log(amplitude + 1e-4);

/** How much louder a recording gets, `rate` times a second, around 0 and with a root mean square of 1. */
export function onsetEnvelope(samples: Float32Array, sampleRate: number, rate = 200, loudness: Loudness = (amplitude) => amplitude): Float64Array {
  const hop = Math.max(1, Math.round(sampleRate / rate));
  const count = Math.floor(samples.length / hop);
  const onsets = new Float64Array(count);
  let before = 0;
  for (let t = 0; t < count; t++) {
    let level = 0;
    for (let i = t * hop; i < (t + 1) * hop; i++) level += Math.abs(samples[i]!);
    level = loudness(level / hop);
    if (t > 0) onsets[t] = Math.max(0, level - before);
    before = level;
  }
  const mean = onsets.reduce((sum, value) => sum + value, 0) / Math.max(1, count);
  const power = onsets.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(1, count);
  const strength = Math.sqrt(power) || 1;
  return onsets.map((value) => (value - mean) / strength);
}

/** Samples. */
export const WINDOW = 1024;
/** Drums and basses, voices and instruments, cymbals; in Hz. */
const BANDS = [[30, 150], [150, 2500], [2500, 9000]] as const;

/**
 * How much new sound begins, `rate` times a second, in three bands that count alike. Value t belongs to the
 * {@link WINDOW} samples that begin t / rate seconds into the recording. Slow changes are taken away.
 */
export function onsetStrength(samples: Float32Array, sampleRate: number, rate = 100): Float64Array {
  const hop = Math.round(sampleRate / rate);
  const count = Math.max(0, Math.floor((samples.length - WINDOW) / hop));
  const bins = BANDS.map(([low, high]) => {
    const from = Math.floor(low * WINDOW / sampleRate);
    return [from, Math.min(WINDOW / 2, Math.max(1, Math.floor(high * WINDOW / sampleRate)))] as const;
  });
  const bell = hannWindow(WINDOW);
  const [real, imaginary] = [new Float64Array(WINDOW), new Float64Array(WINDOW)];
  const before = BANDS.map(() => 0);
  const strength = new Float64Array(count);
  for (let t = 0; t < count; t++) {
    for (let k = 0; k < WINDOW; k++) real[k] = samples[t * hop + k]! * bell[k]!;
    imaginary.fill(0);
    fft(real, imaginary);
    for (const [band, [from, to]] of bins.entries()) {
      let energy = 0;
      for (let bin = from; bin < to; bin++) energy += real[bin]! ** 2 + imaginary[bin]! ** 2;
      const loudness = Math.log1p(energy);
      strength[t]! += Math.max(0, loudness - before[band]!);
      before[band] = loudness;
    }
  }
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
