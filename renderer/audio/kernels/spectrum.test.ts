/*
 * Runs the transform, the frame walk and the effects built on it over made-up tones and noise
 * whose right answer can be worked out beforehand. The transform is held against the plain sum,
 * while the effects are judged by what they leave behind: power in chosen stretches, the loudest
 * bin or the distance to the sound before. The sample ranges follow from how each test sound is
 * built, so a change to a length, frame size or start moves them too.
 */
import { expect, test } from 'vitest';
import { difference, noise, sine } from '../testing/signals';
import { fft, fftSizeFor } from './fft';
import { peakOf } from './levels';
import { pitchShift, preserveFormants, smoothBins } from './pitch';
import { dereverbSpectrum, removeClicks, spectralDenoise } from './restoration';
import { processSpectrum, readSpectrum } from './spectrum';

test.each([1, 2, 4, 8, 64, 2048])('a transform of %i values is the sum it stands for, and the way back', (length) => {
  const real = Float64Array.from(noise(length, 1, 1));
  const imaginary = Float64Array.from(noise(length, 1, 2));
  // `fft` overwrites its arguments, so it gets copies; the untouched input is needed for the sum
  // below and for judging the way back.
  const [re, im] = [real.slice(), imaginary.slice()];
  fft(re, im);
  // The plain sum takes `length` steps for a single bin, so long transforms are only sampled: at
  // 2048 values the step is 228, which gives nine bins from 0 to 1824. Up to 8 values the step is
  // 1 and no bin is left out.
  for (let k = 0; k < length; k += Math.ceil(length / 9)) {
    let [a, b] = [0, 0];
    for (let i = 0; i < length; i++) {
      const angle = -2 * Math.PI * i * k / length;
      a += real[i]! * Math.cos(angle) - imaginary[i]! * Math.sin(angle);
      b += real[i]! * Math.sin(angle) + imaginary[i]! * Math.cos(angle);
    }
    expect(re[k]).toBeCloseTo(a, 8);
    expect(im[k]).toBeCloseTo(b, 8);
  }
  // The way back has to include the division by the length, as the values are compared with the
  // input unscaled.
  fft(re, im, true);
  real.forEach((value, i) => expect(re[i]).toBeCloseTo(value, 12));
  imaginary.forEach((value, i) => expect(im[i]).toBeCloseTo(value, 12));
});

test('transforms have a power of two as their length', () => {
  expect(() => fft(new Float64Array(12), new Float64Array(12))).toThrow('fft: length must be a power of two');
  // The nearest power of two is meant by ratio, not by difference: 3000 lies closer to 2048 in
  // samples, but it is 1.46 times 2048 and 4096 is only 1.37 times 3000. Huge sizes end at 8192,
  // and NaN gives 2048.
  expect([100, 90, 1e6, NaN, 3000].map(fftSizeFor)).toEqual([128, 64, 8192, 2048, 4096]);
});

test('a spectrum that nobody changes becomes the sound again, weaker in its first half frame', () => {
  const sound = noise(20_000);
  const result = processSpectrum(sound, 48_000, 1024, () => {});
  expect(difference(result, sound, 512)).toBeLessThan(1e-6);
  // Sample 20 lies under the first frame alone, close to the window's edge, where the squared
  // window is about 0.00001. `processSpectrum` divides by no less than half the largest weight, so
  // the sample almost vanishes instead of being blown up from rounding errors.
  expect(Math.abs(result[20]!)).toBeLessThan(Math.abs(sound[20]!) / 10);
  let calls = 0;
  expect(processSpectrum(new Float32Array(), 48_000, 1024, () => calls++)).toHaveLength(0);
  expect(calls).toBe(0);
});

/** Hz of the loudest bin of a spectrum. */
const loudestIn = (magnitudes: Float64Array, binWidth: number): number =>
  magnitudes.indexOf(magnitudes.reduce((most, value) => Math.max(most, value))) * binWidth;

test('every frame shows its own spectrum', () => {
  const sound = new Float32Array(48_000);
  sound.set(sine(24_000, 3000, 1));
  sound.set(sine(24_000, 9000, 1), 24_000);
  const loudest: number[] = [];
  processSpectrum(sound, 48_000, 2048, (magnitudes, frame, binWidth) => {
    loudest[frame] = loudestIn(magnitudes, binWidth);
  });
  // Frames start every 512 samples, a quarter of 2048, and the last one may be incomplete: 93.75
  // becomes 94.
  expect(loudest).toHaveLength(Math.ceil(48_000 / 512));
  // Frame 42 ends at sample 23,552 and is the last that lies wholly in the first tone. It is
  // transformed together with frame 43, which already touches the second tone, so a leak between
  // the two halves of a pair would show here. The tolerance of 24 Hz is just over one bin of 23.4
  // Hz.
  expect(loudest.slice(0, 43).every((hz) => Math.abs(hz - 3000) < 24)).toBe(true);
  expect(loudest.slice(48, 92).every((hz) => Math.abs(hz - 9000) < 24)).toBe(true);
});

/**
 * Mean square from `from` up to, but without, `to`. Both have to lie inside the sound, since the
 * sum is divided by the full distance even if `subarray` returns less.
 */
const power = (samples: Float32Array, from: number, to: number): number =>
  samples.subarray(from, to).reduce((sum, sample) => sum + sample * sample, 0) / (to - from);

test('denoising lowers the hiss between words and keeps the words', () => {
  const hiss = noise(96_000, 0.02, 5);
  const word = sine(24_000, 400, 0.5);
  const sound = hiss.slice();
  word.forEach((sample, i) => sound[36_000 + i]! += sample);
  const clean = spectralDenoise(sound, 48_000, 1, 1);
  // The word covers samples 36,000 to 60,000, so this stretch holds nothing but hiss, and the next
  // one lies well inside the word.
  expect(power(clean, 8000, 30_000)).toBeLessThan(power(sound, 8000, 30_000) * 0.3);
  expect(power(clean, 40_000, 56_000) / power(word, 0, 16_000)).toBeCloseTo(1, 1);
});

test('dereverberation takes the tail, not the beat', () => {
  // The beat is at full level for 2400 samples, then drops to half and fades by a factor of e
  // every 4000 samples. It starts again every 24,000 samples.
  const room = (since: number) => since < 2400 ? 1 : 0.5 * Math.exp((2400 - since) / 4000);
  const beat = noise(48_000, 0.5).map((sample, i) => sample * room(i % 24_000));
  const dry = dereverbSpectrum(beat, 48_000, 1, 1024, 1);
  expect(power(dry, 24_200, 26_000)).toBeGreaterThan(power(beat, 24_200, 26_000) * 0.1);
  // This is 8000 to 16,000 samples after the second beat, where the tail has fallen from about
  // 0.12 to 0.02 of the beat's level. The stretch above ends before sample 26,400, where the tail
  // begins.
  expect(power(dry, 32_000, 40_000)).toBeLessThan(power(beat, 32_000, 40_000) * 0.05);
});

test.each([1, 3])('a click of %i samples is repaired and its surroundings stay', (length) => {
  const sound = sine(4800, 200);
  const clicked = sound.slice();
  clicked.fill(3, 2000, 2000 + length);
  removeClicks(clicked, 0.3, 16);
  expect(difference(clicked, sound)).toBeLessThan(1e-2);
  // A spike only three samples from the start is left as it is, with the same settings that repair
  // the one in the middle.
  const edge = new Float32Array(100);
  edge[3] = 1;
  removeClicks(edge, 0.3, 16);
  expect(edge[3]).toBe(1);
});

test('music without clicks stays as it is, however many are looked for', () => {
  const tone = sine(4800, 1000);
  const searched = tone.slice();
  removeClicks(searched, 0, 16);
  expect(difference(searched, tone)).toBeLessThan(0.02);
});

function pitchOf(samples: Float32Array): number {
  let pitch = 0;
  // The 8000 samples fit into the first frame of 8192, so that frame alone is read; later ones
  // hold only a part of them. A bin is 5.9 Hz wide, hence the tolerance of 6 Hz in the test below.
  readSpectrum(samples.subarray(12_000, 20_000), 48_000, 8192, (magnitudes, frame, binWidth) => {
    if (frame === 0) pitch = loudestIn(magnitudes, binWidth);
  });
  return pitch;
}

test('an octave doubles the frequency and keeps the length', () => {
  const tone = sine(48_000, 400);
  // Without a shift the very same array comes back, not a copy, so a caller that writes to the
  // result changes its source.
  expect(pitchShift([tone], 48_000, 0)[0]).toBe(tone);
  const [higher = tone] = pitchShift([tone], 48_000, 12, 1, 0.08);
  expect(higher).toHaveLength(48_000);
  expect(Math.abs(pitchOf(higher) - 800)).toBeLessThan(6);
  expect(Math.abs(pitchOf(pitchShift([tone], 48_000, -12)[0]!) - 200)).toBeLessThan(6);
});

test.each([[440, 3, 0.08], [220, -5, 0.035], [300, 7, 0.015]])('a tone of %d Hz, %d semitones away, is steady', (hz, semitones, grain) => {
  const [shifted] = pitchShift([sine(48_000, hz)], 48_000, semitones, 1, grain);
  // Each stretch of 480 samples holds at least one whole period, even of the lowest result at
  // about 165 Hz (291 samples). Its peak should therefore reach nearly 0.5, and grains that cancel
  // each other where they overlap would show as a dip. Both ends are left out.
  for (let i = 6000; i < 42_000; i += 480) expect(peakOf(shifted!.subarray(i, i + 480))).toBeGreaterThan(0.47);
});

test('a voice keeps its vowels when its pitch changes', () => {
  // A vowel: harmonics of 150 Hz that are loud around 800 Hz.
  const vowel = new Float32Array(48_000);
  for (let hz = 150; hz < 6000; hz += 150) {
    sine(48_000, hz, 0.1 * Math.exp(-(((hz - 800) / 300) ** 2))).forEach((sample, i) => vowel[i]! += sample);
  }
  // The mean frequency weighted by power, over all frames. `processSpectrum` serves only as a
  // reader here: the magnitudes stay unchanged and the returned sound is dropped.
  const center = (samples: Float32Array) => {
    let [sum, moment] = [0, 0];
    processSpectrum(samples.subarray(12_000, 36_000), 48_000, 2048, (magnitudes, _, width) =>
      magnitudes.forEach((magnitude, k) => {
        sum += magnitude ** 2;
        moment += magnitude ** 2 * k * width;
      }));
    return moment / sum;
  };
  const shifted = pitchShift([vowel], 48_000, 7)[0]!;
  const kept = preserveFormants(shifted, vowel, 48_000);
  // Seven semitones multiply every frequency by about 1.5, and the loud region moves up with the
  // harmonics. `preserveFormants` has to undo at least half of that move.
  expect(center(shifted)).toBeGreaterThan(center(vowel) * 1.3);
  expect(Math.abs(center(kept) - center(vowel))).toBeLessThan((center(shifted) - center(vowel)) / 2);
});

test('bins are averaged with their neighbours', () => {
  const values = Float64Array.of(0, 3, 6, 9, 12, 15);
  expect([...smoothBins(values, 1)]).toEqual([1.5, 3, 6, 9, 12, 12]);
});
