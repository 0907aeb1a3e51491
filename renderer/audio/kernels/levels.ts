import type { ChannelBuffer } from '../types';

/** dB to linear gain. */
export function dbToGain(db: number): number {
  return 10 ** (db / 20);
}

/** Linear level to dB. Silence reads -180 dB, never minus infinity. */
export function gainToDb(gain: number): number {
  return 20 * Math.log10(Math.max(1e-9, gain));
}

/** Silent channels of one length. */
export function makeChannelBuffer(count: number, length: number, sampleRate = 48_000): ChannelBuffer {
  return { channels: Array.from({ length: count }, () => new Float32Array(length)), sampleRate };
}

export function scale(samples: Float32Array, gain: number): void {
  if (gain === 1) return;
  for (let i = 0; i < samples.length; i++) samples[i]! *= gain;
}

export function applyGain(channels: Float32Array[], db: number): void {
  for (const samples of channels) scale(samples, dbToGain(db));
}

/** Left and right gain of equal power. `pan` runs from -100 to 100. */
export function panGains(pan: number): [number, number] {
  const angle = (Math.min(100, Math.max(-100, pan)) + 100) / 200 * (Math.PI / 2);
  return [Math.cos(angle), Math.sin(angle)];
}

/** Pans the first two channels: the centre changes nothing, a hard pan raises its side by 3 dB. */
export function applyPan(channels: Float32Array[], pan: number): void {
  const [left, right] = channels;
  if (!left || !right || pan === 0) return;
  const gains = panGains(pan);
  scale(left, gains[0] * Math.SQRT2);
  scale(right, gains[1] * Math.SQRT2);
}

/** The average of all channels. */
export function mixToMono(channels: Float32Array[]): Float32Array {
  const mono = new Float32Array(channels[0]?.length ?? 0);
  for (const samples of channels) addScaled(mono, samples, 1 / channels.length);
  return mono;
}

/** Adds as many samples as both arrays have. */
export function addScaled(target: Float32Array, samples: Float32Array, gain = 1): void {
  const length = Math.min(target.length, samples.length);
  for (let i = 0; i < length; i++) target[i]! += samples[i]! * gain;
}

/** Moves samples towards `wet`: 0 keeps them, 1 replaces them. */
export function blend(samples: Float32Array, wet: Float32Array, mix: number): void {
  for (let i = 0; i < samples.length; i++) samples[i] = samples[i]! * (1 - mix) + wet[i]! * mix;
}

/** The largest magnitude. */
export function peakOf(samples: Float32Array): number {
  let peak = 0;
  for (let i = 0; i < samples.length; i++) {
    const magnitude = Math.abs(samples[i]!);
    if (magnitude > peak) peak = magnitude;
  }
  return peak;
}

/** Seconds. */
const AROUND = 1;
const STEP = 0.05;

/** The largest magnitude of all channels within a second of every sample. It passes from one level to the next without steps. */
export function peaksAround(channels: readonly Float32Array[], sampleRate: number): Float32Array {
  const step = Math.round(STEP * sampleRate);
  const length = channels[0]?.length ?? 0;
  const reach = Math.round(AROUND / STEP);
  const pieces = Array.from({ length: Math.ceil(length / step) + 1 }, (_, i) =>
    Math.max(0, ...channels.map((samples) => peakOf(samples.subarray(i * step, (i + 1) * step)))));
  const levels = pieces.map((_, i) => Math.max(...pieces.slice(Math.max(0, i - reach), i + reach + 1)));
  return Float32Array.from({ length }, (_, i) => {
    const at = Math.floor(i / step);
    return levels[at]! + (levels[at + 1]! - levels[at]!) * (i / step - at);
  });
}
