/*
 * Asks `answerSound` about WAV files made in memory, with a stubbed `fetch` in the place of the
 * main process. The stub serves both ways to an answer: ranges of the file, which the window
 * decodes itself, and the numbers that FFmpeg would find. The two differ where a test has to tell
 * which way was taken. Known files outlast a test, by their addresses, so the tests use addresses
 * of their own.
 */
import { expect, test, vi } from 'vitest';
import { wavHeader, wavSamples } from '../../audio/wav';
import { answerSound } from './soundFile';

const RATE = 48_000;

/** A second of one level, as a WAV file. */
function wav(level: number): Uint8Array<ArrayBuffer> {
  const channel = new Float32Array(RATE).fill(level);
  return Uint8Array.from([...wavHeader(RATE, RATE, 2, 16), ...wavSamples([channel, channel], 1, 16)]);
}

/** Answers for the main process: with a file as it is now, and with the levels that FFmpeg finds in it. */
function serve(file: () => Uint8Array<ArrayBuffer>, levels = new Float32Array()): void {
  // `file` is called anew for each request, so a test can swap the contents between two questions.
  // The end of a range is inclusive, hence the added one.
  vi.stubGlobal('fetch', async (url: string, { method, headers }: { method?: string; headers?: { Range: string } } = {}) => {
    if (url.includes('?waveform')) return new Response(levels);
    if (method === 'HEAD') return new Response(null, { headers: { 'Content-Length': String(file().length) } });
    const [, start, end] = /(\d+)-(\d+)/.exec(headers!.Range)!;
    return new Response(file().slice(Number(start), Number(end) + 1), { status: 206 });
  });
}

// The address stays the same and only the version rises. With the same version the known file
// would be used again, and with it what was read before.
test('a sound that was written anew is heard as it is now, as soon as somebody says so', async () => {
  let file = wav(0.5);
  serve(() => file);
  const level = async (version: number) => {
    const [left] = await answerSound({ url: 'http://here/voice.wav', channels: [0], sampleRate: RATE, startSample: 1000, length: 10, version });
    return Number(left![0]!.toFixed(2));
  };
  const heard = [await level(1)];
  file = wav(0.25);
  heard.push(await level(2));
  expect(heard).toEqual([0.5, 0.25]);
  vi.unstubAllGlobals();
});

// The limit is 300 seconds: the window reads 200 itself and finds 0.5, while 400 go to FFmpeg,
// whose levels say 0.25. A rate of 1000 keeps even the long file small.
test.each([['a song', 200, 0.5], ['an hour of play', 400, 0.25]])('FFmpeg measures how loud %s is only where that takes the window long', async (_, seconds, expected) => {
  const rate = 1000;
  const samples = new Float32Array(seconds * rate).fill(0.5);
  const file = Uint8Array.from([...wavHeader(samples.length, rate, 1, 16), ...wavSamples([samples], 1, 16)]);
  // At 200 spans a second, a peak of 0.005 seconds covers one span, a pair of lowest and highest
  // sample. This pair gives one peak of 0.25.
  serve(() => file, new Float32Array([-0.25, 0.25]));
  const [peaks] = await answerSound({ url: `http://here/${seconds}.wav`, peakSeconds: 0.005 });
  expect(peaks![0]).toBeCloseTo(expected, 2);
  vi.unstubAllGlobals();
});

test('peaks of one channel are that one\'s', async () => {
  const channels = [0.5, 0.25].map((level) => new Float32Array(RATE).fill(level));
  const file = Uint8Array.from([...wavHeader(RATE, RATE, 2, 16), ...wavSamples(channels, 1, 16)]);
  serve(() => file);
  const peakOf = async (heard?: number[]) => (await answerSound({ url: 'http://here/two.wav', channels: heard, peakSeconds: 0.1 }))[0]![3]!.toFixed(2);
  // Without channels the louder of both wins, which is 0.5. The fourth of ten peaks stands for the
  // others, as the levels are constant.
  expect(await Promise.all([undefined, [0], [1]].map(peakOf))).toEqual(['0.50', '0.50', '0.25']);
  const apart = await answerSound({ url: 'http://here/two.wav', channels: [0, 1], apart: true, peakSeconds: 0.1 });
  expect(apart.map((peaks) => peaks[3]!.toFixed(2))).toEqual(['0.50', '0.25']);
  vi.unstubAllGlobals();
});

test('one long reading tells the peaks of each channel', async () => {
  const channels = [0, 1].map(() => new Float32Array(400 * 1000));
  const file = Uint8Array.from([...wavHeader(channels[0]!.length, 1000, 2, 16), ...wavSamples(channels, 1, 16)]);
  // Pairs alternate between the channels: the first and third are the left one's, with peaks 0.25
  // and 0.125, the others the right one's, with 0.5 and 1. The file itself is silent, so these
  // can't come from the window.
  serve(() => file, new Float32Array([-0.25, 0.125, -0.5, 0.5, 0, 0.125, -1, 0.5]));
  const found = await answerSound({ url: 'http://here/desk.wav', channels: [0, 1], apart: true, peakSeconds: 0.005 });
  expect(found.map((peaks) => [...peaks])).toEqual([[0.25, 0.125], [0.5, 1]]);
  vi.unstubAllGlobals();
});

test('what was known of a file isn\'t looked for in another that was put in its place: FFmpeg reads that one', async () => {
  const seconds = 120;
  const file = new Uint8Array(44 + seconds * RATE * 4);
  file.set(wavHeader(seconds * RATE, RATE, 2, 16));
  let state = '"old"';
  vi.stubGlobal('fetch', async (url: string, { method, headers = {} }: { method?: string; headers?: Record<string, string> } = {}) => {
    // No sample of a 16-bit file reaches 9, so that number proves that FFmpeg answered.
    if (url.includes('?sound=')) return new Response(new Float32Array(10).fill(9));
    if (method === 'HEAD') return new Response(null, { headers: { 'Content-Length': String(file.length), ETag: state } });
    const [, start, end] = /(\d+)-(\d+)/.exec(headers.Range!)!;
    // A range that is asked for with the old tag gets 412 once the file has changed. That fails
    // the window's reading, and `answerSound` turns to FFmpeg.
    return (headers['If-Match'] ?? state) === state ? new Response(file.slice(Number(start), Number(end) + 1), { status: 206 }) : new Response(null, { status: 412 });
  });
  const levelAt = async (second: number) =>
    (await answerSound({ url: 'http://here/take.wav', channels: [0], sampleRate: RATE, startSample: second * RATE, length: 10 }))[0]![0];
  const heard = [await levelAt(1)];
  state = '"new"';
  // No version is given, so the known file is used again and only the tag can reveal the change.
  heard.push(await levelAt(seconds - 10));
  expect(heard).toEqual([0, 9]);
  vi.unstubAllGlobals();
});
