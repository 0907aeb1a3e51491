import { fft, hannWindow } from '../../audio/kernels/fft';

/** Samples between two readings of how much new sound begins. */
const HOP = 256;
const FRAME = 1024;
const SLOWEST = 55;
const FASTEST = 215;
/** Beats per minute that most songs are near. */
const USUAL = 115;
/** How firmly beats keep their distance. */
const STEADINESS = 4;
/** Correlation of the onsets with themselves a beat later, below which there is no beat. */
const LEAST_PULSE = 0.08;
/** The loudest onset of a steady tone stays below this, a song's is far above. */
const LEAST_ONSET = 5;

/** How much new sound begins in each stretch of {@link HOP} samples: the growth of the spectrum, without its slow changes. */
function onsetsOf(samples: Float32Array): Float64Array {
  const window = hannWindow(FRAME);
  const count = Math.max(0, Math.floor((samples.length - FRAME) / HOP) + 1);
  const onsets = new Float64Array(count);
  const [real, imaginary] = [new Float64Array(FRAME), new Float64Array(FRAME)];
  let before = new Float64Array(FRAME / 2);
  let now = new Float64Array(FRAME / 2);
  for (let i = 0; i < count; i++) {
    for (let k = 0; k < FRAME; k++) real[k] = samples[i * HOP + k]! * window[k]!;
    imaginary.fill(0);
    fft(real, imaginary);
    let growth = 0;
    for (let bin = 1; bin < FRAME / 2; bin++) {
      const loudness = Math.log1p(100 * Math.hypot(real[bin]!, imaginary[bin]!));
      now[bin] = loudness;
      growth += Math.max(0, loudness - before[bin]!);
    }
    onsets[i] = i ? growth : 0;
    [before, now] = [now, before];
  }
  return levelled(onsets);
}

/** Takes away the average of the half second around each value, and everything below it. */
function levelled(values: Float64Array): Float64Array {
  const reach = 22;
  const sums = new Float64Array(values.length + 1);
  for (const [i, value] of values.entries()) sums[i + 1] = sums[i]! + value;
  return values.map((value, i) => {
    const [from, to] = [Math.max(0, i - reach), Math.min(values.length, i + reach + 1)];
    return Math.max(0, value - (sums[to]! - sums[from]!) / (to - from));
  });
}

/** The distance between beats, in hops; 0 when nothing repeats. */
function beatDistance(onsets: Float64Array, hopsPerSecond: number): number {
  const power = onsets.reduce((sum, value) => sum + value * value, 0) / onsets.length;
  const mean = onsets.reduce((sum, value) => sum + value, 0) / onsets.length;
  const spread = power - mean * mean;
  if (!(spread > 0)) return 0;
  const likeness = (lag: number) => {
    let sum = 0;
    for (let i = lag; i < onsets.length; i++) sum += onsets[i]! * onsets[i - lag]!;
    return (sum / (onsets.length - lag) - mean * mean) / spread;
  };
  const [shortest, longest] = [FASTEST, SLOWEST].map((tempo) => Math.round(60 * hopsPerSecond / tempo)) as [number, number];
  const values = Float64Array.from({ length: 2 * longest + 2 }, (_, lag) => (lag < shortest - 1 || lag >= onsets.length / 2 ? 0 : likeness(lag)));
  let best = 0;
  let bestScore = 0;
  for (let lag = shortest; lag <= longest; lag++) {
    // What repeats after one beat repeats after two as well.
    const pulse = values[lag]! + 0.5 * Math.max(values[2 * lag - 1]!, values[2 * lag]!, values[2 * lag + 1]!);
    const octaves = Math.log2(60 * hopsPerSecond / lag / USUAL);
    const score = pulse * Math.exp(-0.5 * (octaves / 0.9) ** 2);
    if (score > bestScore) [best, bestScore] = [lag, score];
  }
  if (values[best]! < LEAST_PULSE) return 0;
  // Between whole hops, by the parabola through the neighbours.
  const [left, top, right] = [values[best - 1]!, values[best]!, values[best + 1]!];
  const bend = left - 2 * top + right;
  return best + (bend < 0 ? 0.5 * (left - right) / bend : 0);
}

/** The run of onsets that keeps this distance best, as indexes. */
function bestRun(onsets: Float64Array, distance: number): number[] {
  const loudest = onsets.reduce((most, value) => Math.max(most, value), 0);
  const scores = new Float64Array(onsets.length);
  const previous = new Int32Array(onsets.length).fill(-1);
  const [near, far] = [Math.round(distance / 2), Math.round(distance * 2)];
  for (let i = 0; i < onsets.length; i++) {
    let most = 0;
    for (let step = near; step <= far && step <= i; step++) {
      const score = scores[i - step]! - STEADINESS * Math.log(step / distance) ** 2;
      if (score > most) {
        most = score;
        previous[i] = i - step;
      }
    }
    scores[i] = onsets[i]! / loudest + most;
  }
  let at = scores.length - 1;
  for (let i = Math.max(0, scores.length - Math.ceil(distance)); i < scores.length; i++) if (scores[i]! > scores[at]!) at = i;
  const run: number[] = [];
  for (; at >= 0; at = previous[at]!) run.unshift(at);
  return run;
}

/** The beats of a song in one channel, in seconds, ascending; none when it has no steady beat. */
export function trackBeats(samples: Float32Array, sampleRate: number): { beats: number[] } {
  const onsets = onsetsOf(samples);
  const distance = onsets.some((value) => value > LEAST_ONSET) ? beatDistance(onsets, sampleRate / HOP) : 0;
  if (!distance) return { beats: [] };
  // A sound begins where the window starts to rise over it.
  const beats = bestRun(onsets, distance).map((hop) => (hop * HOP + FRAME * 0.72) / sampleRate);
  return { beats };
}
