import { biquadCoefficients, runBiquad } from './biquad';
import { followerCoefficient, followPeaks } from './dynamics';
import { fftSizeFor } from './fft';
import { LevelCurve } from './levelCurve';
import { dbToGain, gainToDb, peakOf } from './levels';
import { processSpectrum, readSpectrum } from './spectrum';

const clampShare = (value: number): number => Math.min(1, Math.max(0, value));

/** -80 dBFS. Compressed files keep a trace where nothing sounds. */
const NOTHING = 1e-4;

/**
 * For each frequency the level that a tenth of all frames stay below: what sounds when nobody speaks. Where nothing at all
 * sounds, around a clip and in gaps, there is no room to be heard.
 */
export function noiseFloor(samples: Float32Array, sampleRate: number, fftSize: number): Float32Array {
  const quarter = fftSizeFor(fftSize) / 4;
  const sounds = Array.from({ length: Math.floor(samples.length / quarter) }, (_, i) =>
    peakOf(samples.subarray(i * quarter, (i + 1) * quarter)) > NOTHING);
  const isWhole = (frame: number) => [0, 1, 2, 3].every((part) => sounds[frame + part]);
  const frames: Float32Array[] = [];
  readSpectrum(samples, sampleRate, fftSize, (magnitudes, frame) => {
    if (isWhole(frame)) frames.push(new Float32Array(magnitudes));
  });
  const levels = new Float32Array(frames.length);
  return (frames[0] ?? new Float32Array()).map((_, bin) => {
    for (let frame = 0; frame < frames.length; frame++) levels[frame] = frames[frame]![bin]!;
    return nthSmallest(levels, Math.floor(frames.length * 0.1));
  });
}

/** The value that would stand at `index` if the list were sorted. Reorders it. */
function nthSmallest(values: Float32Array, index: number): number {
  let from = 0;
  let to = values.length - 1;
  while (from < to) {
    const pivot = values[(from + to) >> 1]!;
    let left = from;
    let right = to;
    while (left <= right) {
      while (values[left]! < pivot) left++;
      while (values[right]! > pivot) right--;
      if (left > right) break;
      const kept = values[left]!;
      values[left++] = values[right]!;
      values[right--] = kept;
    }
    if (index <= right) to = right;
    else if (index >= left) from = left;
    else break;
  }
  return values[index]!;
}

/** Takes the noise floor out of every frequency, which keeps at least a twentieth of its level. */
export function spectralDenoise(
  samples: Float32Array,
  sampleRate: number,
  amount: number,
  reduction: number,
  fftSize = 2048,
  floor = noiseFloor(samples, sampleRate, fftSize),
): Float32Array {
  if (floor.length === 0) return samples;
  const strength = clampShare(amount) * clampShare(reduction) * 2;
  return processSpectrum(samples, sampleRate, fftSize, (magnitudes) => {
    for (let k = 0; k < magnitudes.length; k++) {
      magnitudes[k] = Math.max(magnitudes[k]! - floor[k]! * strength, magnitudes[k]! * 0.05);
    }
  });
}

/** Takes the fading tail of what sounded before out of every frequency. */
export function dereverbSpectrum(
  samples: Float32Array,
  sampleRate: number,
  amount: number,
  fftSize = 2048,
  reduction = 0.5,
): Float32Array {
  const strength = clampShare(amount);
  const kept = 1 - clampShare(reduction) * 0.95;
  let tails: Float64Array | undefined;
  return processSpectrum(samples, sampleRate, fftSize, (magnitudes) => {
    tails ??= new Float64Array(magnitudes.length);
    for (let k = 0; k < magnitudes.length; k++) {
      const magnitude = magnitudes[k]!;
      const tail = tails[k]! * 0.85;
      magnitudes[k] = Math.max(magnitude - tail * strength, magnitude * kept);
      tails[k] = Math.max(magnitude, tail);
    }
  });
}

/**
 * Draws a line over samples that stand out from those around them, of which `complexity` are compared on each side. Several in a row are
 * a click only if it begins at once: the waves of music rise.
 */
export function removeClicks(samples: Float32Array, threshold: number, complexity: number): void {
  const radius = Math.min(32, Math.max(1, Math.round(complexity)));
  const factor = 1 + 8 * threshold;
  let around = 0;
  for (let i = 0; i < Math.min(2 * radius, samples.length); i++) around += Math.abs(samples[i]!);
  for (let i = radius; i < samples.length - radius; i++) {
    around += Math.abs(samples[i + radius]!);
    const most = (around - Math.abs(samples[i]!)) / (2 * radius) * factor + 1e-4;
    const before = samples[i - 1]!;
    const farthest = Math.abs(samples[i]! - before) > most ? Math.min(i + radius, samples.length - radius) : i + 1;
    let end = i;
    while (end < farthest && Math.abs(samples[end]!) > most) end++;
    const step = (samples[end]! - before) / (end - i + 1);
    for (let k = i; k < end; k++) {
      around -= Math.abs(samples[k]!);
      samples[k] = before + step * (k - i + 1);
      around += Math.abs(samples[k]!);
    }
    around -= Math.abs(samples[i - radius]!);
  }
}

export interface DeEssOptions {
  /** Lowers the whole voice while it hisses, not the hiss alone. */
  broadband?: boolean;
  /** Lets only the lowered hiss be heard. */
  sibilanceOnly?: boolean;
}

/** Lowers a voice where its S sounds pass the threshold. */
export function deEss(
  samples: Float32Array,
  sampleRate: number,
  centerHz: number,
  bandwidthHz: number,
  thresholdDb: number,
  amount: number,
  { broadband = false, sibilanceOnly = false }: DeEssOptions = {},
): void {
  const band = samples.slice();
  const q = Math.max(0.3, centerHz / Math.max(50, bandwidthHz));
  runBiquad(band, biquadCoefficients('bandpass', centerHz, q, sampleRate));
  const gains = new Float32Array(samples.length);
  followPeaks(band, 0, followerCoefficient(1, sampleRate), followerCoefficient(50, sampleRate), gains);
  const strength = clampShare(amount);
  new LevelCurve((level) => {
    const over = gainToDb(level) - thresholdDb;
    return over > 0 ? dbToGain(-over * strength) : 1;
  }, dbToGain(thresholdDb)).apply(gains);
  for (let i = 0; i < samples.length; i++) {
    const gain = gains[i]!;
    if (sibilanceOnly) samples[i] = band[i]! * gain;
    else if (broadband) samples[i]! *= gain;
    else samples[i]! -= band[i]! * (1 - gain);
  }
}
