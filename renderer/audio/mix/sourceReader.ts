import { resample, RESAMPLE_REACH } from '../kernels/resample';
import { stretchTime } from '../kernels/stretch';
import type { MixSource, ReadSound } from '../types';

/** Seconds before what is wanted from which a decoder is started: many codecs begin with wrong sound. */
const DECODER_LEAD = 0.1;
/** Seconds around a position that stretching in time may read. */
const STRETCH_REACH = 0.05;

const isNormalSpeed = (speed: number): boolean => Math.abs(speed - 1) < 1e-6;

/** Whether a source is fitted together from windows, which depends on where it begins. */
export const keepsPitch = ({ maintainPitch, speed, clip }: MixSource): boolean =>
  maintainPitch && (clip.ramp !== undefined || !isNormalSpeed(speed));

/** The most source seconds that pass in a second of the clip. */
export function highestSpeed({ speed, clip: { ramp } }: MixSource, secondsPerFrame: number): number {
  let most = speed;
  ramp?.forEach((seconds, i) => {
    if (i > 0) most = Math.max(most, Math.abs(seconds - ramp[i - 1]!) / secondsPerFrame);
  });
  return most;
}

/** Reads a clip's source along its time: at its speed, in its direction, at its pitch. */
export class SourceReader {
  constructor(private readonly read: ReadSound) {}

  /** The samples of the clip from `from` up to `to`, one array for each wanted channel. */
  async along(source: MixSource, from: number, to: number, sampleRate: number, samplesPerFrame: number): Promise<Float32Array[]> {
    const { ramp, sourceSeconds } = source.clip;
    if (!ramp && isNormalSpeed(source.speed)) {
      const start = Math.round(sourceSeconds * sampleRate);
      if (!source.reverse) return this.span(source, start + from, start + to, sampleRate);
      return (await this.span(source, start - to, start - from, sampleRate)).map((samples) => samples.toReversed());
    }

    const positionAt = (sample: number): number => {
      if (!ramp) return (sourceSeconds + sample / sampleRate * source.speed * (source.reverse ? -1 : 1)) * sampleRate;
      const frame = Math.min(ramp.length - 1, sample / samplesPerFrame);
      const before = Math.min(ramp.length - 2, Math.floor(frame));
      return (ramp[before]! + (ramp[before + 1]! - ramp[before]!) * (frame - before)) * sampleRate;
    };
    const stretched = keepsPitch(source);
    const runOut = stretched ? Math.round(STRETCH_REACH * sampleRate) : 0;
    const length = to - from + runOut;
    const speed = highestSpeed(source, samplesPerFrame / sampleRate);
    const margin = Math.ceil(stretched ? STRETCH_REACH * sampleRate : RESAMPLE_REACH * Math.max(1, speed)) + 1;
    const ends = [positionAt(from), positionAt(from + length) + runOut * (source.reverse ? -1 : 1)];
    const first = Math.floor(Math.min(...ends)) - margin;
    const last = Math.ceil(Math.max(...ends)) + margin;
    const found = await this.span(source, first, last, sampleRate);
    // Backwards, the sample that ends at a position is the one heard there.
    const channels = source.reverse ? found.map((samples) => samples.toReversed()) : found;
    const placeOf = (sample: number) => source.reverse ? last - positionAt(sample) : positionAt(sample) - first;
    if (stretched) {
      return stretchTime(channels, length, sampleRate, (sample) => placeOf(from + sample))
        .map((samples) => samples.subarray(0, to - from));
    }
    return channels.map((samples) => resampleAlong(samples, from, to, samplesPerFrame, placeOf));
  }

  /** Samples of the source itself. Before its beginning and after its end is silence. */
  private async span({ path, channels }: MixSource, from: number, to: number, sampleRate: number): Promise<Float32Array[]> {
    if (path === undefined || to <= 0) return [];
    const startSample = Math.max(0, from - Math.round(DECODER_LEAD * sampleRate));
    const read = await this.read({ path, channels: channels.wanted, sampleRate, startSample, length: to - startSample });
    const skipped = Math.max(0, from) - startSample;
    return read.map((samples) => {
      if (from >= 0 && samples.length >= skipped + to - from) return samples.subarray(skipped, skipped + to - from);
      const span = new Float32Array(to - from);
      span.set(samples.subarray(skipped), Math.max(0, -from));
      return span;
    });
  }
}

/** Speed is steady within a frame. */
function resampleAlong(
  samples: Float32Array,
  from: number,
  to: number,
  samplesPerFrame: number,
  placeOf: (sample: number) => number,
): Float32Array {
  const result = new Float32Array(to - from);
  let start = from;
  while (start < to) {
    const frame = Math.floor(start / samplesPerFrame + 1e-9);
    const end = Math.min(to, Math.max(start + 1, Math.ceil((frame + 1) * samplesPerFrame)));
    const place = placeOf(start);
    resample(samples, result.subarray(start - from, end - from), place, (placeOf(end) - place) / (end - start));
    start = end;
  }
  return result;
}
