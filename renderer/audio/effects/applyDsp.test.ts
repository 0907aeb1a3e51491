import { describe, expect, test } from 'vitest';
import { AUDIO_EFFECTS } from '../../../src/core/catalogue/effectRegistry';
import { defaultParamValues } from '../../../src/core/model/params';
import { dbToGain, gainToDb, peakOf } from '../kernels/levels';
import { reverb } from '../kernels/reverb';
import { rmsLevelsDb } from '../loudness/meters';
import { runFilter } from '../testing/ffmpeg';
import { difference, noise, sine } from '../testing/signals';
import type { ChannelBuffer } from '../types';
import { applyDsp } from './applyDsp';
import type { EffectParams } from './params';

const stereo = (length = 24_000): ChannelBuffer =>
  ({ channels: [noise(length, 0.3, 1), noise(length, 0.3, 2)], sampleRate: 48_000 });

const everyEffect = AUDIO_EFFECTS.map((definition) => [definition.id, definition] as const);

test.each(everyEffect)('%s leaves a sound of its length', (_, definition) => {
  const sound = stereo(48_000);
  expect(applyDsp(definition.dsp!, defaultParamValues(definition), sound)).toBe(sound);
  expect(sound.channels).toHaveLength(2);
  const silent = definition.id === 'mute-audio';
  for (const samples of sound.channels) {
    expect(samples).toHaveLength(48_000);
    expect(samples.every(Number.isFinite)).toBe(true);
    expect(peakOf(samples.subarray(20_000, 30_000)) > 0.01).toBe(!silent);
  }
});

/** Gains that a constant sound of 1 on both sides meets. */
function gains(dsp: string, params: EffectParams): number[] {
  const sound = { channels: [Float32Array.of(1), Float32Array.of(1)], sampleRate: 48_000 };
  return applyDsp(dsp, params, sound).channels.map((samples) => samples[0]!);
}

test.each<[string, EffectParams, [number, number]]>([
  ['gain', { left: 6, right: -20, link: true }, [dbToGain(6), dbToGain(6)]],
  ['gain', { left: 6, right: -20, link: false }, [dbToGain(6), dbToGain(-20)]],
  ['gain', { level: -12 }, [dbToGain(-12), dbToGain(-12)]],
  ['gain', { level: { animated: false, value: -12, keyframes: [] } }, [dbToGain(-12), dbToGain(-12)]],
  ['gain', { level: -12, bypass: true }, [1, 1]],
  ['channel-gain', { left: -6, right: 3 }, [dbToGain(-6), dbToGain(3)]],
  ['pan', { balance: 100 }, [0, Math.SQRT2]],
  ['audio-channel-mixer', { leftToLeft: 50, rightToLeft: 20, rightToRight: 100, invertPhase: true }, [0.7, -1]],
  ['invert-audio', {}, [-1, -1]],
  ['loudness-radar', {}, [1, 1]],
  ['no such kind', {}, [1, 1]],
])('%s with %o', (dsp, params, expected) => {
  gains(dsp, params).forEach((gain, i) => expect(gain).toBeCloseTo(expected[i]!, 5));
});

/** dB by which an effect changes a tone that has settled. */
function response(dsp: string, params: EffectParams, hz: number): number {
  const sound = applyDsp(dsp, params, { channels: [sine(96_000, hz)], sampleRate: 48_000 });
  const [level] = rmsLevelsDb([sound.channels[0]!.subarray(48_000, 90_000)]);
  return level! - gainToDb(0.5 * Math.SQRT1_2);
}

describe('filters', () => {
  test('the hum remover cuts the hum and its harmonics', () => {
    const params = { frequency: 50, reduction: 50, harmonics: 4, q: 20 };
    for (const hz of [50, 100, 150, 200]) expect(response('notch', params, hz)).toBeCloseTo(-15, 0);
    expect(response('notch', params, 250)).toBeGreaterThan(-0.5);
  });

  test('the graphic equaliser spreads its bands evenly and skips what nobody hears', () => {
    const bands = Object.fromEntries(Array.from({ length: 20 }, (_, i) => [`b${i}`, 0]));
    expect(response('graphic-eq', { ...bands, b19: 6 }, 16_000)).toBeCloseTo(6, 1);
    expect(response('graphic-eq', { ...bands, b0: 6 }, 31)).toBeCloseTo(6, 1);
    expect(response('graphic-eq', { ...bands, b5: 0.005 }, 160)).toBe(response('graphic-eq', bands, 160));
  });

  test('the drawn filter reads dB between its points', () => {
    const curve = [0, -20, 0.5, 0, 1, 0];
    expect(response('fft-filter', { curve }, 6000)).toBeCloseTo(-10, 0);
    expect(response('fft-filter', { curve }, 15_000)).toBeCloseTo(0, 0);
  });

  test('a whole equaliser answers as FFmpeg\'s', () => {
    const bands = { band1Freq: 300, band1Gain: 6, band1Q: 2, band4Freq: 5000, band4Gain: -9 };
    const params = { hpEnabled: true, hpFreq: 100, ...bands, output: 2 };
    const sound = applyDsp('parametric-eq', params, { channels: [noise(24_000)], sampleRate: 48_000 });
    const judge = runFilter('[0]highpass=f=100:t=q:w=0.707:r=f64,equalizer=f=300:t=q:w=2:g=6:r=f64,'
      + 'equalizer=f=5000:t=q:w=1:g=-9:r=f64,volume=2dB:precision=double', [[noise(24_000)]]).samples;
    expect(difference(sound.channels[0]!, judge)).toBeLessThan(1e-5);
  });
});

test('the middle settings of the multiband compressor rule two bands', () => {
  const params = { midGain: -20, lowThreshold: 0, midThreshold: 0, highThreshold: 0, limiter: 0 };
  expect(response('multiband-compressor', params, 300)).toBeLessThan(-10);
  expect(response('multiband-compressor', params, 1000)).toBeLessThan(-3);
  expect(response('multiband-compressor', params, 30)).toBeGreaterThan(-2);
});

test('bands that are lifted or lowered leave no hole where they meet', () => {
  const thresholds = { lowThreshold: 0, midThreshold: 0, highThreshold: 0, limiter: 0 };
  for (const lowGain of [-12, 5]) {
    const levels = [30, 60, 100, 120, 150, 250, 600].map((hz) => response('multiband-compressor', { ...thresholds, lowGain }, hz) / lowGain);
    expect(levels[0]).toBeCloseTo(1, 1);
    expect(levels.at(-1)).toBeCloseTo(0, 1);
    expect(levels).toEqual(levels.toSorted((a, b) => b - a));
  }
});

test('a surround reverb fills in what it does not define', () => {
  const params = { size: 60, decay: 50, wet: 25, centerLevel: 50, lfeLevel: 0 };
  const sound = applyDsp('reverb', params, stereo());
  const expected = stereo();
  reverb(expected.channels, 48_000, {
    roomSize: 0.6, decay: 0.5, wet: 0.25, dry: 0.8, width: 1, damping: 0.5, lowDamping: 0.2, earlyReflections: 0.2,
    preDelayMs: 20, channelLevels: [1, 1, 1, 0, 1, 1],
  });
  expect(sound).toEqual(expected);
});

test('a room from a file replaces the one that is worked out', () => {
  const params = { mix: 100, dampingHF: 0 };
  const echo = new Float32Array(101);
  echo[100] = 0.5;
  const sound = applyDsp('convolution-reverb', params, stereo(), { impulse: echo });
  expect(difference(sound.channels[0]!.subarray(100), stereo().channels[0]!.subarray(0, 23_900))).toBeLessThan(1e-5);
});

test('distortion drives a quiet stereo sound as hard as a loud one, and mono as it comes', () => {
  const distorted = (level: number, channels: number) => applyDsp('distortion', { drive: 80 }, {
    channels: Array.from({ length: channels }, () => sine(4800, 100, level)), sampleRate: 48_000,
  }).channels[0]!.map((sample) => sample / level);
  expect(difference(distorted(0.01, 2), distorted(0.5, 2))).toBeLessThan(1e-4);
  expect(difference(distorted(0.01, 1), distorted(0.5, 1))).toBeGreaterThan(1);
});

test('sound fields need four channels', () => {
  const sound = stereo(100);
  expect(applyDsp('ambisonic-binauralizer', { pan: 90 }, sound)).toEqual(stereo(100));
  const field = { channels: [1, 2, 3, 4].map((seed) => noise(100, 0.3, seed)), sampleRate: 48_000 };
  expect(applyDsp('ambisonic-binauralizer', {}, field).channels).toHaveLength(2);
});
