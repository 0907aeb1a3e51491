import type { ImpulseReader } from '../effects/chain';
import { runChain } from '../effects/chain';
import { reachOfChain } from '../effects/reach';
import { addScaled, applyGain, applyPan, dbToGain, makeChannelBuffer, panGains, peakOf, scale } from '../kernels/levels';
import type { ChannelBuffer, EffectChainEntry, MixGraph, MixSource, MixStrip } from '../types';
import { applyEdge, reachesInto } from './edges';
import { applyEnvelope } from './envelopes';

export interface RenderOptions {
  /** 2 when absent. */
  channels?: number;
  readImpulse?: ImpulseReader;
}

/** The finished sound of a clip's part. Fewer samples or channels than the mix has are fine, none is silence. */
export type ClipSoundProvider = (source: MixSource, graph: MixGraph, channels: number) => Promise<Float32Array[]>;

/**
 * Mixes a range: clips into strips, strips into submixes and the master. All effects begin from silence, so whoever
 * wants a piece of a longer film renders some lead-in and cuts it off. Rejects when the provider does.
 */
export async function renderMix(
  graph: MixGraph,
  provider: ClipSoundProvider,
  options: RenderOptions,
): Promise<ChannelBuffer> {
  return finishMix(graph, [(await renderStrips(graph, provider, options)).fed], options);
}

export interface RenderedStrips {
  /** What goes into the master and the submixes, in this order and channel by channel. Channels into which nothing was fed are empty. */
  fed: Float32Array[];
  /** How loud each strip is, behind its fader: the peaks of the left and the right, frame by frame. */
  levels: Float32Array[];
}

export async function renderStrips(
  graph: MixGraph,
  provider: ClipSoundProvider,
  options: RenderOptions,
): Promise<RenderedStrips> {
  const mix = new Mix(graph, options);
  const levels = await mix.addStrips(provider);
  return { fed: mix.fed(), levels };
}

/** Runs submixes and master on what several groups of strips have fed into them. */
export async function finishMix(
  graph: MixGraph,
  fed: Float32Array[][],
  options: RenderOptions,
): Promise<ChannelBuffer> {
  const mix = new Mix(graph, options);
  for (const channels of fed) mix.feedAll(channels);
  return mix.finish();
}

/** A buffer of the mix, and the samples in which something was put. */
interface Bus extends ChannelBuffer {
  from: number;
  to: number;
}

class Mix {
  private readonly channels: number;
  private readonly readImpulse: ImpulseReader;
  private readonly master: Bus;
  private readonly submixes: Map<string, Bus>;
  /** Submixes that have played: what is still fed into them is not heard. */
  private readonly finished = new Set<Bus>();

  constructor(private readonly graph: MixGraph, { channels = 2, readImpulse = async () => undefined }: RenderOptions) {
    this.channels = channels;
    this.readImpulse = readImpulse;
    this.master = this.bus();
    this.submixes = new Map(graph.submixes.map(({ id }) => [id, this.bus()]));
  }

  /** Answers their levels. */
  async addStrips(provider: ClipSoundProvider): Promise<Float32Array[]> {
    const { strips, sources } = this.graph;
    // All are asked for at once: reading and decoding take their time side by side.
    const sounds = await Promise.all(strips.map((strip) => Promise.all(sources
      .filter((source) => source.trackId === strip.trackId && !strip.muted)
      .map(async (source) => ({ source, sound: await provider(source, this.graph, this.channels) })))));
    const bus = this.bus();
    const levels: Float32Array[] = [];
    for (const [i, strip] of strips.entries()) {
      clear(bus);
      for (const { source, sound } of sounds[i]!) this.addClip(bus, source, sound);
      await this.finishStrip(bus, strip);
      levels.push(this.levelsOf(bus));
    }
    return levels;
  }

  private levelsOf({ channels, from, to }: Bus): Float32Array {
    const { samplesPerFrame, lengthSamples } = this.graph;
    if (to <= from) return new Float32Array();
    return Float32Array.from({ length: 2 * Math.ceil(lengthSamples / samplesPerFrame) }, (_, i) => {
      const frame = i >> 1;
      return peakOf(channels[Math.min(i & 1, channels.length - 1)]!.subarray(Math.round(frame * samplesPerFrame), Math.round((frame + 1) * samplesPerFrame)));
    });
  }

  fed(): Float32Array[] {
    return [this.master, ...this.submixes.values()]
      .flatMap(({ channels, from, to }) => to > from ? channels : channels.map(() => new Float32Array()));
  }

  feedAll(fed: Float32Array[]): void {
    [this.master, ...this.submixes.values()].forEach((bus, i) => {
      const channels = fed.slice(i * this.channels, (i + 1) * this.channels);
      addBus(bus, { channels, sampleRate: bus.sampleRate, from: 0, to: channels[0]?.length ?? 0 });
    });
  }

  async finish(): Promise<ChannelBuffer> {
    const { graph, master } = this;
    for (const { id, inserts, muted, volumeDb, pan, outputId } of graph.submixes) {
      const bus = this.submixes.get(id)!;
      this.finished.add(bus);
      if (muted) continue;
      await this.runInserts(bus, inserts);
      applyGain(bus.channels, volumeDb);
      applyPan(bus.channels, pan);
      this.feed(bus, outputId);
    }
    await this.runInserts(master, graph.master.inserts);
    applyGain(master.channels, graph.master.volumeDb);
    if (graph.master.isMono) foldToMono(master.channels);
    return { channels: master.channels, sampleRate: graph.sampleRate };
  }

  private bus(): Bus {
    const { lengthSamples, sampleRate } = this.graph;
    return { ...makeChannelBuffer(this.channels, lengthSamples, sampleRate), from: lengthSamples, to: 0 };
  }

  private addClip(bus: Bus, source: MixSource, sound: Float32Array[]): void {
    if (sound.length === 0) return;
    const { offsetSamples, durationSamples, levelEnvelope, transitionEnvelope } = source;
    const edges = source.edges.filter((edge) => reachesInto(edge, durationSamples, this.graph.sampleRate));
    const place = { start: this.graph.startSample + offsetSamples, samplesPerFrame: this.graph.samplesPerFrame };
    bus.channels.forEach((target, channel) => {
      const whole = sound[Math.min(channel, sound.length - 1)]!.subarray(0, durationSamples);
      // What the provider gave may be kept for other mixes.
      const samples = levelEnvelope || transitionEnvelope || edges.length > 0 ? whole.slice() : whole;
      if (levelEnvelope) applyEnvelope(samples, levelEnvelope, place, dbToGain);
      if (transitionEnvelope) applyEnvelope(samples, transitionEnvelope, place);
      for (const edge of edges) applyEdge(samples, edge, this.graph.sampleRate, whole);
      addScaled(target.subarray(offsetSamples), samples);
    });
    bus.from = Math.min(bus.from, offsetSamples);
    bus.to = Math.max(bus.to, offsetSamples + durationSamples);
  }

  private async finishStrip(bus: Bus, strip: MixStrip): Promise<void> {
    if (bus.to <= bus.from) return;
    await this.runInserts(bus, strip.inserts);
    const place = { start: this.graph.startSample, samplesPerFrame: this.graph.samplesPerFrame };
    const { volumeEnvelope, panEnvelope, muteEnvelope } = strip;
    if (!volumeEnvelope) applyGain(bus.channels, strip.volumeDb);
    if (!panEnvelope) applyPan(bus.channels, strip.pan);
    bus.channels.forEach((samples, channel) => {
      if (volumeEnvelope) applyEnvelope(samples, volumeEnvelope, place, dbToGain);
      if (panEnvelope && this.channels > 1 && channel < 2) {
        applyEnvelope(samples, panEnvelope, place, (pan) => panGains(pan)[channel]! * Math.SQRT2);
      }
      if (muteEnvelope) applyEnvelope(samples, muteEnvelope, place, (muted) => 1 - muted);
    });
    for (const { submixId, level } of strip.sends) {
      const submix = this.submixes.get(submixId);
      if (submix) addBus(submix, bus, dbToGain(level));
    }
    this.feed(bus, strip.outputId);
  }

  /** Effects run only where something sounds, and until it has died away. */
  private async runInserts(bus: Bus, inserts: readonly EffectChainEntry[]): Promise<void> {
    if (inserts.length === 0 || bus.to <= bus.from) return;
    const { sampleRate, samplesPerFrame, startSample, lengthSamples } = this.graph;
    const { before, after } = reachOfChain(inserts);
    const from = Math.max(0, bus.from - Math.ceil(after * sampleRate));
    const to = Math.min(lengthSamples, bus.to + Math.ceil((before + after) * sampleRate));
    const sound = { sampleRate, channels: bus.channels.map((samples) => samples.subarray(from, to)) };
    const startFrame = (startSample + from) / samplesPerFrame;
    await runChain(inserts, sound, { startFrame, samplesPerFrame }, this.readImpulse);
    bus.channels.forEach((samples, channel) => {
      samples.set(sound.channels[Math.min(channel, sound.channels.length - 1)]!, from);
    });
    Object.assign(bus, { from, to });
  }

  /** Into a submix, or the master when there is none of that name. */
  private feed(bus: Bus, outputId: string | null | undefined): void {
    const target = this.submixes.get(outputId ?? '') ?? this.master;
    if (!this.finished.has(target)) addBus(target, bus);
  }
}

function foldToMono([first, ...others]: readonly Float32Array[]): void {
  if (!first) return;
  for (const samples of others) addScaled(first, samples);
  scale(first, 1 / (others.length + 1));
  for (const samples of others) samples.set(first);
}

function clear(bus: Bus): void {
  for (const samples of bus.channels) samples.fill(0);
  Object.assign(bus, { from: bus.channels[0]?.length ?? 0, to: 0 });
}

function addBus(target: Bus, { channels, from, to }: Bus, gain = 1): void {
  if (to <= from) return;
  channels.forEach((samples, channel) => {
    addScaled(target.channels[channel]!.subarray(from, to), samples.subarray(from, to), gain);
  });
  target.from = Math.min(target.from, from);
  target.to = Math.max(target.to, to);
}
