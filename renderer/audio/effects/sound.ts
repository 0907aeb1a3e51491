import { biquadCoefficients, runBiquad } from '../kernels/biquad';
import type { ChannelBuffer } from '../types';
import type { ParamReader } from './params';

/** What surrounds a sound while an effect runs on it. */
export interface EffectContext {
  /** A room's answer at the sound's rate, for the convolution reverb. */
  impulse?: Float32Array;
  /** Where the sound begins on its clip or sequence, so that slow waves run on from one stretch to the next. */
  startSeconds: number;
  /** The longer sound that this is a piece of: an effect learns from it what it must know, such as the noise floor. */
  whole: WholeSound;
}

/** Changes a sound in place; its channels may be replaced. */
export type EffectProcessor = (sound: ChannelBuffer, params: ParamReader, context: EffectContext) => void;

/** Something is learned of it once, however many pieces ask. */
export class WholeSound {
  private readonly learned = new Map<string, unknown>();

  constructor(private readonly channels: readonly Float32Array[]) {}

  learn<T>(name: string, from: (channels: readonly Float32Array[]) => T): T {
    if (!this.learned.has(name)) this.learned.set(name, from(this.channels));
    return this.learned.get(name) as T;
  }
}

/** Runs one filter over every channel. */
export function filter(sound: ChannelBuffer, type: string, frequency: number, q: number, gainDb = 0): void {
  const coefficients = biquadCoefficients(type, frequency, q, sound.sampleRate, gainDb);
  for (const samples of sound.channels) runBiquad(samples, coefficients);
}
