import type { BiquadCoefficients, BiquadState } from '../kernels/biquad';
import { biquadCoefficients, runBiquad } from '../kernels/biquad';
import { gainToDb, peakOf } from '../kernels/levels';
import type { ChannelBuffer, LoudnessReading } from '../types';

/** LUFS below which a passage counts as silence. */
const ABSOLUTE_GATE = -70;

function weightingFilters(sampleRate: number): BiquadCoefficients[] {
  return [
    biquadCoefficients('highshelf', 1681.97, 0.7071, sampleRate, 3.999),
    biquadCoefficients('highpass', 38.13, 0.5003, sampleRate),
  ];
}

/** A copy in which every frequency is as loud as it sounds. */
export function kWeight(samples: Float32Array, sampleRate: number): Float32Array {
  const weighted = samples.slice();
  for (const filter of weightingFilters(sampleRate)) runBiquad(weighted, filter);
  return weighted;
}

/** How much each channel counts. Of six, the fourth carries only bass and the last two surround the listener. */
export function channelWeights(count: number): number[] {
  return count === 6 ? [1, 1, 1, 0, 1.41, 1.41] : Array.from({ length: count }, () => 1);
}

/** The mean square of the samples from `from` up to `to`. */
export function meanSquare(samples: Float32Array, from: number, to: number): number {
  let sum = 0;
  for (let i = from; i < to; i++) sum += samples[i]! ** 2;
  return sum / Math.max(1, to - from);
}

/** LUFS of a passage from the mean squares of its weighted channels. */
export function blockLoudness(meanSquares: readonly number[], weights: readonly number[]): number {
  return loudnessOf(meanSquares.reduce((sum, square, channel) => sum + square * (weights[channel] ?? 1), 0));
}

const loudnessOf = (power: number): number => -0.691 + 10 * Math.log10(Math.max(1e-12, power));

const mean = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length;

const loudest = (values: readonly number[]): number => values.reduce((most, value) => Math.max(most, value), -Infinity);

/**
 * Measures a sound that arrives piece by piece, however long. Of everything heard it keeps the energy up to certain
 * moments, so that a passage's power is one difference.
 */
export class LoudnessMeter {
  private readonly weights: number[];
  private readonly filters: BiquadCoefficients[];
  private readonly states: BiquadState[][];
  private readonly step: number;
  private readonly blockLength: number;
  private readonly windowLength: number;
  /** Where in a step passages begin or end, in samples. At the usual rates that is 0 alone. */
  private readonly moments: number[];
  private readonly energies: number[] = [];
  private energy = 0;
  private length = 0;
  private peak = 0;

  constructor(sampleRate: number, channelCount: number) {
    this.weights = channelWeights(channelCount);
    this.filters = weightingFilters(sampleRate);
    this.states = this.weights.map(() => this.filters.map(() => ({ x1: 0, x2: 0, y1: 0, y2: 0 })));
    this.step = Math.round(0.1 * sampleRate);
    this.blockLength = Math.round(0.4 * sampleRate);
    this.windowLength = Math.round(3 * sampleRate);
    const ends = [0, this.blockLength % this.step, this.windowLength % this.step];
    this.moments = [...new Set(ends)].sort((a, b) => a - b);
  }

  /** Takes the next samples of every channel. */
  add(channels: readonly Float32Array[]): void {
    const squares = new Float64Array(channels[0]?.length ?? 0);
    channels.forEach((samples, channel) => {
      this.peak = Math.max(this.peak, peakOf(samples));
      const weighted = samples.slice();
      this.filters.forEach((filter, i) => runBiquad(weighted, filter, this.states[channel]?.[i]));
      const weight = this.weights[channel] ?? 1;
      for (let i = 0; i < squares.length; i++) squares[i]! += weight * weighted[i]! ** 2;
    });
    let done = 0;
    while (done < squares.length) {
      const next = this.momentAt(this.energies.length) - this.length;
      if (next === 0) this.energies.push(this.energy);
      const until = next === 0 ? done : Math.min(squares.length, done + next);
      for (let i = done; i < until; i++) this.energy += squares[i]!;
      this.length += until - done;
      done = until;
    }
  }

  reading(): LoudnessReading {
    const blocks = this.powers(this.blockLength);
    const momentary = blocks.map(loudnessOf);
    const shortTerm = this.powers(this.windowLength).map(loudnessOf);
    return {
      integrated: gatedLoudness(blocks),
      momentaryMax: loudest(momentary),
      shortTermMax: loudest(shortTerm),
      range: loudnessRange(shortTerm),
      // Read on the straight lines between the samples, which never rise above them.
      truePeak: gainToDb(this.peak),
      momentary,
      shortTerm,
    };
  }

  private momentAt(index: number): number {
    const { moments, step } = this;
    return Math.floor(index / moments.length) * step + moments[index % moments.length]!;
  }

  /** Mean power of every whole passage of a length, one for each step. */
  private powers(length: number): number[] {
    const count = Math.max(0, Math.floor((this.length - length) / this.step) + 1);
    return Array.from({ length: count }, (_, i) => {
      const start = i * this.step;
      return (this.energyUntil(start + length) - this.energyUntil(start)) / length;
    });
  }

  private energyUntil(sample: number): number {
    if (sample === this.length) return this.energy;
    const { energies, moments, step } = this;
    return energies[Math.floor(sample / step) * moments.length + moments.indexOf(sample % step)]!;
  }
}

/** LUFS over the blocks that are neither silent nor 10 LU quieter than the rest. */
function gatedLoudness(powers: readonly number[]): number {
  const audible = powers.filter((power) => loudnessOf(power) > ABSOLUTE_GATE);
  if (audible.length === 0) return -Infinity;
  const gate = loudnessOf(mean(audible)) - 10;
  const counted = audible.filter((power) => loudnessOf(power) > gate);
  return loudnessOf(mean(counted.length ? counted : audible));
}

/** LU from the quietest tenth to the loudest twentieth. */
function loudnessRange(shortTerm: readonly number[]): number {
  const audible = shortTerm.filter((loudness) => loudness > ABSOLUTE_GATE);
  const gate = 10 * Math.log10(mean(audible.map((loudness) => 10 ** (loudness / 10)))) - 20;
  const counted = audible.filter((loudness) => loudness > gate).sort((a, b) => a - b);
  if (counted.length === 0) return 0;
  return counted[Math.floor(counted.length * 0.95)]! - counted[Math.floor(counted.length * 0.1)]!;
}

export function measureLoudness({ channels, sampleRate }: ChannelBuffer): LoudnessReading {
  const meter = new LoudnessMeter(sampleRate, channels.length);
  meter.add(channels);
  return meter.reading();
}
