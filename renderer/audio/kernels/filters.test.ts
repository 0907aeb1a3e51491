/*
 * Checks the filters, the band splitter and the convolution. Where FFmpeg has the same operation,
 * it serves as the judge of the same input; elsewhere the tests use known numbers or compare a
 * kernel with itself. runBiquad and convolve overwrite their samples, so the reference gets an
 * input of its own.
 */
import { expect, test } from 'vitest';
import { runFilter } from '../testing/ffmpeg';
import { difference, impulse, noise } from '../testing/signals';
import { splitBands, sumBands } from './bands';
import { biquadCoefficients, filterSectionQs, runBiquad } from './biquad';
import { convolve } from './convolve';

const energy = (samples: Float32Array): number => samples.reduce((total, sample) => total + sample * sample, 0);

// Each row holds one design twice, as arguments for the kernel and as an FFmpeg filter. An impulse
// is enough to compare them, since its answer describes a linear filter completely. The gain
// matters only to the last three types.
test.each([
  ['highpass', 80, 0.707, 0, 'highpass=f=80:t=q:w=0.707'],
  ['lowpass', 8000, 2, 0, 'lowpass=f=8000:t=q:w=2'],
  ['bandpass', 1000, 3, 0, 'bandpass=f=1000:t=q:w=3'],
  ['notch', 50, 10, 0, 'bandreject=f=50:t=q:w=10'],
  ['bandstop', 50, 10, 0, 'bandreject=f=50:t=q:w=10'],
  ['allpass', 700, 1, 0, 'allpass=f=700:t=q:w=1'],
  ['peaking', 2500, 1.5, -9, 'equalizer=f=2500:t=q:w=1.5:g=-9'],
  ['lowshelf', 120, 0.707, 6, 'lowshelf=f=120:t=q:w=0.707:g=6'],
  ['highshelf', 8000, 0.707, -12, 'highshelf=f=8000:t=q:w=0.707:g=-12'],
] as const)('%s at %i Hz answers an impulse as FFmpeg does', (type, frequency, q, gain, filter) => {
  const samples = impulse(9600);
  runBiquad(samples, biquadCoefficients(type, frequency, q, 48_000, gain));
  // The option r=f64 makes FFmpeg calculate in 64 bits, so that its rounding doesn't use up the
  // tolerance.
  const judge = runFilter(`[0]${filter}:r=f64`, [[impulse(9600)]]).samples;
  expect(difference(samples, judge)).toBeLessThan(1e-6);
});

test('designs stay within what the sample rate carries', () => {
  // 30 kHz lies above half the sample rate and is held 1 Hz below it. In the next line a Q of 0 is
  // raised to 0.05.
  expect(biquadCoefficients('lowpass', 30_000, 1, 48_000)).toEqual(biquadCoefficients('lowpass', 23_999, 1, 48_000));
  expect(biquadCoefficients('lowpass', 100, 0, 48_000)).toEqual(biquadCoefficients('lowpass', 100, 0.05, 48_000));
  const samples = noise(100);
  runBiquad(samples, biquadCoefficients('unknown', 100, 1, 48_000));
  expect(samples).toEqual(noise(100));
});

test('a filter goes on where its state left it', () => {
  const filter = biquadCoefficients('peaking', 300, 4, 48_000, 12);
  const whole = noise(5000);
  runBiquad(whole, filter);
  const pieces = noise(5000);
  // Holds the last two inputs and outputs. Both calls must share it, or the second piece would
  // start from silence and differ after the cut.
  const state = { x1: 0, x2: 0, y1: 0, y2: 0 };
  runBiquad(pieces.subarray(0, 1234), filter, state);
  runBiquad(pieces.subarray(1234), filter, state);
  expect(pieces).toEqual(whole);
});

// One Q for each section of second order: order 4 gives 1 / (2 cos 67.5°) = 1.3066 and 1 / (2 cos
// 22.5°) = 0.5412. Bessel order 13 gets no more than six sections.
test.each([
  ['butterworth', 4, [1.3066, 0.5412]],
  ['elliptic', 3, [1, 0.5]],
  ['butterworth', 1, [0.5]],
  ['bessel', 3, [0.5219, 0.8055]],
  ['bessel', 13, [0.5027, 0.5252, 0.5776, 0.6708, 0.9047, 1.5947]],
  ['chebyshev1', 2, [0.9565]],
] as const)('sections of a %s filter of order %i', (type, order, expected) => {
  const qs = filterSectionQs(type, order);
  expect(qs).toHaveLength(expected.length);
  expected.forEach((q, i) => expect(qs[i]).toBeCloseTo(q, 3));
});

test('the bands of a sound add up to it', () => {
  const sound = noise(20_000);
  // The edges are out of order on purpose of the check below: bands must still come back from low
  // to high.
  const bands = splitBands(sound, 48_000, [800, 120, 5000]);
  expect(bands).toHaveLength(4);
  // Filled with 9 to show that sumBands replaces what the target held.
  const sum = new Float32Array(sound.length).fill(9);
  sumBands(bands, sum);
  expect(difference(sum, sound)).toBeLessThan(1e-6);
  // White noise has as much energy in the 19 kHz above as the bands below are narrow.
  expect(energy(bands[0]!)).toBeLessThan(energy(bands[1]!));
  expect(energy(bands[2]!)).toBeLessThan(energy(bands[3]!));
});

test.each([40, 65, 3000])('convolution with %i taps is FFmpeg\'s', (taps) => {
  const response = noise(taps, 1, 7).map((sample, i) => sample * Math.exp(-i / taps * 4));
  const samples = noise(24_000, 0.3);
  const judge = runFilter('[0][1]afir=gtype=none', [[samples], [response]]).samples;
  convolve(samples, response, 1);
  // FFmpeg's own gain differs between its versions.
  const gain = Math.sqrt(energy(samples) / energy(judge));
  expect(difference(samples, judge.map((sample) => sample * gain), 0, 20_000)).toBeLessThan(1e-4);

  const answer = impulse(8000);
  convolve(answer, response, 1);
  // The response is scaled to an energy of 1, whatever its length.
  expect(energy(answer)).toBeCloseTo(1, 5);
});

test('an impulse of one tap changes nothing, and half the mix halves the room', () => {
  const samples = noise(100);
  // By the same scaling a lone tap of 2 becomes 1.
  convolve(samples, Float32Array.of(2), 1);
  expect(samples).toEqual(noise(100));
  // A response of 0, 1 delays by one sample, so half the mix averages each sample with the one
  // before it.
  convolve(samples, Float32Array.of(0, 1), 0.5);
  expect(samples[50]).toBeCloseTo((noise(100)[50]! + noise(100)[49]!) / 2, 6);
});
