/*
 * Feeds compressor, expander, gate and limiters with signals whose outcome can be worked out by
 * hand. Steady levels serve the static curves: after one second the followers have settled, and
 * the last sample shows the gain. Noise, a lone peak and sines test how the limiters behave over
 * time and between channels.
 */
import { expect, test } from 'vitest';
import { difference, noise, sine } from '../testing/signals';
import { compress, expand, gate } from './dynamics';
import { dbToGain, gainToDb, peakOf } from './levels';
import { limitLinked, lookAheadLimit, maximizeLoudness, softLimit } from './limiters';

const steady = (levelDb: number): Float32Array => new Float32Array(48_000).fill(dbToGain(levelDb));
/**
 * Takes no absolute value, so the last sample has to be positive, as it is for `steady`.
 */
const levelAfter = (samples: Float32Array): number => gainToDb(samples.at(-1)!);

// At -6 dB the input is 14 dB over, and ratio 4 takes off three quarters: 10.5 dB. Right on the
// threshold, a knee of 12 already takes 0.75 * 12 * 0.5² / 2 = 1.125 dB. At -14 dB the knee ends,
// and bend and straight line agree on 4.5 dB.
test.each([
  // In, threshold, ratio, knee, expected out.
  [-6, -20, 4, 0, -16.5],
  [-30, -20, 4, 0, -30],
  [-20, -20, 4, 12, -21.125],
  [-14, -20, 4, 12, -18.5],
  [0, -20, 30, 6, -19.333],
])('%i dB meet a threshold of %i at ratio %i, knee %i', (level, thresholdDb, ratio, kneeDb, expected) => {
  const samples = steady(level);
  compress(samples, 48_000, { thresholdDb, ratio, attackMs: 5, releaseMs: 50, makeupDb: 3, kneeDb });
  expect(levelAfter(samples)).toBeCloseTo(expected + 3, 2);
});

test('a ratio of 1 changes nothing but the makeup gain', () => {
  const samples = noise(5000);
  compress(samples, 48_000, { thresholdDb: -40, ratio: 1, attackMs: 1, releaseMs: 50, makeupDb: 20 });
  // Relies on `noise` giving the same samples for the same arguments.
  expect(difference(samples, noise(5000).map((sample) => sample * 10))).toBeLessThan(1e-5);
});

test('the expander turns each dB below its threshold into more, the gate closes', () => {
  const quiet = steady(-40);
  expand(quiet, 48_000, -30, 3);
  // 10 dB below the threshold become 30.
  expect(levelAfter(quiet)).toBeCloseTo(-60, 1);
  const loud = steady(-20);
  expand(loud, 48_000, -30, 3);
  expect(levelAfter(loud)).toBeCloseTo(-20, 5);
  const closed = steady(-50);
  gate(closed, 48_000, -40, 1, 100);
  // Exactly zero, because the gain starts at 0 and the default range of 20 dB makes that its
  // closed value.
  expect(closed.at(-1)).toBe(0);
  const half = steady(-50);
  gate(half, 48_000, -40, 1, 100, 10);
  // A range of 10 dB closes to a gain of 0.5, which is 6.02 dB down, not 10.
  expect(levelAfter(half)).toBeCloseTo(-56.02, 1);
  const open = steady(-20);
  gate(open, 48_000, -40, 1, 100);
  expect(levelAfter(open)).toBeCloseTo(-20, 3);
});

test.each([0, 7, 50])('nothing passes the ceiling with a look-ahead of %i ms', (lookAheadMs) => {
  // The eighth power turns the noise into separate swells with near silence between them, so the
  // limiter has to act and recover several times.
  const sound = noise(48_000, 3).map((sample, i) => sample * Math.sin(i / 4000) ** 8);
  const limited = sound.slice();
  lookAheadLimit(limited, 48_000, -6, 100, lookAheadMs);
  expect(peakOf(limited)).toBeLessThanOrEqual(dbToGain(-6));
  // The lower bound catches a limiter that turns the sound down further than needed.
  expect(peakOf(limited)).toBeGreaterThan(dbToGain(-6.1));
  limited.forEach((sample, i) => {
    // Compares equal positions, so the look-ahead must not delay the output. The margin allows for
    // 32-bit rounding.
    if (Math.abs(sample) > Math.abs(sound[i]!) * (1 + 1e-6)) throw new Error(`Sample ${i} was raised`);
    if (sound[i] && Math.sign(sample) !== Math.sign(sound[i]!)) throw new Error(`Sample ${i} lost its sign`);
  });
});

test('the level falls only within the look-ahead before a peak and returns after it', () => {
  const sound = new Float32Array(48_000).fill(0.1);
  sound[24_000] = 1;
  const limited = sound.slice();
  lookAheadLimit(limited, 48_000, -20, 100, 10);
  // 10 ms are 480 samples, so this is the last one before the look-ahead. The 0.1 around the peak
  // lies at the ceiling itself and needs no reduction.
  expect(limited[24_000 - 481]).toBeCloseTo(0.1, 6);
  expect(limited[24_000 - 240]).toBeGreaterThan(limited[24_000 - 100]!);
  expect(limited[24_000]).toBeCloseTo(0.1, 5);
  // The gain is still near the 0.1 that the peak required.
  expect(limited[24_100]).toBeLessThan(0.02);
  expect(limited[47_999]).toBeGreaterThan(0.098);
});

test('linked channels keep their balance', () => {
  const left = sine(9600, 300, 2);
  // At 0.5 the right channel is under the ceiling by itself; it has to follow the left one down to
  // stay a quarter of it.
  const right = left.map((sample) => sample / 4);
  limitLinked([left, right], 48_000, -1, 100, 5);
  expect(difference(left.map((sample) => sample / 4), right)).toBeLessThan(1e-6);
  expect(peakOf(left)).toBeLessThanOrEqual(dbToGain(-1));
});

test('the soft limiter stays under its ceiling however loud the sound is', () => {
  const samples = sine(4800, 100, 20);
  softLimit(samples, -3);
  expect(peakOf(samples)).toBeLessThanOrEqual(dbToGain(-3));
  const quiet = Float32Array.of(0.01);
  softLimit(quiet, 0);
  // Quiet sound is raised too, here from 0.01 to about 0.0166.
  expect(quiet[0]).toBeCloseTo(Math.tanh(0.015) / Math.tanh(1.5), 6);
});

test('maximising raises quiet passages towards -12 dBFS', () => {
  const channels = [steady(-40), steady(-13)];
  maximizeLoudness(channels, 48_000, 1);
  expect(levelAfter(channels[0]!)).toBeGreaterThan(-25);
  expect(levelAfter(channels[1]!)).toBeGreaterThan(-13);
  const untouched = noise(100);
  maximizeLoudness([untouched], 48_000, 0);
  // An amount of 0 must leave the samples bit for bit.
  expect(untouched).toEqual(noise(100));
});
