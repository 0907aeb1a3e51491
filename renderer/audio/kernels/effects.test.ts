/*
 * Feeds made-up signals (impulses, sines, repeatable noise) to the effect kernels and compares the
 * result with numbers worked out by hand for 48 kHz. Except for binauralize, which returns its
 * channels, the kernels called here overwrite the arrays they get. A test that needs the untouched
 * input therefore builds the same signal a second time or takes a copy before the call.
 */
import { expect, test } from 'vitest';
import { difference, impulse, noise, sine } from '../testing/signals';
import { binauralize, rotateAmbisonic } from './ambisonic';
import { excite, saturate, widen } from './colour';
import { feedbackDelay, modulatedDelay, phaser } from './delays';
import { applyPan, mixToMono, peakOf } from './levels';
import type { ReverbSettings } from './reverb';
import { reverb } from './reverb';
import { deEss } from './restoration';

test('an echo returns weaker each time', () => {
  const samples = impulse(5000);
  feedbackDelay(samples, 48_000, 1000 / 48_000, 0.5, 1);
  // 1000 / 48,000 s is 1000 samples. At a mix of 1 the impulse itself is gone from place 0, and a
  // feedback of 0.5 halves each further echo.
  expect([0, 1000, 2000, 3000].map((i) => samples[i])).toEqual([0, 1, 0.5, 0.25]);
  const shortest = impulse(3);
  feedbackDelay(shortest, 48_000, 0, 1.5, 1);
  // A delay of 0 still takes one sample, so the second echo lands at 2. It reads 0.99 because a
  // feedback of 1.5, which would grow without end, is held there.
  expect(shortest[2]).toBeCloseTo(0.99, 6);
});

test('a delay without depth stands still, between two samples if need be', () => {
  const samples = sine(9600, 200);
  modulatedDelay(samples, 48_000, { baseMs: 100.5 / 48, depth: 0, rateHz: 1, feedback: 0, mix: 1 });
  const expected = samples.map((_, i) => 0.5 * Math.sin(2 * Math.PI * 200 * (i - 100.5) / 48_000));
  // Up to sample 101 the delay still reaches back to before the start of the sine, where the
  // formula doesn't hold.
  expect(difference(samples, expected, 102)).toBeLessThan(1e-4);
  // In floating point this is a hair more than 252 samples.
  const hair = impulse(600);
  modulatedDelay(hair, 48_000, { baseMs: 5.25, depth: 0, rateHz: 1, feedback: 0.5, mix: 1 });
  expect([251, 252, 253, 504].map((i) => hair[i]!.toFixed(3))).toEqual(['0.000', '1.000', '0.000', '0.500']);
});

test('a phaser takes notches out and keeps what it does not mix', () => {
  const untouched = noise(1000);
  phaser(untouched, 48_000, { rateHz: 1, depth: 1, stages: 4, feedback: 0.3, centerHz: 1000, mix: 0 });
  // Equality is exact: at a mix of 0 not even rounding may touch the samples.
  expect(untouched).toEqual(noise(1000));
  // Two stages turn their centre frequency by half a circle: mixed evenly it vanishes.
  const tone = sine(9600, 1000);
  phaser(tone, 48_000, { rateHz: 1, depth: 0, stages: 1, feedback: 0, centerHz: 1000, mix: 0.5 });
  // The first 0.1 s is left out because the filter needs time to settle before the notch is deep.
  expect(peakOf(tone.subarray(4800))).toBeLessThan(0.005);
});

const ROOM: ReverbSettings = { roomSize: 0.5, damping: 0.5, wet: 1, dry: 0, width: 1, preDelayMs: 10 };

test('a room answers after the pre-delay and its first echo line', () => {
  const channels = [impulse(48_000), impulse(48_000)];
  reverb(channels, 48_000, ROOM);
  // With no dry share, whatever is not exactly 0 comes from the reverb.
  const first = channels.map((samples) => samples.findIndex((sample) => sample !== 0));
  // The shortest echo line of each side, after 10 ms.
  expect(first).toEqual([480 + 1215, 480 + 1240]);
  const tail = (samples: Float32Array) => peakOf(samples.subarray(43_000));
  expect(tail(channels[0]!)).toBeGreaterThan(0);
  expect(tail(channels[0]!)).toBeLessThan(peakOf(channels[0]!) / 2);
  const dry = [noise(500)];
  reverb(dry, 48_000, { ...ROOM, wet: 0, dry: 0.5 });
  // Halving is exact in floating point, so no tolerance is needed.
  expect(difference(dry[0]!, noise(500).map((sample) => sample / 2))).toBe(0);
});

const energy = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample * sample, 0);

test('a room without width is as loud on the right as on the left', () => {
  const levelsAt = (width: number) => {
    // Both sides get the same noise, so a difference between them afterwards can only come from
    // the room.
    const channels = [noise(24_000, 0.3), noise(24_000, 0.3)];
    reverb(channels, 48_000, { ...ROOM, width });
    return [energy(channels[0]!), energy(channels[1]!), difference(channels[0]!, channels[1]!)];
  };
  const [left, right, between] = levelsAt(0);
  expect([right, between]).toEqual([left, 0]);
  const [wideLeft = 0, wideRight = 0, apart] = levelsAt(0.5);
  expect(wideRight / wideLeft).toBeGreaterThan(0.8);
  expect(apart).toBeGreaterThan(0.01);
});

test('early reflections come before the room', () => {
  const channels = [impulse(4800)];
  reverb(channels, 48_000, { ...ROOM, preDelayMs: 0, earlyReflections: 1 });
  // 336 samples are 7 ms, well before the shortest echo line of the room at 1215, so this sound
  // can't be the room's own.
  expect(channels[0]![336]).toBeCloseTo(0.5, 6);
  expect(channels[0]!.findIndex((sample) => sample !== 0)).toBe(336);
});

test.each(['soft', 'hard', 'tube', 'fuzz'])('the %s curve bends a loud sound down to its end', (curve) => {
  const samples = sine(4800, 100, 1);
  saturate(samples, 0.5, curve, 1);
  // A sine of amplitude 1 reaches the end of the curve, which is about 1.313 for all four names.
  expect(peakOf(samples)).toBeCloseTo(1 / Math.tanh(1), 2);
  const dry = sine(100, 100);
  saturate(dry, 0.5, curve, 0);
  expect(dry).toEqual(sine(100, 100));
});

test('widening to -1 leaves one signal on both sides', () => {
  const channels = [noise(100, 0.5, 1), noise(100, 0.5, 2)];
  // Must be taken before widening, which overwrites both channels.
  const mono = mixToMono(channels);
  widen(channels, -1);
  expect(difference(channels[0]!, mono)).toBeLessThan(1e-7);
  expect(difference(channels[1]!, mono)).toBeLessThan(1e-7);
});

test('the exciter adds harmonics to treble only', () => {
  const bass = sine(9600, 50);
  excite(bass, 48_000, 'tube', 1);
  expect(difference(bass, sine(9600, 50))).toBeLessThan(0.01);
  const treble = sine(9600, 6000);
  excite(treble, 48_000, 'tube', 1);
  expect(difference(treble, sine(9600, 6000))).toBeGreaterThan(0.1);
});

test('panning keeps the centre and silences the far side', () => {
  const pan = (value: number) => {
    const channels = [Float32Array.of(1), Float32Array.of(1)];
    applyPan(channels, value);
    return channels.map((samples) => samples[0]!);
  };
  // Exactly 1, since applyPan returns early at 0; cos(45°) × √2 might miss it by a rounding error.
  expect(pan(0)).toEqual([1, 1]);
  // The cosine of a rounded π/2 is about 6e-17 and not 0, hence the tolerance.
  expect(pan(100)[0]).toBeCloseTo(0, 9);
  expect(pan(100)[1]).toBeCloseTo(Math.SQRT2, 6);
  // A single channel has no other side to move to, so applyPan leaves it alone.
  const mono = [Float32Array.of(1)];
  applyPan(mono, 100);
  expect(mono[0]![0]).toBe(1);
});

test('a hiss is lowered, alone or with the whole voice', () => {
  const voice = sine(24_000, 200, 0.3);
  const hissing = sine(24_000, 6000, 0.3).map((sample, i) => sample + voice[i]!);
  // Measures the amplitude at 6 kHz by multiplying with a sine of that pitch. Over 12,000 samples
  // the squared sine adds up to 6000, hence the divisor. The 200 Hz voice makes 50 whole turns in
  // that stretch and cancels out.
  const treble = (samples: Float32Array) => {
    let level = 0;
    for (let i = 12_000; i < 24_000; i++) level += samples[i]! * Math.sin(2 * Math.PI * 6000 * i / 48_000) / 6000;
    return level;
  };
  const narrow = hissing.slice();
  // A hiss of 0.3 is about -10.5 dB, 19.5 dB over the threshold. At full amount the gain is then
  // about 0.105, which leaves some 0.03 of the hiss.
  deEss(narrow, 48_000, 6000, 2000, -30, 1);
  expect(treble(narrow)).toBeLessThan(0.05);
  expect(difference(narrow, voice, 12_000)).toBeLessThan(0.06);
  const broad = hissing.slice();
  deEss(broad, 48_000, 6000, 2000, -30, 1, { broadband: true });
  const lowered = treble(broad) / treble(hissing);
  expect(lowered).toBeLessThan(0.2);
  // One gain must act on voice and hiss alike, so the whole input times the factor measured at 6
  // kHz has to match.
  expect(difference(broad, hissing.map((sample) => sample * lowered), 12_000)).toBeLessThan(0.02);
  const only = hissing.slice();
  // The hiss stays below a threshold of 0 dB, so its gain is 1 and the band comes out alone at
  // full level.
  deEss(only, 48_000, 6000, 2000, 0, 1, { sibilanceOnly: true });
  expect(difference(only, sine(24_000, 6000, 0.3), 12_000)).toBeLessThan(0.02);
});

test('a sound field turns and is heard by two ears', () => {
  // A constant level of 1 in the first and the last channel is a sound from the front; the second
  // channel is the one that points left.
  const field = () => [1, 0, 0, 1].map((level) => new Float32Array(4800).fill(level));
  const turned = field();
  // What was in front is now at the left.
  rotateAmbisonic(turned, 90, 0, 0);
  // Rounding removes what is left of the cosine of 90°, and adding 0 turns -0 into 0, which
  // toEqual tells apart.
  expect(turned.map((samples) => Math.round(samples[0]! * 1e6) / 1e6 + 0)).toEqual([1, 1, 0, 0]);
  const [left, right] = binauralize(turned, 48_000);
  // The last sample is read because the ears' answer to a constant level has settled by then.
  expect(left!.at(-1)!).toBeGreaterThan(right!.at(-1)! + 0.3);
  const stereo = field().slice(0, 2);
  // Two channels are no full sound field, so the very same array comes back.
  expect(binauralize(stereo, 48_000)).toBe(stereo);
});
