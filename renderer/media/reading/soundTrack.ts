import type { AudioSample, InputAudioTrack } from 'mediabunny';
import { audioSamples } from './audioSamples';
import { beginningOf, endOf } from './mediaFile';

/** Seconds by which sound may miss its expected place before it counts as a gap in the recording. */
const GAP = 0.02;

/** Where a sample begins, counted in its track's own samples from the file's beginning. */
interface Placed {
  start: number;
  sample: AudioSample;
}

/**
 * The track's sound from `from` up to `to` (seconds), each piece at its place. Containers round times, so a piece follows
 * the one before it unless something is missing between them.
 */
async function* placedSamples(track: InputAudioTrack, from: number, to: number): AsyncGenerator<Placed> {
  const rate = await track.getSampleRate();
  const fileBeginning = await beginningOf(track.input);
  const [beginning, resolution] = [await track.getFirstTimestamp() - fileBeginning, await track.getTimeResolution()];
  let expected: number | undefined;
  for await (const sample of audioSamples(track, from + fileBeginning, to + fileBeginning)) {
    const told = (sample.timestamp - fileBeginning) * rate;
    // Where times are coarser than samples, the first piece lies on the grid of equal pieces from the track's beginning.
    const piece = sample.numberOfFrames;
    const onGrid = beginning * rate + Math.round((told - beginning * rate) / piece) * piece;
    const isRounded = resolution < rate && Math.abs(onGrid - told) < 1.5 * rate / resolution;
    const isNext = expected !== undefined && Math.abs(expected - told) < GAP * rate;
    const start: number = isNext ? expected! : Math.round(isRounded ? onGrid : told);
    expected = start + piece;
    try {
      yield { start, sample };
    } finally {
      sample.close();
    }
  }
}

/** Samples `from` up to `to` of a track at its own rate, one array for each wanted channel. Silence where it has none. */
export async function readTrack(track: InputAudioTrack, channels: readonly number[], from: number, to: number): Promise<Float32Array[]> {
  const rate = await track.getSampleRate();
  const result = channels.map(() => new Float32Array(to - from));
  for await (const { start, sample } of placedSamples(track, from / rate, to / rate)) {
    const [first, last] = [Math.max(start, from), Math.min(start + sample.numberOfFrames, to)];
    if (first >= last) continue;
    const span = { frameOffset: first - start, frameCount: last - first, format: 'f32-planar' } as const;
    channels.forEach((channel, i) => {
      const planeIndex = Math.min(channel, sample.numberOfChannels - 1);
      sample.copyTo(result[i]!.subarray(first - from, last - from), { ...span, planeIndex });
    });
  }
  return result;
}

/** The largest sample of each channel in each of the track's equal spans, from the file's beginning to the track's end. */
export async function trackPeaks(track: InputAudioTrack, spanSeconds: number): Promise<Float32Array[]> {
  const span = await track.getSampleRate() * spanSeconds;
  const spans = Math.ceil((await endOf(track) - await beginningOf(track.input)) / spanSeconds);
  const peaks = Array.from({ length: await track.getNumberOfChannels() }, () => new Float32Array(spans));
  let samples = new Float32Array(0);
  for await (const { start, sample } of placedSamples(track, 0, Infinity)) {
    const count = sample.numberOfFrames;
    if (samples.length < count) samples = new Float32Array(count);
    for (const [planeIndex, own] of peaks.slice(0, sample.numberOfChannels).entries()) {
      sample.copyTo(samples.subarray(0, count), { planeIndex, format: 'f32-planar' });
      for (let i = Math.max(0, -start); i < count; i++) {
        const place = Math.floor((start + i) / span);
        const level = Math.abs(samples[i]!);
        if (level > own[place]!) own[place] = level;
      }
    }
  }
  return peaks;
}
