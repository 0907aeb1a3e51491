import { hannWindow } from './fft';
import { processSpectrum, readSpectrum } from './spectrum';

/**
 * Shifts the pitch and keeps the length: overlapping grains are each read faster or slower. What follows the last whole
 * grain has no shifted part. Without a shift the input itself comes back.
 */
export function pitchShift(
  samples: Float32Array,
  sampleRate: number,
  semitones: number,
  mix = 1,
  grainSeconds = 0.05,
): Float32Array {
  const ratio = 2 ** (semitones / 12);
  if (Math.abs(ratio - 1) < 1e-4) return samples;
  const grain = Math.max(256, Math.round(sampleRate * Math.max(0.005, grainSeconds)));
  const window = hannWindow(grain);
  const sums = new Float32Array(samples.length);
  const weights = new Float32Array(samples.length);
  for (let start = 0; start + grain < samples.length; start += Math.round(grain / 2)) {
    for (let i = 0; i < grain; i++) {
      sums[start + i]! += sampleAt(samples, start + i * ratio) * window[i]!;
      weights[start + i]! += window[i]!;
    }
  }
  return samples.map((sample, i) => sample * (1 - mix) + (weights[i]! > 1e-6 ? sums[i]! / weights[i]! : 0) * mix);
}

/** Between two samples; silence past the end. */
function sampleAt(samples: Float32Array, position: number): number {
  const before = Math.floor(position);
  const from = samples[before] ?? 0;
  return from + ((samples[before + 1] ?? 0) - from) * (position - before);
}

/** The mean of each value and its neighbours up to `radius` away. The last `radius` repeat the one before them. */
export function smoothBins(values: Float64Array, radius = 12): Float64Array {
  const smooth = new Float64Array(values.length);
  let sum = 0;
  for (let i = 0; i < Math.min(radius, values.length); i++) sum += values[i]!;
  for (let i = 0; i < values.length; i++) {
    if (i + radius >= values.length && i > 0) {
      smooth[i] = smooth[i - 1]!;
      continue;
    }
    sum += values[i + radius] ?? 0;
    if (i > radius) sum -= values[i - radius - 1]!;
    smooth[i] = sum / (Math.min(values.length, i + radius + 1) - Math.max(0, i - radius));
  }
  return smooth;
}

/** Gives a shifted voice the vowels of the unshifted one: the outline of its spectrum. */
export function preserveFormants(
  shifted: Float32Array,
  unshifted: Float32Array,
  sampleRate: number,
  fftSize = 2048,
): Float32Array {
  const outlines: Float64Array[] = [];
  readSpectrum(unshifted, sampleRate, fftSize, (magnitudes) => outlines.push(smoothBins(magnitudes)));
  return processSpectrum(shifted, sampleRate, fftSize, (magnitudes, frame) => {
    const wanted = outlines[Math.min(frame, outlines.length - 1)];
    if (!wanted) return;
    const own = smoothBins(magnitudes);
    for (let k = 0; k < magnitudes.length; k++) {
      if (own[k]! > 1e-6) magnitudes[k]! *= Math.min(4, Math.max(0.25, wanted[k]! / own[k]!));
    }
  });
}
