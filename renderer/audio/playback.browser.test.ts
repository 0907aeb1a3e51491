import { afterAll, expect, test } from 'vitest';
import { peakOf } from './kernels/levels';
import { playSnippet, SoundPlayback } from './playback';
import type { Film } from './soundMixer';
import { SoundMixer } from './soundMixer';
import { effect, filmOf, recordings } from './testing/films';

const mixer = new SoundMixer(recordings({
  tone: (sample, _, rate) => 0.5 * Math.sin(2 * Math.PI * 440 * sample / rate),
}));
afterAll(() => mixer.dispose());

const RECORDER = `registerProcessor('recorder', class extends AudioWorkletProcessor {
  process([input]) { if (input[0]) this.port.postMessage(input[0].slice()); return true; }
})`;

/** Records what is played, in the thread that plays it. */
async function recorder(context: AudioContext): Promise<{ node: AudioNode; recorded: () => Float32Array }> {
  const module = URL.createObjectURL(new Blob([RECORDER], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(module);
  const node = new AudioWorkletNode(context, 'recorder', { channelCount: 1, channelCountMode: 'explicit' });
  const pieces: Float32Array[] = [];
  node.port.onmessage = ({ data }: MessageEvent<Float32Array>) => pieces.push(data);
  node.connect(context.destination);
  const recorded = () => {
    const sound = new Float32Array(pieces.reduce((length, piece) => length + piece.length, 0));
    let at = 0;
    for (const piece of pieces) {
      sound.set(piece, at);
      at += piece.length;
    }
    return sound;
  };
  return { node, recorded };
}

async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await new Promise((resolve) => setTimeout(resolve, 20));
}

/** Plays frames 10 to 70 and returns what was heard, without the silence around it. */
async function play(film: () => Film): Promise<Float32Array> {
  const context = new AudioContext({ sampleRate: 48_000 });
  const { node, recorded } = await recorder(context);
  const playback = new SoundPlayback(mixer, film, 10, 70, context, node);
  expect(playback.frame).toBe(10);
  await playback.play();
  await until(() => playback.frame > 72);
  playback.stop();
  const sound = recorded();
  await context.close();
  const heard = (sample: number) => Math.abs(sample) > 0.001;
  return sound.subarray(sound.findIndex(heard), sound.findLastIndex(heard));
}

/** How sharply a sound bends at most: a click is a sharp bend. */
function sharpestBend(sound: Float32Array): number {
  let most = 0;
  for (let i = 2; i < sound.length; i++) most = Math.max(most, Math.abs(sound[i]! - 2 * sound[i - 1]! + sound[i - 2]!));
  return most;
}

const OWN_BEND = 0.5 * (2 * Math.PI * 440 / 48_000) ** 2;

test('a tone plays on without a click, at the pace of its film', async () => {
  const film = filmOf([[{ duration: 300 }]]);
  const sound = await play(() => film);
  expect(Math.abs(sound.length - 96_000)).toBeLessThan(60);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 1.1);
});

test('an edit is heard from the next block on, without a click', async () => {
  const before = filmOf([[{ duration: 300 }]]);
  const after = filmOf([[{ duration: 300, effects: [effect('volume', { level: -20 })] }]]);
  let asked = 0;
  const sound = await play(() => asked++ < 3 ? before : after);
  expect(peakOf(sound.subarray(0, 20_000))).toBeCloseTo(0.5, 2);
  expect(peakOf(sound.subarray(70_000))).toBeCloseTo(0.05, 3);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 2);
});

test('a snippet sounds and ends', async () => {
  const context = new AudioContext({ sampleRate: 48_000 });
  const { node, recorded } = await recorder(context);
  await playSnippet(mixer, filmOf([[{ duration: 300 }]]), 30, context, node);
  await until(() => peakOf(recorded()) > 0.4 && recorded().at(-1) === 0);
  await context.close();
});
