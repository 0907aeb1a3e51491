import { fft } from '../../audio/kernels/fft';
import { onsetEnvelope, toTheEar } from './onsets';

export interface SyncOffset {
  /** By how much the same events come later in the first recording than in the second. */
  offsetSeconds: number;
  /** How far the best match stands out from the average one. Recordings that have nothing in common reach 7, others 20 and more. */
  confidence: number;
}

/** How alike two envelopes are, by how many values later the first one is. */
function likenessOf(first: Float64Array, second: Float64Array): (lag: number) => number {
  const length = 2 ** Math.ceil(Math.log2(Math.max(2, first.length + second.length)));
  const padded = (values?: Float64Array) => {
    const result = new Float64Array(length);
    if (values) result.set(values);
    return result;
  };
  const [ar, ai, br, bi] = [padded(first), padded(), padded(second), padded()];
  fft(ar, ai);
  fft(br, bi);
  for (let i = 0; i < length; i++) {
    const real = ar[i]! * br[i]! + ai[i]! * bi[i]!;
    ai[i] = ai[i]! * br[i]! - ar[i]! * bi[i]!;
    ar[i] = real;
  }
  fft(ar, ai, true);
  return (lag) => ar[(lag + length) % length]!;
}

/** How two envelopes lie to each other, however late in one the other begins. */
function bestMatch(first: Float64Array, second: Float64Array): { lag: number; confidence: number } {
  const likeness = likenessOf(first, second);
  // What chance makes alike grows with the root of how much is compared.
  const byChance = (lag: number) => Math.sqrt(Math.min(first.length, second.length + lag) - Math.max(0, lag));
  let best = { lag: 0, likeness: 0 };
  let sum = 0;
  for (let lag = 1 - second.length; lag < first.length; lag++) {
    const value = likeness(lag);
    sum += Math.abs(value) / byChance(lag);
    if (value > best.likeness) best = { lag, likeness: value };
  }
  const mean = sum / (first.length + second.length - 1) || 1;
  return { lag: best.lag, confidence: best.likeness / byChance(best.lag) / mean };
}

/** Values of an envelope a second. */
const RATE = 200;

/**
 * Finds how two recordings of the same events lie to each other, by when their sounds begin. Loud ones tell it through noise. But
 * of a song a phone hears no bass drum, and equal bars differ in quiet notes alone: so the clearer match of two counts.
 */
export function audioSyncOffset(a: Float32Array, b: Float32Array, sampleRate: number): SyncOffset {
  const [plain, heard] = [undefined, toTheEar].map((loudness) => {
    const [first, second] = [a, b].map((samples) => onsetEnvelope(samples, sampleRate, RATE, loudness));
    return bestMatch(first!, second!);
  });
  const { lag, confidence } = heard!.confidence > plain!.confidence ? heard! : plain!;
  return { offsetSeconds: lag / RATE, confidence };
}
