import type { EncodedPacket, Input, InputVideoTrack } from 'mediabunny';
import { EncodedPacketSink } from 'mediabunny';
import type { MediaInfo } from '../../../src/core/model/media';
import { measuredRate, usualRate } from '../../../src/core/time/measuredRate';
import type { MediaFacts } from '../../model/media/media';
import { mayHaveFields } from './fields';
import { foreignFacts, foreignInfo } from './foreignFacts';
import { ForeignFrames } from './foreignFrames';
import type { Detail, FilmFrames } from './forwardFrames';
import { HelpedFrames } from './helpedFrames';
import { beginningOf, endOf, LEAD_IN, mayHoldMore, MediaFile, pictureIn } from './mediaFile';
import { readSamples } from './soundService';

/** Frames a second of what tells none. */
const DEFAULT_RATE = 30;

/** Packets at a file's beginning that tell its rate. */
const MEASURED = 120;

/** Frames a second at the file's beginning. */
async function frameRateOf(track: InputVideoTrack): Promise<number> {
  const { averagePacketRate } = await track.computePacketStats(MEASURED);
  const times: number[] = [];
  for await (const { timestamp } of new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true })) {
    if (times.push(timestamp) === MEASURED) break;
  }
  // Containers may round times to thousandths of a second: those of the first and the last packet, and the end of that.
  const rounded = 1.5 / await track.getTimeResolution();
  return usualRate(measuredRate(times, averagePacketRate), rounded * averagePacketRate / times.length);
}

/** Seconds of film through which a decoder may come to a place. */
const LONGEST_WAY = 5;

/**
 * Whether the window's decoders can begin where a film says that one can. Many camcorders and broadcasts name pictures that only
 * FFmpeg begins with: the window would decode all that comes before, from the film's first one on.
 */
async function opensAnywhere(track: InputVideoTrack): Promise<boolean> {
  const packets = new EncodedPacketSink(track);
  const isReal = async (key: EncodedPacket) => await track.determinePacketType(key) !== 'delta';
  const first = await packets.getFirstKeyPacket();
  if (!first) return true;
  if (!await isReal(first)) return false;
  for (let key = await packets.getNextKeyPacket(first); key; key = await packets.getNextKeyPacket(key)) {
    if (await isReal(key)) return true;
    if (key.timestamp > first.timestamp + LONGEST_WAY) return false;
  }
  return true;
}

interface Found {
  facts: MediaFacts;
  /** Whether the window decodes the picture, and as it is meant: HDR films would be grey. */
  decodesPicture: boolean;
  /** The file may hold other things than the facts say. */
  isDoubtful: boolean;
}

async function lookInto(input: Input, url: string): Promise<Found> {
  const video = await pictureIn(input);
  const audio = await input.getPrimaryAudioTrack();
  const rate = video && await frameRateOf(video).catch(() => 0);
  const sounds = await Promise.all((await input.getAudioTracks()).map(async (track) => (
    { codec: await track.getCodec() ?? '', channels: await track.getNumberOfChannels(), sampleRate: await track.getSampleRate() })));
  const decodesPicture = video !== null && await video.canDecode() && !await video.hasHighDynamicRange() && await opensAnywhere(video);
  const facts: MediaFacts = {
    duration: Math.max(...await Promise.all((await input.getTracks()).map(endOf))) - await beginningOf(input),
    hasVideo: video !== null,
    hasAudio: audio !== null,
    width: await video?.getDisplayWidth() ?? 0,
    height: await video?.getDisplayHeight() ?? 0,
    frameRate: rate && Number.isFinite(rate) ? rate : DEFAULT_RATE,
    videoCodec: await video?.getCodec() ?? null,
    audioCodec: await audio?.getCodec() ?? null,
    sampleRate: await audio?.getSampleRate() ?? 0,
    channels: await audio?.getNumberOfChannels() ?? 0,
    sounds,
    decodable: (video === null || decodesPicture) && (await audio?.canDecode() ?? true),
  };
  // A track that the window can't name is an old one, or the spatial one of a new phone, which nobody can decode: FFmpeg tells them apart.
  const isDoubtful = sounds.some(({ codec }) => !codec) || await mayHoldMore(input, url) || (decodesPicture && await mayHaveFields(video));
  return { facts, decodesPicture, isDoubtful };
}

const hasSameTracks = ({ hasVideo, hasAudio }: MediaFacts, { video, audio }: MediaInfo): boolean =>
  hasVideo === (video !== undefined) && hasAudio === audio.length > 0;

/**
 * The way to a media file: the window reads it by itself, and has FFmpeg decode what it can't. Times are seconds from the
 * file's beginning. Pictures belong to whoever asked.
 */
export class MediaReader {
  /** `savesPixels`: pictures have no more pixels than their {@link Detail} asks for. */
  private constructor(
    private readonly file: MediaFile, readonly facts: MediaFacts, private readonly openFrames?: () => FilmFrames, readonly savesPixels = false,
  ) {}

  /** Opens a file by an address that serves byte ranges. Fails when it holds nothing that can be read. */
  static async open(url: string): Promise<MediaReader> {
    const file = new MediaFile(url);
    const own = await file.read((input) => lookInto(input, url)).catch(() => undefined);
    const ownFrames = own?.decodesPicture ? () => new HelpedFrames(file) : undefined;
    if (own && (ownFrames || !own.facts.hasVideo) && !own.isDoubtful) return new MediaReader(file, own.facts, ownFrames);
    const info = await foreignInfo(url).catch((error: unknown) => {
      if (!own?.facts.hasVideo) throw error;
      return undefined;
    });
    const isOwn = own && (!info || hasSameTracks(own.facts, info));
    const picture = info?.video;
    const isWhole = !picture || picture.fieldOrder === 'progressive';
    const facts = isOwn
      ? { ...own.facts, decodable: own.facts.decodable && isWhole, ...info && { sounds: foreignFacts(info).sounds } }
      : foreignFacts(info!);
    // Where the window overlooks a sound that begins first, it would show the picture too early.
    const isInStep = !own || isOwn || !picture || Math.abs(picture.durationSeconds - own.facts.duration) < LEAD_IN;
    if ((ownFrames && isInStep && isWhole) || !picture) return new MediaReader(file, facts, ownFrames);
    return new MediaReader(file, facts, () => new ForeignFrames(url, picture), true);
  }

  /** Whether there are pictures to be had. */
  get showsPicture(): boolean {
    return this.openFrames !== undefined;
  }

  get url(): string {
    return this.file.url;
  }

  /** The frame on screen at a time. Fails when the file has no picture. */
  async frameAt(seconds: number, detail?: Detail): Promise<VideoFrame | undefined> {
    const frames = this.forwardFrames();
    try {
      return await frames.at(seconds, { detail });
    } finally {
      frames.close();
    }
  }

  /** The frames at some times, in their order: quick where the times rise. Others read the file meanwhile. */
  async* framesAt(timestamps: Iterable<number> | AsyncIterable<number>): AsyncGenerator<VideoFrame | undefined> {
    const frames = this.forwardFrames();
    try {
      for await (const seconds of timestamps) yield await frames.at(seconds);
    } finally {
      frames.close();
    }
  }

  /** A decoder of its own, for whoever wants frames again and again. */
  forwardFrames(): FilmFrames {
    if (!this.openFrames) throw new Error('no picture');
    return this.openFrames();
  }

  /**
   * The sound from `start` up to `end` at any rate, one array for each channel: silence where the file has none. Channels
   * are so many of its first track, whose last one is repeated when it has fewer, or those named, counted through all tracks.
   */
  async pcm(start: number, end: number, rate: number, channels: number | readonly number[]): Promise<Float32Array[]> {
    const length = Math.max(0, Math.round((end - start) * rate));
    const silence = () => new Float32Array(length);
    const { facts: { hasAudio, channels: available }, url } = this;
    const count = typeof channels === 'number' ? channels : channels.length;
    if (!hasAudio || length === 0) return Array.from({ length: count }, silence);
    const first = Math.round(start * rate);
    const skipped = Math.min(length, Math.max(0, -first));
    const wanted = typeof channels === 'number' ? Array.from({ length: Math.min(channels, available) }, (_, channel) => channel) : [...channels];
    const read = await readSamples({ url, channels: wanted, sampleRate: rate, startSample: first + skipped, length: length - skipped });
    return Array.from({ length: count }, (_, channel) => {
      const samples = silence();
      samples.set(read[Math.min(channel, read.length - 1)] ?? [], skipped);
      return samples;
    });
  }

  /** Frames already handed out stay open. */
  dispose(): void {
    this.file.close();
  }
}
