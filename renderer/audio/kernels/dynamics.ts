import { LevelCurve } from './levelCurve';
import { dbToGain, gainToDb } from './levels';

export interface CompressorSettings {
  thresholdDb: number;
  ratio: number;
  attackMs: number;
  releaseMs: number;
  makeupDb: number;
  /** Width of the soft bend around the threshold. */
  kneeDb?: number;
}

/** How much of its distance a follower keeps from one sample to the next. */
export function followerCoefficient(milliseconds: number, sampleRate: number): number {
  return Math.exp(-1 / (milliseconds * 0.001 * sampleRate));
}

/** Small enough to stay in the processor's nearest memory. */
const PIECE = 4096;

/**
 * Multiplies each sample by what the curve says for the peak level around it. The level rises by the attack coefficient
 * and falls by the release coefficient.
 */
export function shapeByLevel(samples: Float32Array, attack: number, release: number, curve: LevelCurve): void {
  const scratch = new Float32Array(Math.min(PIECE, samples.length));
  let envelope = 0;
  for (let start = 0; start < samples.length; start += PIECE) {
    const piece = samples.subarray(start, start + PIECE);
    const gains = scratch.subarray(0, piece.length);
    envelope = followPeaks(piece, envelope, attack, release, gains);
    curve.apply(gains);
    for (let i = 0; i < piece.length; i++) piece[i]! *= gains[i]!;
  }
}

/** Writes the peak level at every sample, going on from `envelope`, and returns the last. */
export function followPeaks(
  samples: Float32Array,
  envelope: number,
  attack: number,
  release: number,
  levels: Float32Array,
): number {
  // Both speeds in one formula: noise makes a choice between them unpredictable, which costs more than the arithmetic.
  const steady = 1 - (attack + release) / 2;
  const rising = (release - attack) / 2;
  for (let i = 0; i < samples.length; i++) {
    const gap = Math.abs(samples[i]!) - envelope;
    envelope += gap * steady + Math.abs(gap) * rising;
    levels[i] = envelope;
  }
  return envelope;
}

/** Lowers what is louder than the threshold: `ratio` dB more at the input give 1 dB more. */
export function compress(samples: Float32Array, sampleRate: number, settings: CompressorSettings): void {
  const { thresholdDb, ratio, makeupDb } = settings;
  const knee = Math.max(0, settings.kneeDb ?? 0);
  const makeup = dbToGain(makeupDb);
  const curve = new LevelCurve((level) => {
    const over = gainToDb(level) - thresholdDb;
    if (Math.abs(over) < knee / 2) {
      return makeup * dbToGain(-(1 - 1 / ratio) * knee * ((over + knee / 2) / knee) ** 2 / 2);
    }
    return over > 0 ? makeup * dbToGain(-over * (1 - 1 / Math.max(1, ratio))) : makeup;
  }, dbToGain(thresholdDb - knee / 2));
  const attack = followerCoefficient(Math.max(0.05, settings.attackMs), sampleRate);
  shapeByLevel(samples, attack, followerCoefficient(Math.max(1, settings.releaseMs), sampleRate), curve);
}

/** Makes quiet passages quieter: every dB below the threshold becomes `ratio` dB. */
export function expand(
  samples: Float32Array,
  sampleRate: number,
  thresholdDb: number,
  ratio: number,
  attackMs = 5,
  releaseMs = 120,
): void {
  const threshold = dbToGain(thresholdDb);
  const excess = Math.max(1, ratio) - 1;
  const curve = new LevelCurve((level) => level > 1e-9 && level < threshold ? (level / threshold) ** excess : 1);
  const attack = followerCoefficient(Math.max(0.05, attackMs), sampleRate);
  shapeByLevel(samples, attack, followerCoefficient(Math.max(1, releaseMs), sampleRate), curve);
}

/** Closes while the sound is below the threshold. A range of 20 dB or more silences it. */
export function gate(
  samples: Float32Array,
  sampleRate: number,
  thresholdDb: number,
  attackMs: number,
  releaseMs: number,
  rangeDb = 20,
): void {
  const attack = followerCoefficient(Math.max(0.05, attackMs), sampleRate);
  const release = followerCoefficient(Math.max(1, releaseMs), sampleRate);
  const threshold = dbToGain(thresholdDb);
  const closed = Math.max(0, 1 - rangeDb / 20);
  let envelope = 0;
  let gain = 0;
  for (let i = 0; i < samples.length; i++) {
    const level = Math.abs(samples[i]!);
    envelope = level + (envelope - level) * (level > envelope ? attack : release);
    const target = envelope > threshold ? 1 : closed;
    gain = target + (gain - target) * (target > gain ? attack : release);
    samples[i]! *= gain;
  }
}
