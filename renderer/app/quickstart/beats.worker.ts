import { trackBeats } from './trackBeats';

/** Mono samples and their rate. */
export interface BeatQuestion {
  samples: Float32Array;
  sampleRate: number;
}

self.onmessage = ({ data: { samples, sampleRate } }: MessageEvent<BeatQuestion>) => {
  self.postMessage(trackBeats(samples, sampleRate).beats);
};
