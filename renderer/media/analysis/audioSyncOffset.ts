import { fft } from '../../audio/kernels/fft';
import { bandOnsets, evened, onsetEnvelope } from './onsets';

export interface SyncOffset {
  /** By how much the same events come later in the first recording than in the second. */
  offsetSeconds: number;
  /** How far the best match stands out from the average one. Recordings that have nothing in common reach 7, others 20 and more. */
  confidence: number;
  /** How many times as alike the recordings are there as at any other lag: about 1 when it could as well be the next bar. */
  clearness: number;
  /** Whether the match is so much better than any other that more of the recordings would tell nothing new. */
  isClear: boolean;
}

/** Values of an envelope a second. */
const RATE = 200;
/** Samples, in which notes of a song fall into different bands. */
const WINDOW = 512;
/** From this clearness on, no other part of a long recording is asked. One bang in silence meets the loudest of the other less clearly. */
const CLEAR = 5;
/** From this clearness on, two stretches that tell the same are enough: songs with a steady beat are nearly as alike at the next one. */
const CLEAR_TWICE = 2;
/** Seconds by which clocks may drift apart from one stretch to the next. */
const DRIFT = 0.1;
/** A match that is less clear than this is doubtful: where recordings share but a steady beat or a loop, it may be off by some bars. */
export const AMBIGUOUS = 1.25;
/** Hz, from what a phone's microphone hears to what its loudspeaker plays. */
const BANDS = Array.from({ length: 8 }, (_, band) => [band, band + 1].map((edge) => 100 * 70 ** (edge / 8)) as [number, number]);

/** When sounds begin in a recording, {@link RATE} times a second: in all of it together, then in each band. */
export type Onsets = readonly Float64Array[];

/** That a recording begins is no sound of its own. */
export const onsetsOf = (samples: Float32Array, sampleRate: number): Onsets => [
  onsetEnvelope(samples, sampleRate, RATE),
  ...bandOnsets(samples, sampleRate, RATE, WINDOW, BANDS).map((onsets) => evened(onsets.fill(0, 0, 1))),
];

/** When sounds begin in a long recording, out of when they do in its stretches, which begin so many seconds after each other. */
export function joinOnsets(stretches: readonly Onsets[], seconds: number): Onsets {
  const startOf = (stretch: number) => stretch * seconds * RATE;
  const length = Math.max(...stretches.map(([together], i) => startOf(i) + together!.length));
  return stretches[0]!.map((_, band) => {
    const whole = new Float64Array(length);
    for (const [i, stretch] of stretches.entries()) whole.set(stretch[band]!, startOf(i));
    return whole;
  });
}

/** How alike two recordings are in all bands together, by how many values later the first one is. */
function likenessOf(first: Onsets, second: Onsets): (lag: number) => number {
  const length = 2 ** Math.ceil(Math.log2(Math.max(2, first[0]!.length + second[0]!.length)));
  const [real, imaginary] = [new Float64Array(length), new Float64Array(length)];
  const [re, im] = [new Float64Array(length), new Float64Array(length)];
  const isSilent = (onsets: Float64Array) => onsets.every((value) => value === 0);
  for (const [band, onsets] of first.entries()) {
    // Silence would be alike by what is rounded.
    if (isSilent(onsets) || isSilent(second[band]!)) continue;
    // Both go through one transform: the first as its real part, the second as its imaginary one.
    re.fill(0).set(onsets);
    im.fill(0).set(second[band]!);
    fft(re, im);
    for (let i = 0; i < length; i++) {
      const mirrored = (length - i) % length;
      const [ar, ai] = [re[i]! + re[mirrored]!, im[i]! - im[mirrored]!];
      const [br, bi] = [im[i]! + im[mirrored]!, re[mirrored]! - re[i]!];
      real[i]! += (ar * br + ai * bi) / 4;
      imaginary[i]! += (ai * br - ar * bi) / 4;
    }
  }
  fft(real, imaginary, true);
  return (lag) => real[(lag + length) % length]!;
}

interface Match extends Pick<SyncOffset, 'confidence' | 'clearness'> {
  lag: number;
}

/**
 * The lag at which two recordings are most alike, of those from the earliest to the latest. `reach` lags around it are the same match.
 * `byChance`: what would be alike of recordings that have nothing in common.
 */
function bestMatch(likeness: (lag: number) => number, byChance: (lag: number) => number, earliest: number, latest: number, reach: number): Match {
  let best = { lag: 0, likeness: 0 };
  let sum = 0;
  for (let lag = earliest; lag <= latest; lag++) {
    const value = likeness(lag);
    sum += Math.abs(value) / byChance(lag);
    if (value > best.likeness) best = { lag, likeness: value };
  }
  const mean = sum / (latest - earliest + 1) || 1;
  let next = mean * byChance(best.lag);
  for (let lag = earliest; lag <= latest; lag++) if (Math.abs(lag - best.lag) > reach) next = Math.max(next, likeness(lag));
  return { lag: best.lag, confidence: best.likeness / byChance(best.lag) / mean, clearness: best.likeness / next };
}

/** How much is heard of a recording before each of its values. */
function soundBefore(bands: Onsets): Float64Array {
  const sums = new Float64Array(bands[0]!.length + 1);
  for (let i = 0; i < sums.length - 1; i++) sums[i + 1] = bands.reduce((sum, onsets) => sum + onsets[i]! ** 2, sums[i]!);
  return sums;
}

/**
 * Of the lags at which two recordings are nearly as alike as at the best one, the one where they share most of what is heard. A loop
 * is as alike wherever a song repeats it, but what is sung over it belongs to one place.
 * What else is heard there counts by its root: noise may have hidden it from the other microphone.
 */
function ownPlace(first: Onsets, second: Onsets, likeness: (lag: number) => number, best: number): number {
  const [a, b] = [soundBefore(first), soundBefore(second)];
  const least = likeness(best) / AMBIGUOUS;
  const share = (lag: number) => {
    if (likeness(lag) < least) return 0;
    const [from, to] = [Math.max(0, lag), Math.min(a.length, b.length + lag) - 1];
    return likeness(lag) / ((a[to]! - a[from]!) * (b[to - lag]! - b[from - lag]!)) ** 0.25;
  };
  let own = best;
  for (let lag = 2 - b.length; lag < a.length - 1; lag++) if (share(lag) > share(own)) own = lag;
  return own;
}

/**
 * Finds how two recordings of the same events lie to each other, by when sounds begin. How loud all is together tells it through
 * noise. But equal bars of a song differ in their notes alone, and of its drums a phone hears little: that is
 * told by each band for itself. The clearer match of the two counts, the latter in doubt, and both tell its moment.
 */
function onsetsOffset(a: Onsets, b: Onsets, sampleRate: number): Omit<SyncOffset, 'isClear'> {
  const [together, apart] = [likenessOf(a.slice(0, 1), b.slice(0, 1)), likenessOf(a.slice(1), b.slice(1))];
  const [first, second] = [a[0]!.length, b[0]!.length];
  // It grows with the root of how much is compared.
  const byChance = (lag: number) => Math.sqrt(Math.min(first, second + lag) - Math.max(0, lag));
  const [earliest, latest] = [1 - second, first - 1];
  const reach = Math.round(WINDOW / sampleRate * RATE);
  const [loud, heard] = [together, apart].map((likeness) => bestMatch(likeness, byChance, earliest, latest, reach));
  const { lag: best, confidence, clearness } = loud!.clearness > Math.max(heard!.clearness, AMBIGUOUS) ? loud! : heard!;
  const lag = clearness < AMBIGUOUS && confidence > 0 ? ownPlace(a.slice(1), b.slice(1), apart, best) : best;
  const exact = bestMatch(
    (near) => together(near) * BANDS.length + apart(near), byChance, Math.max(earliest, lag - reach), Math.min(latest, lag + reach), reach,
  );
  return { offsetSeconds: (exact.confidence > 0 ? exact.lag : lag) / RATE, confidence, clearness };
}

/**
 * Finds how two long recordings of the same events lie to each other, by the first `seconds` of the shorter one that tell it clearly, or
 * else by the clearest. More would blur the match, since clocks drift apart by a tenth of a second and more within an hour. Its beginning
 * may be silent, or missing in the other.
 */
export function longOffset(a: Onsets, b: Onsets, sampleRate: number, seconds: number): SyncOffset {
  if (b[0]!.length > a[0]!.length) {
    const { offsetSeconds, ...found } = longOffset(b, a, sampleRate, seconds);
    return { offsetSeconds: -offsetSeconds, ...found };
  }
  const [length, step] = [b[0]!.length, seconds * RATE];
  let best = { offsetSeconds: 0, confidence: 0, clearness: 0 };
  let isClear = false;
  for (let at = 0, before: typeof best | undefined; at < length && !isClear; at += step) {
    // The last stretch is as long as the others: a short one could match anywhere.
    const from = Math.max(0, Math.min(at, length - step));
    const found = onsetsOffset(a, b.map((values) => values.subarray(from, from + step)), sampleRate);
    found.offsetSeconds -= from / RATE;
    // One bang that both stretches share would tell nothing new.
    const isToldAgain = before !== undefined && from === at && Math.abs(found.offsetSeconds - before.offsetSeconds) < DRIFT
      && Math.min(found.clearness, before.clearness) >= CLEAR_TWICE;
    isClear = found.clearness >= CLEAR || isToldAgain;
    before = found;
    // What only shares a steady beat is as alike at the next one. But a bang earlier on may have met another one more clearly.
    if (isToldAgain || found.clearness > best.clearness) best = found;
  }
  return { ...best, isClear };
}

/** Finds how two recordings of the same events lie to each other, by all of their samples. */
export const audioSyncOffset = (a: Float32Array, b: Float32Array, sampleRate: number): SyncOffset =>
  longOffset(onsetsOf(a, sampleRate), onsetsOf(b, sampleRate), sampleRate, Infinity);
