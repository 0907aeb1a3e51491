import { evalParam } from '../../../src/core/model/keyframes';
import { addScaled } from '../kernels/levels';
import type { ChannelBuffer, EffectChainEntry } from '../types';
import { applyDsp } from './applyDsp';
import type { EffectParams } from './params';
import { isMoving } from './params';
import { reachOf } from './reach';
import type { EffectContext } from './sound';
import { WholeSound } from './sound';

/** Where a sound stands among the keyframes of its effects. */
export interface EffectClock {
  /** Frames of the clip or the sequence at the first sample, with fractions. */
  startFrame: number;
  samplesPerFrame: number;
}

/** Finds the samples of an impulse file; nothing when it can't be read. */
export type ImpulseReader = (path: string, sampleRate: number) => Promise<Float32Array | undefined>;

/** Runs the effects one after the other. Animated parameters follow their keyframes. */
export async function runChain(
  chain: readonly EffectChainEntry[],
  sound: ChannelBuffer,
  clock: EffectClock,
  readImpulse: ImpulseReader,
): Promise<void> {
  for (const entry of chain) {
    const { impulse: path } = entry.params;
    const impulse = typeof path === 'string' && path ? await readImpulse(path, sound.sampleRate) : undefined;
    try {
      runEffect(entry, sound, clock, impulse);
    } catch (error) {
      throw new Error(`${entry.dsp}: ${error instanceof Error ? error.message : String(error)}`, { cause: error });
    }
  }
}

function runEffect(entry: EffectChainEntry, sound: ChannelBuffer, clock: EffectClock, impulse?: Float32Array): void {
  const { sampleRate } = sound;
  const startSeconds = clock.startFrame * clock.samplesPerFrame / sampleRate;
  const settings = settingsOver(entry, sound, clock);
  if (settings.length === 1) {
    applyDsp(entry.dsp, settings[0]!.params, sound, { startSeconds, impulse });
    return;
  }
  const whole = new WholeSound(sound.channels);
  const before = Math.round(reachOf(entry).before * sampleRate);
  const after = Math.round(reachOf(entry).after * sampleRate);
  let mixed: Float32Array[] = [];
  for (const { params, rise, from, to, fall } of settings) {
    const start = Math.max(0, rise - before);
    const piece = { sampleRate, channels: sound.channels.map((samples) => samples.slice(start, fall + after)) };
    const context: EffectContext = { startSeconds: startSeconds + start / sampleRate, whole, impulse };
    applyDsp(entry.dsp, params, piece, context);
    if (mixed.length === 0) mixed = piece.channels.map(() => new Float32Array(sound.channels[0]!.length));
    piece.channels.forEach((samples, channel) => {
      fade(samples, rise - start, from - start, 0);
      fade(samples, to - start, fall - start, 1);
      addScaled(mixed[channel]!.subarray(rise, fall), samples.subarray(rise - start, fall - start));
    });
  }
  sound.channels = mixed;
}

/** A straight line of gain from `level` to its opposite, over the samples from `from` up to `to`. */
function fade(samples: Float32Array, from: number, to: number, level: 0 | 1): void {
  for (let i = from; i < to; i++) samples[i]! *= Math.abs(level - (i - from) / (to - from));
}

/** Parameters that hold from one sample to another, coming in from `rise` on and gone at `fall`. */
interface Settings {
  params: EffectParams;
  rise: number;
  from: number;
  to: number;
  fall: number;
}

/** The values that an effect's parameters take while a sound lasts. Neighbours blend into each other. */
function settingsOver({ dsp, params }: EffectChainEntry, sound: ChannelBuffer, clock: EffectClock): Settings[] {
  const length = sound.channels[0]?.length ?? 0;
  const moving = Object.values(params).filter(isMoving);
  if (moving.length === 0 || length === 0) return [{ params, rise: 0, from: 0, to: length, fall: length }];

  const keyTimes = moving.flatMap((param) => param.keyframes.map((key) => Math.round(key.time)));
  const nearKey = new Set(keyTimes.flatMap((time) => [time - 1, time, time + 1]));
  // Each value costs its lead-in, so an effect that rings long is asked less often.
  const framesPerSecond = sound.sampleRate / clock.samplesPerFrame;
  const step = Math.max(1, Math.round(reachOf({ dsp, params }).before / 10 * framesPerSecond));
  const first = Math.floor(clock.startFrame);
  const last = Math.ceil(clock.startFrame + length / clock.samplesPerFrame);
  const sampleAt = (frame: number) =>
    Math.min(length, Math.max(0, Math.round((frame - clock.startFrame) * clock.samplesPerFrame)));

  const settings: (Settings & { key: string })[] = [];
  for (let frame = first; frame <= last; frame++) {
    if (frame !== first && frame !== last && frame % step !== 0 && !nearKey.has(frame)) continue;
    const values = Object.fromEntries(Object.entries(params).map(([id, param]) => [id, evalParam(param, frame)]));
    const key = JSON.stringify(values);
    const at = sampleAt(frame);
    const previous = settings.at(-1);
    if (previous?.key === key) {
      previous.to = previous.fall = at;
      continue;
    }
    if (previous) previous.fall = at;
    settings.push({ key, params: values, rise: previous?.to ?? 0, from: at, to: at, fall: at });
  }
  return settings;
}
