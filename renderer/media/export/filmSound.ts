import { exportSound, measureFilm } from '../../audio/exportSound';
import { dbToGain, scale } from '../../audio/kernels/levels';
import { loudnessNormalizeGain } from '../../audio/loudness/meters';
import type { Film } from '../../audio/soundMixer';
import { SoundMixer } from '../../audio/soundMixer';
import type { ChannelBuffer } from '../../audio/types';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { soundReader } from '../reading/soundService';

export interface FilmRange extends Film {
  start: number;
  end: number;
}

export interface FilmSoundOptions {
  /** LUFS that the whole should have. Absent: the mix stays as it is. */
  loudness?: number;
  signal?: AbortSignal;
  /** The share that is measured, 0 to 1. */
  onMeasured?: (share: number) => void;
}

/** The sound of a film second by second, brought to a loudness. That takes a first pass over the whole. */
export async function* filmSound(
  { start, end, ...film }: FilmRange,
  frames: SourceFrameCache,
  { loudness, signal, onMeasured }: FilmSoundOptions,
): AsyncGenerator<ChannelBuffer> {
  const mixer = new SoundMixer(soundReader(frames.urlFor));
  try {
    let gain = 1;
    if (loudness !== undefined) {
      const reading = await measureFilm(mixer, film, start, end, { signal, onProgress: onMeasured });
      gain = dbToGain(loudnessNormalizeGain(reading, loudness));
    }
    for await (const piece of exportSound(mixer, film, start, end, { signal })) {
      if (gain !== 1) for (const samples of piece.channels) scale(samples, gain);
      yield piece;
    }
  } finally {
    mixer.dispose();
  }
}
