/** The share by which frames may come faster than on average before a rate counts as variable. */
const STEADY = 1.1;

/**
 * Frames a second, from the times of some of them in seconds and their average rate. Phones and screen recorders leave frames
 * out: then the rate is that at which frames come where none is missing, since a lower one would show less than the film has.
 */
export function measuredRate(times: readonly number[], average: number): number {
  const sorted = [...times].sort((a, b) => a - b);
  const steps = sorted.slice(1).map((time, i) => time - sorted[i]!).sort((a, b) => a - b);
  const fastest = 1 / (steps[steps.length >> 2] ?? 0);
  return Number.isFinite(fastest) && fastest > average * STEADY ? Math.round(fastest) : average;
}
