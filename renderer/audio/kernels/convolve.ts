/*
 * Convolves a sound with an impulse response and mixes the result into the sound in place. Short
 * responses are summed tap by tap; longer ones go through block spectra, whose overlapping results
 * are added up. Both ways return as many samples as came in, so a tail beyond the end is cut off.
 */
import { fft } from './fft';
import { blend } from './levels';

/** More taps than this are faster in the frequency domain. */
const DIRECT_TAPS = 64;

/** Gives a sound the room of an impulse response, brought to unit energy. */
export function convolve(samples: Float32Array, impulse: Float32Array, mix: number): void {
  if (samples.length === 0 || impulse.length === 0 || mix <= 0) return;
  const energy = impulse.reduce((sum, tap) => sum + tap * tap, 0);
  // Taps of 3 and 4 have an energy of 25 and become 0.6 and 0.8. A silent impulse stays as it is,
  // since dividing by zero would fill the sound with NaN.
  const unit = energy > 0 ? impulse.map((tap) => tap / Math.sqrt(energy)) : impulse;
  blend(samples, unit.length <= DIRECT_TAPS ? convolveDirectly(samples, unit) : convolveInParts(samples, unit), mix);
}

function convolveDirectly(samples: Float32Array, impulse: Float32Array): Float32Array {
  return samples.map((_, i) => {
    let sum = 0;
    // What lies before the first sample counts as silence.
    for (let tap = 0; tap < impulse.length && tap <= i; tap++) sum += samples[i - tap]! * impulse[tap]!;
    return sum;
  });
}

interface Spectrum {
  real: Float64Array;
  imaginary: Float64Array;
}

function spectrumOf(samples: Float32Array, start: number, size: number): Spectrum {
  // Twice the size, with the upper half left at zero: the product of two spectra is a circular
  // convolution, and without that room its end would wrap onto its start.
  const spectrum = { real: new Float64Array(2 * size), imaginary: new Float64Array(2 * size) };
  spectrum.real.set(samples.subarray(start, start + size));
  fft(spectrum.real, spectrum.imaginary);
  return spectrum;
}

/** Sound and impulse in equal parts: each part of the one meets each part of the other as a product of spectra. */
function convolveInParts(samples: Float32Array, impulse: Float32Array): Float32Array {
  // A power of two from 256 to 8192, near the root of the impulse's length: 48,000 taps give
  // blocks of 256 and 188 parts.
  const size = 2 ** Math.min(13, Math.max(8, Math.ceil(Math.log2(Math.sqrt(impulse.length)))));
  const parts = Array.from({ length: Math.ceil(impulse.length / size) }, (_, i) => spectrumOf(impulse, i * size, size));
  const recent: Spectrum[] = [];
  const output = new Float32Array(samples.length);
  for (let start = 0; start < samples.length; start += size) {
    // Newest first, so that index `i` is the block `i` steps back, which is the one that part `i`
    // of the impulse delays to here.
    recent.unshift(spectrumOf(samples, start, size));
    recent.length = Math.min(recent.length, parts.length);
    const sum = { real: new Float64Array(2 * size), imaginary: new Float64Array(2 * size) };
    recent.forEach((spectrum, i) => addProduct(sum, spectrum, parts[i]!));
    // One inverse transform serves all parts, because their products are summed as spectra.
    fft(sum.real, sum.imaginary, true);
    const inside = Math.min(2 * size, output.length - start);
    // The second half of each result overlaps the next block, hence the addition.
    for (let i = 0; i < inside; i++) output[start + i]! += sum.real[i]!;
  }
  return output;
}

function addProduct(sum: Spectrum, a: Spectrum, b: Spectrum): void {
  for (let k = 0; k < sum.real.length; k++) {
    sum.real[k]! += a.real[k]! * b.real[k]! - a.imaginary[k]! * b.imaginary[k]!;
    sum.imaginary[k]! += a.real[k]! * b.imaginary[k]! + a.imaginary[k]! * b.real[k]!;
  }
}
