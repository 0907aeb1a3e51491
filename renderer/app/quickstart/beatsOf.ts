import { measure } from '../../media/analysis/measure';
import { mediaReaderFor } from '../../media/reading/mediaReaders';

const RATE = 22_050;
/** Seconds of a song that are listened to. */
const LISTENED = 300;

/** Goes on at the beats' mean distance up to the end of a longer song. */
export function carryOn(beats: readonly number[], duration: number): number[] {
  const [first, last] = [beats[0], beats.at(-1)];
  if (first === undefined || last === undefined || beats.length < 2 || duration <= LISTENED) return [...beats];
  const distance = (last - first) / (beats.length - 1);
  const missing = Math.max(0, Math.ceil((duration - last) / distance) - 1);
  return [...beats, ...Array.from({ length: missing }, (_, i) => last + (i + 1) * distance)];
}

/** The beats of a song file in seconds; none when it has no steady beat or no sound. */
export async function beatsOf(path: string): Promise<number[]> {
  const reader = await mediaReaderFor(path);
  const { hasAudio, duration } = reader.facts;
  if (!hasAudio) return [];
  const [samples] = await reader.pcm(0, Math.min(duration, LISTENED), RATE, 1);
  const beats = samples?.length ? await measure('beats', { samples, sampleRate: RATE }) : undefined;
  return carryOn(beats ?? [], duration);
}
