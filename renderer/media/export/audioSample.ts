import { AudioSample } from 'mediabunny';
import type { ChannelBuffer } from '../../audio/types';

/** Sound as encoders take it, which the caller closes. Nothing for an empty piece. */
export function audioSampleOf({ channels, sampleRate }: ChannelBuffer, startSample: number): AudioSample | undefined {
  const length = channels[0]?.length ?? 0;
  if (length === 0) return undefined;
  const data = new Float32Array(length * channels.length);
  channels.forEach((samples, channel) => data.set(samples, channel * length));
  return new AudioSample({
    data, format: 'f32-planar', numberOfChannels: channels.length, sampleRate, timestamp: startSample / sampleRate,
  });
}
