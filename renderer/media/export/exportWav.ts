import { sampleAt } from '../../audio/mix/frameSamples';
import type { Film } from '../../audio/soundMixer';
import type { SampleSize } from '../../audio/wav';
import { wavHeader, wavSamples } from '../../audio/wav';
import type { ExportRun, VideoExportOptions } from './exportVideo';
import { rangeOf } from './exportVideo';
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

/**
 * Writes the sound of a film, or of a range, in stereo, brought to a loudness in LUFS when one is given. Fails when it is
 * cancelled or when a file can't be heard.
 */
export async function exportWav(film: Film, { loudness, bits = 16, ...range }: WavOptions, run: WavRun): Promise<void> {
  const { frames, sink, onProgress, isCancelled = () => false } = run;
  const { start, end } = rangeOf(film, range);
  const { timebase, audioSampleRate } = film.sequence.settings;
  const length = sampleAt(end, audioSampleRate, timebase) - sampleAt(start, audioSampleRate, timebase);
  const cancelling = new AbortController();
  // Of two passes the first one measures.
  const measuring = loudness === undefined ? 0 : WRITTEN / 2;
  const report = (share: number) => {
    if (isCancelled()) cancelling.abort(new Error('cancelled'));
    else onProgress?.(share);
  };
  const pieces = filmSound({ ...film, start, end }, frames, {
    loudness, signal: cancelling.signal, onMeasured: (share) => report(share * measuring),
  });
  const header = wavHeader(length, audioSampleRate, 2, bits);
  await sink.write(0, header);
  let done = 0;
  for await (const { channels } of pieces) {
    await sink.write(header.length + done * 2 * bits / 8, wavSamples(channels, 1, bits));
    done += channels[0]?.length ?? 0;
    report(measuring + (WRITTEN - measuring) * done / length);
    cancelling.signal.throwIfAborted();
  }
}
