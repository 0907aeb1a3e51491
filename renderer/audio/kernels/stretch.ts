/**
 * Plays sounds at another speed and the same pitch: windows of 40 ms, unless others are wanted, are taken from where the time map points and laid
 * over each other, each moved by up to 8 ms to where it fits best. All channels move together, so that the stereo image
 * stands still. `positionAt` gives the source sample for a sample of the result. A last incomplete window stays silent.
 */
export function stretchTime(
  channels: readonly Float32Array[],
  length: number,
  sampleRate: number,
  positionAt: (sample: number) => number,
  windowSeconds = 0.04,
): Float32Array[] {
  const size = Math.round(windowSeconds * sampleRate);
  const hop = Math.floor(size / 2);
  const search = Math.round(0.008 * sampleRate);
  const window = Float64Array.from({ length: size }, (_, k) => 0.5 - 0.5 * Math.cos(2 * Math.PI * k / (size - 1)));
  const result = channels.map(() => new Float32Array(length));
  const weights = new Float32Array(length);
  const available = channels[0]?.length ?? 0;
  let written = 0;
  for (let start = 0; start + size <= length; start += hop) {
    const wanted = Math.round(positionAt(start));
    let best = wanted;
    let bestScore = -Infinity;
    for (let from = wanted - search; from <= wanted + search; from += 4) {
      if (from < 0 || from + size > available) continue;
      const score = likeness(result, start, channels, from, hop);
      if (score > bestScore) [best, bestScore] = [from, score];
    }
    if (best < 0 || best + size > available) break;
    channels.forEach((samples, channel) => {
      const target = result[channel]!;
      for (let k = 0; k < size; k++) target[start + k]! += samples[best + k]! * window[k]!;
    });
    for (let k = 0; k < size; k++) weights[start + k]! += window[k]!;
    written = start + size;
  }
  for (const samples of result) {
    for (let i = 0; i < written; i++) if (weights[i]! > 0.001) samples[i]! /= weights[i]!;
  }
  return result;
}

/** How well the source from a sample on goes on what is already written. Every eighth sample is enough to tell. */
function likeness(
  written: readonly Float32Array[],
  start: number,
  source: readonly Float32Array[],
  from: number,
  length: number,
): number {
  let sum = 0;
  for (let channel = 0; channel < written.length; channel++) {
    const [a, b] = [written[channel]!, source[channel]!];
    for (let k = 0; k < length; k += 8) sum += a[start + k]! * b[from + k]!;
  }
  return sum;
}

/** Plays a sound `speed` times faster at the same pitch. At normal speed the sound itself comes back. */
export function stretchPreservingPitch(samples: Float32Array, speed: number, sampleRate: number): Float32Array {
  if (Math.abs(speed - 1) < 0.0001) return samples;
  return stretchTime([samples], Math.round(samples.length / speed), sampleRate, (sample) => sample * speed)[0]!;
}
