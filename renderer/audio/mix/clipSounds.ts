import type { ImpulseReader } from '../effects/chain';
import { runChain } from '../effects/chain';
import type { Reach } from '../effects/reach';
import { reachOfChain } from '../effects/reach';
import { dbToGain, scale } from '../kernels/levels';
import type { MixSource, ReadSound } from '../types';
import { ByteCache, bytesOfChannels } from './byteCache';
import { applyEdge } from './edges';
import type { MixClock } from './sourceReader';
import { highestSpeed, keepsPitch, SourceReader } from './sourceReader';
import type { StretchLayout } from './stretches';
import { cutFromStretches } from './stretches';
import { foldSurround } from './surround';

/** Spectral effects read up to so many samples at once. Stretches begin at multiples, so that all read the same. */
const FRAME = 8192;
/** About 11 s at 48 kHz: long enough to learn the noise of a room from. */
const LONG_STRETCH = 64 * FRAME;
/** Where no sample depends on its neighbours, stretches only save seeking. */
const SHORT_STRETCH = 16 * FRAME;
/**
 * Samples in which short stretches still pass into each other: the clocks of phones and browsers run beside their samples, so that each
 * begins a few milliseconds from where the one before ends, and would click.
 */
const SHORT_SEAM = 1024;
/** Seconds until windows laid over each other have found their places. */
const WINDOWS: Reach = { before: 0.1, after: 0.05 };

/** A part of a clip that is rendered at once, in samples of the clip. */
interface Stretch {
  source: MixSource;
  clock: MixClock;
  /** Channels of the mix. */
  outputs: number;
  start: number;
  end: number;
  reach: Reach;
}

/**
 * The finished sound of clips: read, brought to their speed, run through their effects. It is made in long stretches
 * that are aligned to the clip and begin early, so that filters, rooms and decoders have settled, and kept for as long
 * as there is room.
 */
export class ClipSounds {
  private readonly reader: SourceReader;
  private readonly stretches: ByteCache<Float32Array[]>;

  constructor(read: ReadSound, private readonly readImpulse: ImpulseReader) {
    this.reader = new SourceReader(read);
    this.stretches = new ByteCache(0, bytesOfChannels);
  }

  /** What is kept stays within so many bytes. */
  set byteLimit(bytes: number) {
    this.stretches.budget = bytes;
  }

  /** One part of a clip in the channels of the mix, or no channels at all. Not to be changed: it may be kept. */
  async part(source: MixSource, clock: MixClock, outputs: number): Promise<Float32Array[]> {
    if (source.path === undefined) return [];
    const { offsetSamples, lengthSamples } = source.clip;
    const reach = reachOfSource(source);
    const layout = layoutFor(source, clock, reach);
    return cutFromStretches(offsetSamples, offsetSamples + source.durationSamples, layout, (index) => {
      const start = index * layout.length;
      const end = Math.min(lengthSamples, start + layout.length + layout.seam);
      const stretch = { source, clock, outputs, start, end, reach };
      return this.stretches.get(keyOf(stretch), () => this.render(stretch));
    });
  }

  private async render({ source, clock, outputs, start, end, reach }: Stretch): Promise<Float32Array[]> {
    const { sampleRate, samplesPerFrame } = clock;
    const { effects, gainDb, clip: { lengthSamples, hasHardEdges } } = source;
    const before = Math.ceil(reach.before * sampleRate / FRAME) * FRAME;
    const after = Math.ceil(reach.after * sampleRate);
    // Around the clip is silence, of which no effect needs more than a frame.
    const from = Math.max(start - before, before > 0 ? -FRAME : 0);
    const to = Math.min(end + after, after > 0 ? lengthSamples + FRAME : lengthSamples);
    const first = Math.max(0, from);
    const read = await this.reader.along(source, clock, first, Math.min(lengthSamples, to));
    if (read.length === 0) return [];
    const channels = channelsOf(source, read, outputs);
    if (effects.length === 0 && gainDb === 0) {
      return channels.map((samples) => samples.subarray(start - first, end - first));
    }
    const sound = {
      sampleRate,
      channels: channels.map((samples) => {
        const placed = new Float32Array(to - from);
        placed.set(samples, first - from);
        scale(placed, dbToGain(gainDb));
        if (!hasHardEdges) {
          applyEdge(placed, { side: 'start', at: -from, gain: 0 }, sampleRate);
          applyEdge(placed, { side: 'end', at: lengthSamples - from, gain: 0 }, sampleRate);
        }
        return placed;
      }),
    };
    await runChain(effects, sound, { startFrame: from / samplesPerFrame, samplesPerFrame }, this.readImpulse);
    return sound.channels.map((samples) => samples.slice(start - from, end - from));
  }
}

function reachOfSource(source: MixSource): Reach {
  const reach = reachOfChain(source.effects);
  if (!keepsPitch(source)) return reach;
  return { before: reach.before + WINDOWS.before, after: reach.after + WINDOWS.after };
}

/** Fast clips come in shorter stretches, since each reads as much more of its source. */
function layoutFor(source: MixSource, clock: MixClock, { before, after }: Reach): StretchLayout {
  const remembers = before > 0 || after > 0;
  const frames = (remembers ? LONG_STRETCH : SHORT_STRETCH) / FRAME / Math.max(1, highestSpeed(source, clock));
  return { length: Math.max(1, Math.floor(frames)) * FRAME, seam: remembers ? FRAME : SHORT_SEAM };
}

/** Everything that shapes a stretch. Where the clip ends matters only if the stretch comes near its end. */
function keyOf({ source, clock, outputs, start, end, reach }: Stretch): string {
  const { path, speed, reverse, maintainPitch, gainDb, channelMap, effects, channels, clip } = source;
  const clipEnd = Math.min(clip.lengthSamples, end + Math.ceil(reach.after * clock.sampleRate) + FRAME);
  return JSON.stringify([
    path, speed, reverse, maintainPitch, gainDb, channelMap, effects, channels, clip.sourceStartSeconds,
    clip.ramp && [...clip.ramp], clip.hasHardEdges, clock.sampleRate, clock.samplesPerFrame, outputs, start, end, clipEnd,
  ]);
}

/** Which source channels the mix's channels carry. */
function channelsOf({ channelMap, channels }: MixSource, read: Float32Array[], outputs: number): Float32Array[] {
  if (channels.isField) return read;
  if (channels.speakers && outputs === 2) return foldSurround(read, channels.speakers);
  return Array.from({ length: outputs }, (_, output) => {
    if (!channelMap?.length) return read[Math.min(output, read.length - 1)]!;
    const wanted = channelMap[Math.min(output, channelMap.length - 1)]!;
    return read[channels.wanted.indexOf(wanted)] ?? read[0]!;
  });
}
