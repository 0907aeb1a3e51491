import { audioBufferOf } from '../../audio/playback';
import { Speakers } from '../../audio/speakers';
import { mediaReaderFor } from '../../media/reading/mediaReaders';

const RATE = 48_000;
/** Seconds that are decoded at once, while those before them are heard. */
const PIECE = 1;
const START_DELAY = 0.05;

const speakers = new Speakers();

/** Lets a file's sound be heard, from its beginning to its end or until it is stopped. Fails when it can't be decoded. */
export async function listenTo(path: string, stopped: AbortSignal): Promise<void> {
  const reader = await mediaReaderFor(path);
  const { context, output: ears, rest } = speakers.wake(RATE);
  const output = new GainNode(context);
  output.connect(ears);
  const silence = () => output.disconnect();
  stopped.addEventListener('abort', silence);
  try {
    let heard: Promise<unknown> = Promise.resolve();
    let due = 0;
    for (let start = 0; start < reader.facts.duration && !stopped.aborted; start += PIECE) {
      const channels = await reader.pcm(start, Math.min(start + PIECE, reader.facts.duration), RATE, 2);
      const source = new AudioBufferSourceNode(context, { buffer: audioBufferOf({ channels, sampleRate: RATE }) });
      source.connect(output);
      due = Math.max(due, context.currentTime + START_DELAY);
      source.start(due);
      due += channels[0]!.length / RATE;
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
