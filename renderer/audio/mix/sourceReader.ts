import { resample, RESAMPLE_REACH } from '../kernels/resample';
import { stretchTime } from '../kernels/stretch';
import type { MixSource, ReadSound } from '../types';

/** How the samples of a mix are counted. */
export interface MixClock {
  sampleRate: number;
  samplesPerFrame: number;
}

/** Seconds before what is wanted from which a decoder is started: many codecs begin with wrong sound. */
const DECODER_LEAD = 0.1;
/** Seconds after a position that a window laid there may reach, moved as far as it can be. */
const WINDOW_REACH = 0.05;

const isNormalSpeed = (speed: number): boolean => Math.abs(speed - 1) < 1e-6;

/**
 * Speeds that set a recorder's clock right change the pitch by less than anybody hears, 4 hundredths of a semitone. Windows would
 * make voices rough.
 */
const KEEPS_PITCH_FROM = 0.002;

/** Whether the clip is put together from windows, each of which depends on the one before. */
export const keepsPitch = ({ maintainPitch, speed, clip }: MixSource): boolean =>
  maintainPitch && (clip.ramp !== undefined || Math.abs(speed - 1) > KEEPS_PITCH_FROM);

/** The most source seconds that pass in a second of the clip. */
export function highestSpeed({ speed, clip: { ramp } }: MixSource, { sampleRate, samplesPerFrame }: MixClock): number {
  let most = speed;
  ramp?.forEach((seconds, i) => {
    if (i > 0) most = Math.max(most, Math.abs(seconds - ramp[i - 1]!) * sampleRate / samplesPerFrame);
  });
  return most;
}

/** Where a sample of the clip lies in its source, in samples with their fraction. */
function positionOf({ speed, reverse, clip }: MixSource, clock: MixClock, sample: number): number {
  const { ramp, sourceStartSeconds } = clip;
  if (!ramp) return sourceStartSeconds * clock.sampleRate + sample * speed * (reverse ? -1 : 1);
  const frame = Math.min(ramp.length - 1, sample / clock.samplesPerFrame);
  const before = Math.min(ramp.length - 2, Math.floor(frame));
  return (ramp[before]! + (ramp[before + 1]! - ramp[before]!) * (frame - before)) * clock.sampleRate;
}

/** Reads clips along their time: at their speed, in their direction and at their pitch. */
export class SourceReader {
  constructor(private readonly read: ReadSound) {}

  /** The samples of a clip from `from` up to `to`, one array for each wanted channel of its source. */
  async along(source: MixSource, clock: MixClock, from: number, to: number): Promise<Float32Array[]> {
    if (source.clip.ramp || !isNormalSpeed(source.speed)) return this.atSpeed(source, clock, from, to);
    const start = Math.round(positionOf(source, clock, 0));
    if (!source.reverse) return this.span(source, clock, start + from, start + to);
    const channels = await this.span(source, clock, start - to, start - from);
    return channels.map((samples) => samples.toReversed());
  }

  private async atSpeed(source: MixSource, clock: MixClock, from: number, to: number): Promise<Float32Array[]> {
    const stretched = keepsPitch(source);
    const windowReach = Math.ceil(WINDOW_REACH * clock.sampleRate);
    // The last window must be whole to be heard.
    const end = stretched ? to + windowReach : to;
    const margin = stretched ? windowReach : Math.ceil(RESAMPLE_REACH * Math.max(1, highestSpeed(source, clock))) + 1;
    const ends = [positionOf(source, clock, from), positionOf(source, clock, end)];
    const first = Math.floor(Math.min(...ends)) - margin;
    const last = Math.ceil(Math.max(...ends)) + margin;
    const forwards = await this.span(source, clock, first, last);
    const channels = source.reverse ? forwards.map((samples) => samples.toReversed()) : forwards;
    const placeOf = (sample: number) => {
      const position = positionOf(source, clock, sample);
      return source.reverse ? last - position : position - first;
    };
    if (!stretched) return channels.map((samples) => resampleAlong(samples, clock, from, to, placeOf));
    return stretchTime(channels, end - from, clock.sampleRate, (sample) => placeOf(from + sample))
      .map((samples) => samples.subarray(0, to - from));
  }

  /** Samples of the source itself. Before its beginning and after its end is silence. */
  private async span(
    { path, channels }: MixSource,
    { sampleRate }: MixClock,
    from: number,
    to: number,
  ): Promise<Float32Array[]> {
    if (path === undefined || to <= 0) return [];
    const startSample = Math.max(0, from - Math.round(DECODER_LEAD * sampleRate));
    const length = to - startSample;
    const read = await this.read({ path, channels: channels.wanted, sampleRate, startSample, length });
    const skipped = Math.max(0, from) - startSample;
    return read.map((samples) => {
      const found = samples.subarray(skipped, skipped + to - from);
      if (found.length === to - from) return found;
      const span = new Float32Array(to - from);
      span.set(found.subarray(0, to - Math.max(0, from)), Math.max(0, -from));
      return span;
    });
  }
}

/** Speed is steady within a frame. */
function resampleAlong(
  samples: Float32Array,
  { samplesPerFrame }: MixClock,
  from: number,
  to: number,
  placeOf: (sample: number) => number,
): Float32Array {
  const result = new Float32Array(to - from);
  let start = from;
  while (start < to) {
    const nextFrame = Math.floor(start / samplesPerFrame + 1e-9) + 1;
    const end = Math.min(to, Math.max(start + 1, Math.ceil(nextFrame * samplesPerFrame)));
    const place = placeOf(start);
    resample(samples, result.subarray(start - from, end - from), place, (placeOf(end) - place) / (end - start));
    start = end;
  }
  return result;
}
