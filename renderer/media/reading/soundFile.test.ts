import { expect, test, vi } from 'vitest';
import { wavHeader, wavSamples } from '../../audio/wav';
import { answerSound } from './soundFile';

const RATE = 48_000;

/** A second of one level, as a WAV file. */
function wav(level: number): Uint8Array {
  const channel = new Float32Array(RATE).fill(level);
  return Uint8Array.from([...wavHeader(RATE, RATE, 2, 16), ...wavSamples([channel, channel], 1, 16)]);
}

test('a sound that was written anew is heard as it is now, as soon as somebody says so', async () => {
  let file = wav(0.5);
  vi.stubGlobal('fetch', async (_: string, { method, headers }: { method?: string; headers?: { Range: string } }) => {
    if (method === 'HEAD') return new Response(null, { headers: { 'Content-Length': String(file.length) } });
    const [, start, end] = /(\d+)-(\d+)/.exec(headers!.Range)!;
    return new Response(file.slice(Number(start), Number(end) + 1), { status: 206 });
  });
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
