/*
 * Checks reading at another speed, which moves the pitch, and stretching, which keeps it. Tones
 * are compared with the sine they should be or by their zero crossings, and levels by peaks over
 * short stretches.
 */
import { expect, test } from 'vitest';
import { difference, noise, sine } from '../testing/signals';
import { peakOf } from './levels';
import { resample } from './resample';
import { stretchPreservingPitch, stretchTime } from './stretch';

test.each([0.5, 1, 1.25, 3])('a tone read %f times as fast is a higher tone', (step) => {
  const target = new Float32Array(9600);
  resample(sine(48_000, 1000), target, 100.25, step);
  const expected = target.map((_, i) => 0.5 * Math.sin(2 * Math.PI * 1000 * (100.25 + i * step) / 48_000));
  expect(difference(target, expected)).toBeLessThan(0.001);
});

test('what a faster reading can not carry is gone, not folded back', () => {
  const target = new Float32Array(4800);
  // At 2.5 times the speed 15 kHz would become 37.5 kHz, above the 24 kHz that the rate can carry,
  // and would fold back to 10.5 kHz if it were not filtered out first.
  resample(sine(48_000, 15_000), target, 1000, 2.5);
  expect(peakOf(target)).toBeLessThan(0.005);
});

test('outside the source is silence', () => {
  const target = new Float32Array(100);
  resample(noise(100), target, 500, 1);
  expect(peakOf(target)).toBe(0);
});

/** Hz by the rising crossings of zero between the first and the last. */
function pitchOf(samples: Float32Array): number {
  const crossings = samples.reduce<number[]>((found, sample, i) => {
    if (i > 0 && samples[i - 1]! < 0 && sample >= 0) found.push(i);
    return found;
  }, []);
  // A number of crossings encloses one period fewer, so three crossings span two periods.
  return (crossings.length - 1) * 48_000 / (crossings.at(-1)! - crossings[0]!);
}

test.each([0.5, 0.8, 2])('at %f times the speed a tone keeps its pitch and its level', (speed) => {
  const tone = sine(48_000, 440);
  const stretched = stretchPreservingPitch(tone, speed, 48_000);
  expect(stretched).toHaveLength(48_000 / speed);
  // The ends are cut off because a last incomplete window stays silent.
  const middle = stretched.subarray(2000, stretched.length - 4000);
  expect(Math.abs(pitchOf(middle) - 440)).toBeLessThan(4);
  for (let i = 0; i + 200 < middle.length; i += 200) expect(peakOf(middle.subarray(i, i + 200))).toBeGreaterThan(0.4);
});

test('at normal speed the sound itself comes back', () => {
  const tone = sine(100, 440);
  expect(stretchPreservingPitch(tone, 1, 48_000)).toBe(tone);
});

test('both sides of a stereo sound move together', () => {
  const left = noise(48_000);
  // The right side is the left one times -0.5, which survives only if both take their windows from
  // the same places.
  const [a, b] = stretchTime([left, left.map((sample) => -sample / 2)], 24_000, 48_000, (sample) => sample * 2);
  expect(difference(a!.map((sample) => -sample / 2), b!)).toBeLessThan(1e-6);
});
