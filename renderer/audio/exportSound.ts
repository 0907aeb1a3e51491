import { makeChannelBuffer } from './kernels/levels';
import { LoudnessMeter } from './loudness/loudness';
import { sampleAt } from './mix/frameSamples';
import type { Film, MixOptions, SoundMixer } from './soundMixer';
import type { ChannelBuffer, LoudnessReading } from './types';

/** Seconds that are mixed before they are needed. */
const AHEAD = 6;

export interface ExportSoundOptions extends Pick<MixOptions, 'hardEdges'> {
  signal?: AbortSignal;
  /** Seconds of film in each piece; 1 when absent. */
  pieceSeconds?: number;
}

/**
 * The sound of a film from frame `start` up to `end`, piece by piece. The next ones are mixed while the last is used.
 * Silence comes as samples, so that the pieces add up to the film's length. Fails when a file can't be read, naming it.
 */
export async function* exportSound(
  mixer: SoundMixer,
  film: Film,
  start: number,
  end: number,
  { signal, pieceSeconds = 1, hardEdges }: ExportSoundOptions = {},
): AsyncGenerator<ChannelBuffer> {
  const { timebase, audioSampleRate } = film.sequence.settings;
  const frames = Math.max(1, Math.round(pieceSeconds * timebase.num / timebase.den));
  const mix = async (from: number): Promise<ChannelBuffer> => {
    const to = Math.min(end, from + frames);
    const sound = await mixer.render(film, from, to - from, { strict: true, hardEdges });
    if (sound) return sound;
    // Silence is there at once: an hour of it without a break would leave the window no time.
    await new Promise((resolve) => { setTimeout(resolve); });
    return makeChannelBuffer(2, sampleAt(to, audioSampleRate, timebase) - sampleAt(from, audioSampleRate, timebase));
  };
  const pieces: Promise<ChannelBuffer>[] = [];
  let next = start;
  for (let frame = start; frame < end; frame += frames) {
    for (; next < end && next < frame + frames + AHEAD * timebase.num / timebase.den; next += frames) {
      const piece = mix(next);
      // If it fails, that is met when it is its turn.
      piece.catch(() => undefined);
      pieces.push(piece);
    }
    const piece = await pieces.shift()!;
    signal?.throwIfAborted();
    yield piece;
  }
}

/** Measures a film as it will be exported. `onProgress` gets the share that is done. */
export async function measureFilm(
  mixer: SoundMixer,
  film: Film,
  start: number,
  end: number,
  { signal, onProgress }: { signal?: AbortSignal; onProgress?: (share: number) => void } = {},
): Promise<LoudnessReading> {
  const meter = new LoudnessMeter(film.sequence.settings.audioSampleRate, 2);
  const pieceSeconds = 4;
  const { num, den } = film.sequence.settings.timebase;
  let done = 0;
  for await (const { channels } of exportSound(mixer, film, start, end, { signal, pieceSeconds })) {
    meter.add(channels);
    done += pieceSeconds * num / den;
    onProgress?.(Math.min(1, done / (end - start)));
  }
  return meter.reading();
}
