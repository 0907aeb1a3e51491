import { sampleAt } from '../../audio/mix/frameSamples';
import type { Film } from '../../audio/soundMixer';
import type { SampleSize } from '../../audio/wav';
import { wavHeader, wavSamples } from '../../audio/wav';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { withOriginals } from './editingCopies';
import type { ExportRun, VideoExportOptions } from './exportVideo';
import { rangeOf } from './exportVideo';
import type { FilmRange, FilmSoundOptions } from './filmSound';
import { filmSound } from './filmSound';

export interface WavRun extends Omit<ExportRun, 'onProgress'> {
  /** Called with the share that is done, up to 0.9: whoever asked has the file to finish. */
  onProgress?: (share: number) => void;
}

const WRITTEN = 0.9;

export interface WavOptions extends Pick<VideoExportOptions, 'loudness' | 'startFrame' | 'endFrame'> {
  /** Absent: 16. */
  bits?: SampleSize;
}

/** A piece of a WAV file, and the share of the samples that is made with it. */
interface WavPiece {
  bytes: Uint8Array;
  share: number;
}

/** The WAV file of a film's sound, in stereo, from its beginning to its end. Fails when a file can't be heard. */
export async function* wavPieces(
  film: FilmRange, frames: SourceFrameCache, { bits = 16, ...options }: FilmSoundOptions & Pick<WavOptions, 'bits'>,
): AsyncGenerator<WavPiece> {
  const { timebase, audioSampleRate } = film.sequence.settings;
  const length = sampleAt(film.end, audioSampleRate, timebase) - sampleAt(film.start, audioSampleRate, timebase);
  yield { bytes: wavHeader(length, audioSampleRate, 2, bits), share: 0 };
  let done = 0;
  for await (const { channels } of filmSound(film, frames, options)) {
    done += channels[0]?.length ?? 0;
    yield { bytes: wavSamples(channels, 1, bits), share: done / length };
  }
}

/**
 * Writes the sound of a film, or of a range, in stereo, brought to a loudness in LUFS when one is given. Fails when it is
 * cancelled or when a file can't be heard.
 */
export async function exportWav(film: Film, { loudness, bits, ...range }: WavOptions, run: WavRun): Promise<void> {
  const { frames, sink, onProgress, isCancelled = () => false } = run;
  const cancelling = new AbortController();
  // Of two passes the first one measures.
  const measuring = loudness === undefined ? 0 : WRITTEN / 2;
  const report = (share: number) => {
    if (isCancelled()) cancelling.abort(new Error('cancelled'));
    else onProgress?.(share);
  };
  const pieces = wavPieces({ ...film, project: withOriginals(film.project), ...rangeOf(film, range) }, frames, {
    bits, loudness, signal: cancelling.signal, onMeasured: (share) => report(share * measuring),
  });
  let written = 0;
  for await (const { bytes, share } of pieces) {
    await sink.write(written, bytes);
    written += bytes.length;
    // The header is there before anything is measured.
    if (share > 0) report(measuring + (WRITTEN - measuring) * share);
    cancelling.signal.throwIfAborted();
  }
}
