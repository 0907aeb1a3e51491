import { FRAME_RATE_PRESETS } from './presets';

/** The last pictures that are stored: others that are shown between them may be stored behind. */
const REORDERED = 16;
/** By how many times longer than its neighbours a picture stands where the next one is missing. */
const LONGER = 1.4;

/**
 * Frames a second, from the times of a film's first stored pictures in seconds and their average rate. Phones and screen recorders
 * leave frames out, and take none exactly in time: then the rate is that at which frames come where none is missing, since a lower
 * one would show less than the film has.
 */
export function measuredRate(times: readonly number[], average: number): number {
  const sorted = [...times].sort((a, b) => a - b);
  const known = sorted.length > 2 * REORDERED ? sorted.slice(0, -REORDERED) : sorted;
  const steps = known.slice(1).map((time, i) => time - known[i]!).sort((a, b) => a - b);
  const short = steps[steps.length >> 2] ?? 0;
  const usual = steps.filter((step) => step > short / LONGER && step < short * LONGER);
  const isMissing = usual.length > 0 && steps.at(-1)! >= short * LONGER;
  return isMissing ? Math.round(usual.length / usual.reduce((sum, step) => sum + step)) : average;
}

/** The usual rate for which a measured one stands that may be wrong by a share of itself. */
export function usualRate(measured: number, error: number): number {
  const distance = (rate: number) => Math.abs(rate - measured);
  const nearest = FRAME_RATE_PRESETS.map(({ rate: { num, den } }) => num / den).reduce((best, rate) => (distance(rate) < distance(best) ? rate : best));
  return distance(nearest) <= error * measured ? nearest : measured;
}
