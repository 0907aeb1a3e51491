import { foldSurround } from '../../audio/mix/surround';
import { audioBufferOf } from '../../audio/playback';
import { Speakers } from '../../audio/speakers';
import { openMediaUrl } from '../../bridge/files';
import { readSamples } from '../../media/reading/soundService';

const RATE = 48_000;
/** Seconds that are decoded at once, while those before them are heard. */
const PIECE = 1;
const START_DELAY = 0.05;

const speakers = new Speakers();

/** What is heard of a file. */
export interface HeardFile {
  path: string;
  /** Of surround sound: where each channel is heard, see `surround.ts`. */
  speakers?: string;
}

/** Lets so many seconds of a file be heard from its beginning, unless it is stopped. Fails when it can't be decoded. */
export async function listenTo({ path, speakers: places }: HeardFile, seconds: number, stopped: AbortSignal): Promise<void> {
  const wanted = places ? [...places].map((_, channel) => channel) : [0, 1];
  const url = await openMediaUrl(path);
  const { context, output: ears, rest } = speakers.wake(RATE);
  const output = new GainNode(context);
  output.connect(ears);
  const silence = () => output.disconnect();
  stopped.addEventListener('abort', silence);
  try {
    let heard: Promise<unknown> = Promise.resolve();
    let due = 0;
    for (let start = 0; start < seconds && !stopped.aborted; start += PIECE) {
      const length = Math.ceil(Math.min(PIECE, seconds - start) * RATE);
      const read = await readSamples({ url, channels: wanted, sampleRate: RATE, startSample: start * RATE, length });
      if (read.length === 0) throw new Error('no sound');
      const channels = places ? foldSurround(read, places) : read;
      const source = new AudioBufferSourceNode(context, { buffer: audioBufferOf({ channels, sampleRate: RATE }) });
      source.connect(output);
      due = Math.max(due, context.currentTime + START_DELAY);
      source.start(due);
      due += length / RATE;
      await heard;
      heard = new Promise((ended) => { source.onended = ended; });
    }
    if (!stopped.aborted) await heard;
  } finally {
    stopped.removeEventListener('abort', silence);
    silence();
    rest();
  }
}
