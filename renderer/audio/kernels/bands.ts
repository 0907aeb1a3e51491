import { biquadCoefficients, FLAT_Q, runBiquad } from './biquad';
import { addScaled } from './levels';

/**
 * Splits a sound at the given frequencies, lowest band first. The bands add up to the input. Each filter runs forwards and
 * backwards, so that no band is later than another: around a crossover, where two carry the same sound, they would cancel
 * each other as soon as their levels differ.
 */
export function splitBands(samples: Float32Array, sampleRate: number, frequencies: readonly number[]): Float32Array[] {
  const bands: Float32Array[] = [];
  let rest = samples.slice();
  for (const frequency of frequencies.toSorted((a, b) => a - b)) {
    const lowpass = biquadCoefficients('lowpass', frequency, FLAT_Q, sampleRate);
    const band = rest.slice();
    runBiquad(band, lowpass);
    runBiquad(band.reverse(), lowpass);
    band.reverse();
    bands.push(band);
    rest = rest.map((sample, i) => sample - band[i]!);
  }
  return [...bands, rest];
}

/** Replaces the target with the sum of the bands. */
export function sumBands(bands: readonly Float32Array[], target: Float32Array): void {
  target.fill(0);
  for (const band of bands) addScaled(target, band);
}
