import { blend } from './levels';
import { resample } from './resample';
import { processSpectrum, readSpectrum } from './spectrum';
import { stretchTime } from './stretch';

/**
 * Shifts the pitch and keeps the length: overlapping grains, laid where each goes on with the one before, make the sound
 * longer or shorter, and it is read faster or slower. Grains that don't fit would take turns in cancelling each tone. What
 * follows the last whole grain has no shifted part. Without a shift the channels themselves come back.
 */
export function pitchShift(
  channels: Float32Array[],
  sampleRate: number,
  semitones: number,
  mix = 1,
  grainSeconds = 0.05,
): Float32Array[] {
  const ratio = 2 ** (semitones / 12);
  if (Math.abs(ratio - 1) < 1e-4) return channels;
  const length = Math.round((channels[0]?.length ?? 0) * ratio);
  const stretched = stretchTime(channels, length, sampleRate, (sample) => sample / ratio, grainSeconds);
  return channels.map((samples, channel) => {
    const shifted = new Float32Array(samples.length);
    resample(stretched[channel]!, shifted, 0, ratio);
    const mixed = samples.slice();
    blend(mixed, shifted, mix);
    return mixed;
  });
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
