import { registerAacEncoder } from '@mediabunny/aac-encoder';
import { AudioSampleSource, Mp4OutputFormat, NullTarget, Output } from 'mediabunny';
import { audioSampleOf } from './audioSample';

/** The encoder's work: a start, sound in the order of the film, an end. Each is answered with the packets that are done. */
export type AacJob =
  | { kind: 'start'; sampleRate: number; bitrate: number }
  | { kind: 'sound'; channels: Float32Array<ArrayBuffer>[]; startSample: number }
  | { kind: 'end' };

export interface AacPacket {
  data: Uint8Array<ArrayBuffer>;
  /** Seconds; the first lies before 0, since encoders begin early. */
  timestamp: number;
  duration: number;
  meta?: EncodedAudioChunkMetadata;
}

export type AacAnswer = { packets: AacPacket[] } | { error: string };

registerAacEncoder();

let packets: AacPacket[] = [];
let encoding: { output: Output; source: AudioSampleSource; sampleRate: number } | undefined;

async function start(sampleRate: number, bitrate: number): Promise<void> {
  // What the output would write is of no use here: its packets go to the page's own.
  const output = new Output({ format: new Mp4OutputFormat(), target: new NullTarget() });
  const source = new AudioSampleSource({
    codec: 'aac',
    bitrate,
    onEncodedPacket: ({ data, timestamp, duration }, meta) => packets.push({ data: data.slice(), timestamp, duration, meta }),
  });
  output.addAudioTrack(source);
  await output.start();
  encoding = { output, source, sampleRate };
}

async function add(channels: Float32Array[], startSample: number): Promise<void> {
  const sample = encoding && audioSampleOf({ channels, sampleRate: encoding.sampleRate }, startSample);
  if (!sample) return;
  await encoding?.source.add(sample);
  sample.close();
}

async function run(job: AacJob): Promise<void> {
  if (job.kind === 'start') await start(job.sampleRate, job.bitrate);
  else if (job.kind === 'sound') await add(job.channels, job.startSample);
  else await encoding?.output.finalize();
}

addEventListener('message', ({ data: job }: MessageEvent<AacJob>) => {
  run(job).then(
    () => {
      const done = packets;
      packets = [];
      postMessage({ packets: done } satisfies AacAnswer, { transfer: done.map(({ data }) => data.buffer) });
    },
    (error: unknown) => postMessage({ error: error instanceof Error ? error.message : String(error) } satisfies AacAnswer),
  );
});
