import type { EncodedPacket, InputVideoTrack, VideoSample } from 'mediabunny';
import {
  BufferSource, BufferTarget, EncodedPacketSink, EncodedVideoPacketSource, Input, MATROSKA, MkvOutputFormat, Output, VideoSampleSink,
} from 'mediabunny';
import { HD_LINES } from '../../../src/core/model/media';
import { isDamage } from './damage';

/** Seconds by which containers round the time of a frame. */
const ROUNDING = 0.001;
/** Packets between two key frames to look through for damage. Screen recordings may have thousands. */
const LONGEST_GROUP = 600;

let isHardwareWanted = true;

/** Whether the graphics card may decode films, for all decoders that start from now on. */
export const useHardwareDecoding = (isWanted: boolean): void => { isHardwareWanted = isWanted; };

/** Some films can be decoded by the graphics card alone. */
async function decoderOptions(track: InputVideoTrack): Promise<{ hardwareAcceleration?: HardwareAcceleration }> {
  const config = isHardwareWanted ? null : await track.getDecoderConfig();
  const options = { hardwareAcceleration: 'prefer-software' } as const;
  return config && (await VideoDecoder.isConfigSupported({ ...config, ...options })).supported ? options : {};
}

/** Of a film below HD that doesn't tell how its colours are stored, and of any in VP8. The browser would take them for those of HD. */
const SMALL_FILM_COLORS: VideoColorSpaceInit = { matrix: 'smpte170m', primaries: 'bt709', transfer: 'bt709', fullRange: false };

/** Decoders of a track go by its one configuration. */
async function completeColors(track: InputVideoTrack): Promise<void> {
  const config = await track.getDecoderConfig();
  if (!config || config.colorSpace?.matrix) return;
  if ((config.codedHeight ?? 0) < HD_LINES || config.codec === 'vp8') config.colorSpace = SMALL_FILM_COLORS;
}

/** Packets from a key frame up to the next one, in the order in which they are decoded. */
interface Group {
  packets: EncodedPacket[];
  /** Seconds at which the next group begins. */
  end?: number;
}

async function groupAt(track: InputVideoTrack, time: number): Promise<Group> {
  const sink = new EncodedPacketSink(track);
  const first = await sink.getKeyPacket(time) ?? await sink.getFirstKeyPacket();
  if (!first) return { packets: [] };
  const next = await sink.getNextKeyPacket(first, { metadataOnly: true });
  const packets: EncodedPacket[] = [];
  for await (const packet of sink.packets(first, next ?? undefined)) if (packets.push(packet) === LONGEST_GROUP) break;
  return { packets, end: next?.timestamp };
}

/** Decodes these packets alone, by way of a small film in memory that holds no others. */
async function* decoded(track: InputVideoTrack, packets: readonly EncodedPacket[]): AsyncGenerator<VideoSample> {
  const [codec, decoderConfig] = [await track.getCodec(), await track.getDecoderConfig()];
  if (!codec || !decoderConfig || packets.length === 0) return;
  const target = new BufferTarget();
  const output = new Output({ format: new MkvOutputFormat(), target });
  const source = new EncodedVideoPacketSource(codec);
  output.addVideoTrack(source, { rotation: await track.getRotation(), flip: await track.getFlip() });
  await output.start();
  for (const packet of packets) await source.add(packet, { decoderConfig });
  await output.finalize();
  const film = new Input({ source: new BufferSource(target.buffer!), formats: [MATROSKA] });
  try {
    const copy = (await film.getPrimaryVideoTrack())!;
    yield* new VideoSampleSink(copy, await decoderOptions(copy)).samples();
  } finally {
    film.dispose();
  }
}

async function canDecode(track: InputVideoTrack, packets: readonly EncodedPacket[]): Promise<boolean> {
  try {
    for await (const sample of decoded(track, packets)) sample.close();
    return true;
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  }
}

/** The packets of a group that can be decoded: all but a damaged one, or those before it if others build on it. */
async function wholePackets(track: InputVideoTrack, packets: readonly EncodedPacket[]): Promise<readonly EncodedPacket[]> {
  if (await canDecode(track, packets)) return packets;
  let [whole, broken] = [0, packets.length];
  while (broken - whole > 1) {
    const middle = (whole + broken) >> 1;
    if (await canDecode(track, packets.slice(0, middle))) whole = middle;
    else broken = middle;
  }
  const others = packets.filter((_, i) => i !== whole);
  return whole > 0 && await canDecode(track, others) ? others : packets.slice(0, whole);
}

/** Times of the packets to decode in damaged groups, by the time of their key frame: finding them takes long. */
const known = new WeakMap<Input, Map<number, Promise<Set<number>>>>();

async function knownPackets(track: InputVideoTrack, packets: readonly EncodedPacket[]): Promise<readonly EncodedPacket[]> {
  const begin = packets[0]?.timestamp ?? 0;
  const groups = known.get(track.input) ?? new Map<number, Promise<Set<number>>>();
  known.set(track.input, groups);
  const finding = groups.get(begin)
    ?? wholePackets(track, packets).then((whole) => new Set(whole.map(({ timestamp }) => timestamp)));
  groups.set(begin, finding);
  finding.catch(() => groups.delete(begin));
  const times = await finding;
  return packets.filter(({ timestamp }) => times.has(timestamp));
}

/**
 * A track's frames from the one on screen at a time, or an earlier one, to the end. Frames whose packets are damaged are
 * left out, and the film goes on behind them. Fails when nothing can be decoded for a while.
 */
export async function* videoSamples(track: InputVideoTrack, time: number): AsyncGenerator<VideoSample, void, unknown> {
  await completeColors(track);
  let position = time;
  let last = -Infinity;
  for (let lostGroups = 0; ;) {
    try {
      for await (const sample of new VideoSampleSink(track, await decoderOptions(track)).samples(position)) {
        last = sample.timestamp;
        lostGroups = 0;
        yield sample;
      }
      return;
    } catch (error) {
      if (!isDamage(error) || lostGroups > 1) throw error;
    }
    // Decoders fail before they have handed out all that they had.
    const { packets, end } = await groupAt(track, Math.max(position, last));
    lostGroups += 1;
    for await (const sample of decoded(track, await knownPackets(track, packets))) {
      if (sample.timestamp <= last + ROUNDING) {
        sample.close();
        continue;
      }
      last = sample.timestamp;
      lostGroups = 0;
      yield sample;
    }
    if (end === undefined) return;
    position = end;
  }
}
