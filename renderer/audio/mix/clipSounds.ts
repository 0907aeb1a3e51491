import type { ImpulseReader } from '../effects/chain';
import { runChain } from '../effects/chain';
import type { Reach } from '../effects/reach';
import { reachOfChain } from '../effects/reach';
import { addScaled, dbToGain, scale } from '../kernels/levels';
import type { MixSource, ReadSound } from '../types';
import { ByteCache, bytesOfChannels } from './byteCache';
import { highestSpeed, keepsPitch, SourceReader } from './sourceReader';
import type { StretchLayout } from './stretches';
import { cutFromStretches } from './stretches';

/** Spectral effects read frames of up to so many samples. Stretches begin at multiples, so that all read the same. */
const FRAME = 8192;
/** About 11 s at 48 kHz: long enough to learn the noise of a room from. */
const LONG_STRETCH = 64 * FRAME;
/** Where no sample depends on its neighbours a stretch only saves seeking. */
const SHORT_STRETCH = 16 * FRAME;
const SEAM = FRAME;
/** Seconds until windows laid over each other have found their places. */
const STRETCHING: Reach = { before: 0.1, after: 0.05 };

/** How the samples of a mix are counted. */
export interface MixClock {
  sampleRate: number;
  samplesPerFrame: number;
}

/**
 * The finished sound of clips: read, brought to their speed, run through their effects. It is made in long stretches
 * that are aligned to the clip and begin early, so that filters, rooms and decoders have settled, and kept for as long
 * as there is room.
 */
export class ClipSounds {
  private readonly reader: SourceReader;
  private readonly stretches: ByteCache<Float32Array[]>;

  constructor(read: ReadSound, private readonly readImpulse: ImpulseReader, bytes: number) {
    this.reader = new SourceReader(read);
    this.stretches = new ByteCache(bytes, bytesOfChannels);
  }

  /** One part of a clip in the channels of the mix, or no channels at all. Not to be changed: it may be kept. */
  async part(source: MixSource, clock: MixClock, outputs: number): Promise<Float32Array[]> {
    if (source.path === undefined) return [];
    const { offsetSamples } = source.clip;
    const reach = reachOfSource(source);
    const layout = layoutFor(source, reach, clock);
    return cutFromStretches(offsetSamples, offsetSamples + source.durationSamples, layout, (index) => {
      const start = index * layout.length;
      const end = Math.min(source.clip.lengthSamples, start + layout.length + layout.seam);
      return this.stretches.get(stretchKey(source, clock, outputs, start, end, reach), () =>
        this.render(source, clock, outputs, start, end, reach));
    });
  }

  private async render(
    source: MixSource,
    clock: MixClock,
    outputs: number,
    start: number,
    end: number,
    reach: Reach,
  ): Promise<Float32Array[]> {
    const { sampleRate, samplesPerFrame } = clock;
    const { lengthSamples } = source.clip;
    // Around the clip is silence, of which an effect needs no more than a frame.
    const before = Math.ceil(reach.before * sampleRate / FRAME) * FRAME;
    const from = Math.max(start - before, before && -FRAME);
    const to = Math.min(end + Math.ceil(reach.after * sampleRate), lengthSamples + (reach.after && FRAME));
    const [first, last] = [Math.max(0, from), Math.min(lengthSamples, to)];
    const read = await this.reader.along(source, first, last, sampleRate, samplesPerFrame);
    if (read.length === 0) return [];
    const channels = channelsOf(source, read, outputs);
    if (source.effects.length === 0 && source.gainDb === 0) {
      return channels.map((samples) => samples.subarray(start - first, end - first));
    }
    const sound = { sampleRate, channels: channels.map((samples) => placed(samples, first - from, to - from, source.gainDb)) };
    await runChain(source.effects, sound, { startFrame: from / samplesPerFrame, samplesPerFrame }, this.readImpulse);
    return sound.channels.map((samples) => samples.slice(start - from, end - from));
  }
}

/** A copy at its place in a longer sound. */
function placed(samples: Float32Array, start: number, length: number, gainDb: number): Float32Array {
  const result = new Float32Array(length);
  result.set(samples, start);
  scale(result, dbToGain(gainDb));
  return result;
}

function reachOfSource(source: MixSource): Reach {
  const { before, after } = reachOfChain(source.effects);
  if (!keepsPitch(source)) return { before, after };
  return { before: before + STRETCHING.before, after: after + STRETCHING.after };
}

/** Fast clips come in shorter stretches: each reads as much more of its source. */
function layoutFor(source: MixSource, { before, after }: Reach, { sampleRate, samplesPerFrame }: MixClock): StretchLayout {
  const joined = before > 0 || after > 0;
  const speed = Math.max(1, highestSpeed(source, samplesPerFrame / sampleRate));
  const frames = Math.max(1, Math.floor((joined ? LONG_STRETCH : SHORT_STRETCH) / FRAME / speed));
  return { length: frames * FRAME, seam: joined ? SEAM : 0 };
}

/** Everything that shapes a stretch. Where the clip ends matters only if the stretch comes near its end. */
function stretchKey(
  source: MixSource,
  clock: MixClock,
  outputs: number,
  start: number,
  end: number,
  reach: Reach,
): string {
  const { path, speed, reverse, maintainPitch, gainDb, channelMap, effects, channels, clip } = source;
  const heardEnd = Math.min(clip.lengthSamples, end + Math.ceil(reach.after * clock.sampleRate) + FRAME);
  const { ramp, sourceSeconds } = clip;
  return JSON.stringify([
    path, speed, reverse, maintainPitch, gainDb, channelMap, effects, channels, sourceSeconds, ramp && [...ramp],
    clock, outputs, start, end, heardEnd,
  ]);
}

/** Which source channels the mix's channels carry. */
function channelsOf({ channelMap, channels }: MixSource, read: Float32Array[], outputs: number): Float32Array[] {
  if (channels.kind === 'field') return read;
  if (channels.kind === 'surround' && outputs === 2) return foldSurround(read);
  return Array.from({ length: outputs }, (_, output) => {
    const wanted = channelMap?.length ? channelMap[Math.min(output, channelMap.length - 1)]! : Math.min(output, read.length - 1);
    return read[channels.wanted.indexOf(wanted)] ?? read[0]!;
  });
}

/** Left, right, centre, bass, left and right surround to two channels. Speech comes from the centre. */
function foldSurround([left, right, center, , leftBehind, rightBehind]: Float32Array[]): Float32Array[] {
  return [[left!, leftBehind!], [right!, rightBehind!]].map(([front, behind]) => {
    const folded = front!.slice();
    addScaled(folded, center!, Math.SQRT1_2);
    addScaled(folded, behind!, Math.SQRT1_2);
    return folded;
  });
}
