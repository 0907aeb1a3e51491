/*
 * Holds the loudness readings against FFmpeg, against passages computed one by one and against
 * levels that follow from simple tones. The meter fed in pieces has to agree with `kWeight`,
 * `meanSquare` and `blockLoudness` applied to the whole sound. The rest covers what is too short
 * or silent, the gains that normalise, the meters and the text shown for a reading.
 */
import { describe, expect, test } from 'vitest';
import { runFilter } from '../testing/ffmpeg';
import { noise, sine } from '../testing/signals';
import type { ChannelBuffer } from '../types';
import { blockLoudness, kWeight, LoudnessMeter, meanSquare, measureLoudness } from './loudness';
import {
  formatLoudness, loudnessNormalizeGain, peakLevelsDb, peakNormalizeGain, radarRange, readMeters, rmsLevelsDb,
} from './meters';

const stereo = (left: Float32Array, right = left): ChannelBuffer => ({ channels: [left, right], sampleRate: 48_000 });

/** Noise that rises and falls, so that gates and range have something to do. */
const LEVELS = [0.02, 0.3, 0.1, 0.0001, 0.5, 0.05];
/**
 * Each level lasts 192,000 samples, four seconds at 48 kHz, which is longer than the three seconds
 * of a short-term passage.
 */
const passages = (seed: number): Float32Array =>
  noise(192_000 * LEVELS.length, 1, seed).map((sample, i) => sample * LEVELS[Math.floor(i / 192_000)]!);

test('noise of changing level reads as in FFmpeg', () => {
  const sound = stereo(passages(1), passages(2));
  const { log } = runFilter('[0]ebur128', [sound.channels], { read: false });
  // The log also holds the readings of each moment, so the totals are looked up only after the
  // last "Summary".
  const summary = log.slice(log.lastIndexOf('Summary'));
  const judged = (name: string) => Number(new RegExp(`${name}:\\s+(-?[\\d.]+) LU`).exec(summary)?.[1]);
  const reading = measureLoudness(sound);
  expect(Math.abs(reading.integrated - judged('I'))).toBeLessThan(0.15);
  expect(Math.abs(reading.range - judged('LRA'))).toBeLessThan(0.5);
  const moments = [...log.matchAll(/M:\s*(-?[\d.]+)\s+S:\s*(-?[\d.]+)/g)];
  const loudest = (column: number) => Math.max(...moments.map((match) => Number(match[column])));
  expect(Math.abs(reading.momentaryMax - loudest(1))).toBeLessThan(0.15);
  expect(Math.abs(reading.shortTermMax - loudest(2))).toBeLessThan(0.15);
});

test.each([48_000, 44_100, 11_025])('at %i Hz a sound in pieces reads as its passages one by one', (sampleRate) => {
  const channels = [passages(3).subarray(0, sampleRate * 7), passages(4).subarray(0, sampleRate * 7)];
  const meter = new LoudnessMeter(sampleRate, 2);
  // 9001 samples are no multiple of the step between passages, so the pieces cut through passages
  // and the meter has to carry its filters and sums from one `add` to the next.
  for (let start = 0; start < sampleRate * 7; start += 9001) {
    meter.add(channels.map((samples) => samples.subarray(start, start + 9001)));
  }
  const weighted = channels.map((samples) => kWeight(samples, sampleRate));
  const passage = (index: number, seconds: number) => {
    // Step and length are rounded separately. At 11,025 Hz the step is 1103 samples and 0.4 s are
    // 4410, not four steps.
    const start = index * Math.round(sampleRate / 10);
    const squares = weighted.map((samples) => meanSquare(samples, start, start + Math.round(seconds * sampleRate)));
    return blockLoudness(squares, [1, 1]);
  };
  const { momentary, shortTerm } = meter.reading();
  // An empty list would pass the loops below, so the counts are checked first. Seven seconds have
  // room for 67 passages of 0.4 s and 41 of 3 s, a tenth of a second apart; at 11,025 Hz the
  // rounded step leaves 66 and 40.
  expect(momentary.length).toBeGreaterThan(65);
  expect(shortTerm.length).toBeGreaterThan(39);
  momentary.forEach((loudness, i) => expect(loudness).toBeCloseTo(passage(i, 0.4), 5));
  shortTerm.forEach((loudness, i) => expect(loudness).toBeCloseTo(passage(i, 3), 5));
});

describe('a sine of 1 kHz at -20 dBFS', () => {
  const tone = sine(48_000 * 2, 1000, 0.1);

  test('counts each channel that carries it', () => {
    // The power of the channels is added up, so the same tone on two channels reads 3 dB louder
    // than on one.
    expect(measureLoudness(stereo(tone)).integrated).toBeCloseTo(-20.3, 1);
    expect(measureLoudness({ channels: [tone], sampleRate: 48_000 }).integrated).toBeCloseTo(-23.3, 1);
  });

  test('counts more from behind and not at all in the bass channel', () => {
    const silent = new Float32Array(tone.length);
    const on = (channel: number) => measureLoudness({
      channels: Array.from({ length: 6 }, (_, i) => i === channel ? tone : silent), sampleRate: 48_000,
    }).integrated;
    expect(on(3)).toBe(-Infinity);
    // A channel behind the listener has its power multiplied by 1.41, which is about 1.5 dB.
    expect(on(4) - on(0)).toBeCloseTo(10 * Math.log10(1.41), 5);
  });

  test('is too short for some readings', () => {
    // Two seconds hold no passage of 3 s, and 0.39 s not even one of 0.4 s. Such readings are
    // -Infinity or empty rather than an error.
    expect(measureLoudness(stereo(tone))).toMatchObject({ shortTermMax: -Infinity, range: 0, shortTerm: [] });
    expect(measureLoudness(stereo(tone.subarray(0, 48_000 * 0.39))))
      .toMatchObject({ integrated: -Infinity, momentaryMax: -Infinity, momentary: [] });
  });
});

test('silence has no loudness and is not amplified', () => {
  const reading = measureLoudness(stereo(new Float32Array(96_000)));
  expect(reading.integrated).toBe(-Infinity);
  // Peaks of silence end at a finite -180 dB, unlike the loudness. The gain has to be 0 here, as
  // the distance from -Infinity to the target would be infinite.
  expect(reading.truePeak).toBeCloseTo(-180, 9);
  expect(loudnessNormalizeGain(reading, -23)).toBe(0);
});

test('gains that normalise stop at the peaks', () => {
  // 7 dB are wanted, but a peak at -4 dB may rise by only 3 to stay at -1. In the next line the
  // peak at -14 dB leaves 13 dB, so all 7 are given.
  expect(loudnessNormalizeGain({ integrated: -30, truePeak: -4 }, -23)).toBe(3);
  expect(loudnessNormalizeGain({ integrated: -30, truePeak: -14 }, -23)).toBe(7);
  const sound = stereo(Float32Array.of(0, -(10 ** (-6 / 20))), Float32Array.of(10 ** (-12 / 20), 0));
  // The channels peak at -6 and -12 dB. `max-peak` goes by the louder one, -1 + 6 = 5, and
  // `all-peaks` by the quieter one, -1 + 12 = 11, which carries the louder channel above 0 dB.
  expect(peakNormalizeGain(sound, -1, 'max-peak')).toBeCloseTo(5, 5);
  expect(peakNormalizeGain(sound, -1, 'all-peaks')).toBeCloseTo(11, 5);
});

test('meters show peak, mean level, clipping and the quietest sample', () => {
  const samples = new Float32Array(64).fill(0.5);
  samples[5] = -1;
  samples[32] = 0.05;
  const reading = readMeters([samples, new Float32Array(64)]);
  expect(reading.clipped).toEqual([true, false]);
  expect(reading.peaks[0]).toBe(0);
  expect(reading.peaks[1]).toBeCloseTo(-180, 9);
  // The valley is the smallest absolute value, 0.05 or -26 dB; the sample at -1 counts as the peak
  // and as clipped.
  expect(reading.valleys[0]).toBeCloseTo(-26.02, 2);
  // A full-scale sine has a mean square of one half, which is -3.01 dB.
  expect(rmsLevelsDb([sine(48_000, 100, 1)])[0]).toBeCloseTo(-3.01, 2);
  expect(peakLevelsDb([])).toEqual([]);
});

test('loudness is shown in its unit', () => {
  expect(formatLoudness(-21.37, 'LUFS')).toBe('-21.4 LUFS');
  // With a target given, the distance to it is shown: -20 is 3 above -23.
  expect(formatLoudness(-20, 'LU', -23)).toBe('3.0 LU');
  expect(formatLoudness(-Infinity, 'LU')).toBe('−∞');
  // The range reaches as far below the target as above it: -23 minus 9 and plus 9, then the same
  // with 18.
  expect(radarRange('ebu-9', -23)).toEqual([-32, -14]);
  expect(radarRange('ebu-18', -23)).toEqual([-41, -5]);
});
