import type { Output } from 'mediabunny';
import { AudioSampleSource, EncodedAudioPacketSource, EncodedPacket } from 'mediabunny';
import type { ChannelBuffer } from '../../audio/types';
import { audioSampleOf } from './audioSample';
import type { AacAnswer, AacJob, AacPacket } from './encodeAac.wasm-worker';

export interface SoundTrackOptions {
  codec: 'aac' | 'opus';
  /** Bits a second. */
  bitrate: number;
  /** Hz. */
  sampleRate: number;
}

/** The sound of a file that is being encoded. Pieces come in the order of the film. */
export interface SoundTrack {
  /** Resolves when more may come. */
  add(sound: ChannelBuffer): Promise<void>;
  /** Encodes what is left. Nothing can be added afterwards. */
  finish(): Promise<void>;
  /** Frees what the encoder holds, also after a failure. */
  dispose(): void;
}

/** Adds a sound track to a file that has not been started yet. */
export function addSoundTrack(output: Output, options: SoundTrackOptions): SoundTrack {
  return options.codec === 'aac' ? new AacTrack(output, options) : new OpusTrack(output, options);
}

class OpusTrack implements SoundTrack {
  private readonly source: AudioSampleSource;
  private samples = 0;

  constructor(output: Output, { codec, bitrate }: SoundTrackOptions) {
    this.source = new AudioSampleSource({ codec, bitrate });
    output.addAudioTrack(this.source);
  }

  async add(sound: ChannelBuffer): Promise<void> {
    const sample = audioSampleOf(sound, this.samples);
    if (!sample) return;
    this.samples += sample.numberOfFrames;
    await this.source.add(sample);
    sample.close();
  }

  async finish(): Promise<void> {
    this.source.close();
  }

  dispose(): void {}
}

/** Chromium encodes no AAC on every system, so a program in a worker does. */
class AacTrack implements SoundTrack {
  private readonly source = new EncodedAudioPacketSource('aac');
  private readonly worker = new Worker(new URL('./encodeAac.wasm-worker.ts', import.meta.url), { type: 'module' });
  private readonly started: Promise<void>;
  private samples = 0;

  constructor(output: Output, private readonly options: SoundTrackOptions) {
    output.addAudioTrack(this.source);
    const { sampleRate, bitrate } = options;
    this.started = this.run({ kind: 'start', sampleRate, bitrate });
    // Met by whoever adds the first sound.
    this.started.catch(() => undefined);
  }

  async add({ channels }: ChannelBuffer): Promise<void> {
    await this.started;
    const startSample = this.samples;
    this.samples += channels[0]?.length ?? 0;
    await this.run({ kind: 'sound', channels: channels as Float32Array<ArrayBuffer>[], startSample });
  }

  async finish(): Promise<void> {
    await this.started;
    await this.run({ kind: 'end' }, this.samples / this.options.sampleRate);
    this.source.close();
  }

  dispose(): void {
    this.worker.terminate();
  }

  /** Does one job and adds its packets. Encoders fill up their last packet: what lies behind `end` is cut off. */
  private async run(job: AacJob, end = Infinity): Promise<void> {
    for (const { data, timestamp, duration, meta } of await this.ask(job)) {
      if (timestamp >= end) continue;
      const packet = new EncodedPacket(data, 'key', timestamp, Math.min(duration, end - timestamp));
      await this.source.add(packet, meta);
    }
  }

  private ask(job: AacJob): Promise<AacPacket[]> {
    return new Promise((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<AacAnswer>) => {
        if ('error' in data) reject(new Error(data.error));
        else resolve(data.packets);
      };
      this.worker.onerror = ({ message }) => reject(new Error(message || 'The sound encoder stopped.'));
      this.worker.postMessage(job);
    });
  }
}
