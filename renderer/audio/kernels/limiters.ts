import { followerCoefficient, shapeByLevel } from './dynamics';
import { LevelCurve } from './levelCurve';
import { dbToGain, peakOf } from './levels';

/** Rounding to 32 bits must not lift a sample above its ceiling. */
function justBelow(ceilingDb: number): number {
  return dbToGain(ceilingDb) * (1 - 2 ** -23);
}

/** Keeps every sample under the ceiling. With a look-ahead the level begins to fall that long before a peak. */
export function lookAheadLimit(
  samples: Float32Array,
  sampleRate: number,
  ceilingDb: number,
  releaseMs = 100,
  lookAheadMs = 0,
): void {
  limitBy(samples, [samples], sampleRate, ceilingDb, releaseMs, lookAheadMs);
}

/** Limits all channels by one gain, so that a peak on one side doesn't move the stereo image. */
export function limitLinked(
  channels: Float32Array[],
  sampleRate: number,
  ceilingDb: number,
  releaseMs = 100,
  lookAheadMs = 0,
): void {
  const loudest = new Float32Array(channels[0]?.length ?? 0);
  for (const samples of channels) {
    for (let i = 0; i < loudest.length; i++) loudest[i] = Math.max(loudest[i]!, Math.abs(samples[i]!));
  }
  limitBy(loudest, channels, sampleRate, ceilingDb, releaseMs, lookAheadMs);
}

function limitBy(
  control: Float32Array,
  channels: Float32Array[],
  sampleRate: number,
  ceilingDb: number,
  releaseMs: number,
  lookAheadMs: number,
): void {
  const ceiling = justBelow(ceilingDb);
  if (peakOf(control) <= ceiling) return;
  const gains = Float64Array.from(control, (sample) => Math.min(1, ceiling / Math.abs(sample)));
  const ahead = Math.max(0, Math.round(lookAheadMs * 0.001 * sampleRate));
  holdBefore(gains, ahead);
  recover(gains, followerCoefficient(Math.max(1, releaseMs), sampleRate));
  // Over a stretch as long as the hold, the mean falls in a straight line and has arrived when the peak comes.
  average(gains, ahead + 1);
  for (const samples of channels) {
    for (let i = 0; i < samples.length; i++) samples[i]! *= gains[i]!;
  }
}

/** Each gain becomes the least of itself and the `ahead` that follow it. */
function holdBefore(gains: Float64Array, ahead: number): void {
  if (ahead === 0) return;
  // What may still become the least, from the least and latest to the place reached.
  const places = new Int32Array(gains.length);
  const values = new Float64Array(gains.length);
  let first = 0;
  let count = 0;
  for (let i = gains.length - 1; i >= 0; i--) {
    const gain = gains[i]!;
    while (count > first && values[count - 1]! >= gain) count--;
    places[count] = i;
    values[count] = gain;
    count++;
    if (places[first]! > i + ahead) first++;
    gains[i] = values[first]!;
  }
}

/** Gains fall at once and return towards 1 slowly. */
function recover(gains: Float64Array, release: number): void {
  let gain = 1;
  for (let i = 0; i < gains.length; i++) gains[i] = gain = Math.min(gains[i]!, 1 - (1 - gain) * release);
}

/** Each gain becomes the mean of itself and those before it, `count` in all. */
function average(gains: Float64Array, count: number): void {
  if (count === 1) return;
  const recent = new Float64Array(count).fill(gains[0] ?? 1);
  let sum = count * recent[0]!;
  for (let i = 0; i < gains.length; i++) {
    sum += gains[i]! - recent[i % count]!;
    recent[i % count] = gains[i]!;
    gains[i] = Math.min(1, sum / count);
  }
}

/** Bends loud samples towards the ceiling and lifts quiet ones a little. What would pass the ceiling stops there. */
export function softLimit(samples: Float32Array, ceilingDb: number, knee = 0.5): void {
  const ceiling = justBelow(ceilingDb);
  const whole = Math.tanh(1 + knee);
  for (let i = 0; i < samples.length; i++) {
    const bent = Math.tanh(samples[i]! / ceiling * (1 + knee)) / whole;
    samples[i] = ceiling * Math.min(1, Math.max(-1, bent));
  }
}

const MAXIMIZER_TARGET = 0.25;

/** Raises quiet passages towards -12 dBFS. The amount runs from 0, which does nothing, to 1. */
export function maximizeLoudness(channels: Float32Array[], sampleRate: number, amount: number): void {
  if (amount <= 0) return;
  const share = 1 - 1 / (1 + 3 * amount);
  const curve = new LevelCurve((level) =>
    level > 1e-5 && level < MAXIMIZER_TARGET ? (MAXIMIZER_TARGET / level) ** share : 1);
  const attack = followerCoefficient(5, sampleRate);
  const release = followerCoefficient(200, sampleRate);
  for (const samples of channels) {
    shapeByLevel(samples, attack, release, curve);
    softLimit(samples, -0.3);
  }
}
