import type { AudioSample, InputAudioTrack } from 'mediabunny';
import { AudioSampleSink, EncodedPacketSink } from 'mediabunny';
import { isDamage } from './damage';

/** Packets in a row without sound after which a track counts as unreadable. */
const MOST_LOST = 50;
/** Seconds by which containers round the time of a packet. */
const ROUNDING = 0.001;

/**
 * A track's sound around a span, in seconds on the file's own clock. Packets that can't be decoded are left out; a piece
 * may come twice beside them. Fails when there are many.
 */
export async function* audioSamples(track: InputAudioTrack, from: number, to: number): AsyncGenerator<AudioSample, void, unknown> {
  const [sink, packets] = [new AudioSampleSink(track), new EncodedPacketSink(track)];
  let position = from;
  for (let lost = 0; ;) {
    try {
      for await (const sample of sink.samples(position, to)) {
        position = sample.timestamp + sample.duration;
        lost = 0;
        yield sample;
      }
      return;
    } catch (error) {
      if (!isDamage(error) || lost > MOST_LOST) throw error;
    }
    // Decoders fail before they have handed out all that they had: from here on one packet at a time, up to the damage.
    let packet = await packets.getPacket(position + ROUNDING) ?? await packets.getFirstPacket();
    for (let isWhole = true; isWhole;) {
      if (!packet || packet.timestamp >= to) return;
      const sample = await sink.getSample(packet.timestamp + packet.duration / 2).catch((error: unknown) => {
        if (isDamage(error)) return null;
        throw error;
      });
      packet = await packets.getNextPacket(packet);
      position = packet?.timestamp ?? to;
      isWhole = sample !== null;
      if (sample) yield sample;
    }
    lost += 1;
  }
}
