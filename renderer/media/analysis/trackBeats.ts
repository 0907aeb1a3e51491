import { onsetEnvelope, onsetStrength, WINDOW as FRAME } from './onsets';

/** Samples between two readings of how much new sound begins. */
const HOP = 256;
const SLOWEST = 55;
const FASTEST = 215;
/** Beats per minute that most songs are near. */
const USUAL = 115;
/** How firmly beats keep their distance. */
const STEADINESS = 32;
/** Correlation of the onsets with themselves a beat later, below which there is no beat. */
const LEAST_PULSE = 0.15;
/** The strongest onset of a steady tone stays below this, a song's is far above. */
const LEAST_ONSET = 0.3;
/** Weight of loudness beside new notes. */
const LOUDNESS = 0.5;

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
  const [shortest = 1, longest = 1] = [FASTEST, SLOWEST].map((tempo) => Math.round(60 * hopsPerSecond / tempo));
  const values = Float64Array.from({ length: 2 * longest + 2 }, (_, lag) =>
    (lag < shortest - 1 || lag >= onsets.length / 2 ? 0 : likeness(lag)));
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
  for (let i = Math.max(0, scores.length - Math.ceil(distance)); i < scores.length; i++) {
    if (scores[i]! > scores[at]!) at = i;
  }
  const run: number[] = [];
  for (; at >= 0; at = previous[at]!) run.unshift(at);
  return run;
}

/**
 * How much begins at each hop; nothing at all in a steady sound. New notes in every band tell the tempo; how much
 * louder it gets tells the beat from what is played between two beats.
 */
function pulseOf(samples: Float32Array, sampleRate: number): Float64Array | undefined {
  const rate = sampleRate / HOP;
  const onsets = onsetStrength(samples, sampleRate, rate);
  // The recording's own beginning.
  onsets[0] = 0;
  if (!onsets.some((strength) => strength > LEAST_ONSET)) return undefined;
  const louder = onsetEnvelope(samples, sampleRate, rate);
  // A window tells of a sound once that is in its middle.
  return onsets.map((strength, i) => strength + LOUDNESS * Math.max(0, louder[i + FRAME / 2 / HOP]!));
}

/** The beats of a song in one channel, in seconds, ascending; none when it has no steady beat. */
export function trackBeats(samples: Float32Array, sampleRate: number): { beats: number[] } {
  const pulse = pulseOf(samples, sampleRate);
  const distance = pulse ? beatDistance(pulse, sampleRate / HOP) : 0;
  if (!pulse || !distance) return { beats: [] };
  // A sound begins where the window starts to rise over it.
  const earliest = FRAME * 0.72 / sampleRate;
  const beats = bestRun(pulse, distance).map((hop) => hop * HOP / sampleRate + earliest);
  // No window rises over a beat with which the song itself begins.
  const before = beats[0]! - distance * HOP / sampleRate;
  return { beats: Math.abs(before) < earliest ? [Math.max(0, before), ...beats] : beats };
}
