import { widen } from './colour';

export interface ReverbSettings {
  /** 0 to 1, like every share here. */
  roomSize: number;
  damping: number;
  /** Gains of the room and of the sound itself. */
  wet: number;
  dry: number;
  /** 0: the room sounds alike on the left and the right, 1: as wide as it is. */
  width: number;
  preDelayMs: number;
  /** Absent: the room size. */
  decay?: number;
  earlyReflections?: number;
  lowDamping?: number;
  /** Gain of the room by channel. */
  channelLevels?: number[];
}

/** Lengths of the echo lines in samples at 44.1 kHz, chosen so that their echoes never fall together. */
const COMBS = [1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617];
const ALL_PASSES = [556, 441, 341, 225];
/** The lines of every channel but the first are longer by this, which makes the room wide. */
const SPREAD = 23;
/** Milliseconds. */
const REFLECTIONS = [7, 11, 17, 23, 31, 41];
const TANK_GAIN = 0.015;

const clampShare = (value: number, highest = 1): number => Math.min(highest, Math.max(0, value));

/** Puts a sound into a room: parallel echo lines, then all-pass lines that blur them. */
export function reverb(channels: Float32Array[], sampleRate: number, settings: ReverbSettings): void {
  const { wet, dry, width, channelLevels } = settings;
  const rooms = channels.map((samples, channel) => roomSound(samples, sampleRate, settings, channel));
  widen(rooms, width - 1);
  channels.forEach((samples, channel) => {
    const room = rooms[channel]!;
    const level = wet * (channelLevels?.[channel] ?? 1);
    for (let i = 0; i < samples.length; i++) samples[i] = samples[i]! * dry + room[i]! * level;
  });
}

function feedbackOf({ roomSize, decay = roomSize }: Pick<ReverbSettings, 'roomSize' | 'decay'>): number {
  return Math.min(0.985, Math.max(0.3, 0.7 + 0.2 * clampShare(roomSize) + 0.085 * clampShare(decay)));
}

/** Seconds until a room has fallen by 60 dB. */
export function reverbSeconds(settings: Pick<ReverbSettings, 'roomSize' | 'decay' | 'preDelayMs'>): number {
  const longest = COMBS.at(-1)! / 44_100;
  return settings.preDelayMs / 1000 + longest * Math.log(0.001) / Math.log(feedbackOf(settings));
}

function roomSound(samples: Float32Array, sampleRate: number, settings: ReverbSettings, channel: number): Float32Array {
  const size = clampShare(settings.roomSize);
  const feedback = feedbackOf(settings);
  const preDelay = Math.max(0, Math.round(settings.preDelayMs / 1000 * sampleRate));
  const spread = channel === 0 ? 0 : SPREAD;
  const lineFor = (length: number) =>
    new Float32Array(Math.max(8, Math.round((length + spread) * sampleRate / 44_100)));
  const input = new Float32Array(samples.length);
  for (let i = preDelay; i < input.length; i++) input[i] = samples[i - preDelay]! * TANK_GAIN;
  const sound = new Float32Array(samples.length);
  for (const length of COMBS) addComb(input, sound, lineFor(length), feedback, clampShare(settings.damping, 0.95));
  for (const length of ALL_PASSES) blur(sound, lineFor(length));
  lowerBass(sound, clampShare(settings.lowDamping ?? 0));
  const early = clampShare(settings.earlyReflections ?? 0);
  REFLECTIONS.forEach((milliseconds, tap) => {
    const seconds = (milliseconds + spread * 0.1 * (channel + 1)) / 1000;
    addDelayed(samples, sound, preDelay + Math.round(seconds * sampleRate * (0.5 + size)), early * (1 - tap / 6) / 2);
  });
  return sound;
}

function addComb(
  input: Float32Array,
  output: Float32Array,
  line: Float32Array,
  feedback: number,
  damping: number,
): void {
  let place = 0;
  let kept = 0;
  for (let i = 0; i < input.length; i++) {
    const echo = line[place]!;
    kept = echo + (kept - echo) * damping;
    line[place] = input[i]! + kept * feedback;
    place = place + 1 === line.length ? 0 : place + 1;
    output[i]! += echo;
  }
}

function blur(samples: Float32Array, line: Float32Array): void {
  let place = 0;
  for (let i = 0; i < samples.length; i++) {
    const echo = line[place]!;
    line[place] = samples[i]! + echo * 0.5;
    place = place + 1 === line.length ? 0 : place + 1;
    samples[i] = echo - samples[i]!;
  }
}

function lowerBass(samples: Float32Array, amount: number): void {
  if (amount === 0) return;
  let bass = 0;
  for (let i = 0; i < samples.length; i++) {
    bass = 0.995 * bass + 0.005 * samples[i]!;
    samples[i]! -= amount * bass;
  }
}

function addDelayed(input: Float32Array, output: Float32Array, delay: number, gain: number): void {
  if (gain === 0) return;
  for (let i = delay; i < output.length; i++) output[i]! += input[i - delay]! * gain;
}
