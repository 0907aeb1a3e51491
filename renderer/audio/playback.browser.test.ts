import { afterAll, beforeAll, expect, test } from 'vitest';
import { peakOf } from './kernels/levels';
import { playSnippet, SoundPlayback } from './playback';
import type { Film } from './soundMixer';
import { SoundMixer } from './soundMixer';
import { effect, filmOf, recordings } from './testing/films';

const mixer = new SoundMixer(recordings({
  tone: (sample, _, rate) => 0.5 * Math.sin(2 * Math.PI * 440 * sample / rate),
}));
// What comes too late is left out: the workers have to be there.
beforeAll(() => mixer.render(filmOf([[{ duration: 300 }]]), 0, 60));
afterAll(() => mixer.dispose());

const RECORDER = `registerProcessor('recorder', class extends AudioWorkletProcessor {
  constructor() { super(); this.port.onmessage = () => this.port.postMessage(null); }
  process([input]) { if (input[0]) this.port.postMessage(input[0].slice()); return true; }
})`;

/** Records what is played, in the thread that plays it. `recorded` waits for all that has been played so far. */
async function recorder(context: AudioContext): Promise<{ node: AudioNode; recorded: () => Promise<Float32Array> }> {
  const module = URL.createObjectURL(new Blob([RECORDER], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(module);
  const node = new AudioWorkletNode(context, 'recorder', { channelCount: 1, channelCountMode: 'explicit' });
  const pieces: Float32Array[] = [];
  let answered = () => {};
  node.port.onmessage = ({ data }: MessageEvent<Float32Array | null>) => (data ? pieces.push(data) : answered());
  node.connect(context.destination);
  const recorded = async () => {
    await new Promise<void>((resolve) => {
      answered = resolve;
      node.port.postMessage(null);
    });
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

async function until(condition: () => boolean | Promise<boolean>): Promise<void> {
  while (!await condition()) await new Promise((resolve) => setTimeout(resolve, 20));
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
  const sound = await recorded();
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
  await until(async () => {
    const sound = await recorded();
    return peakOf(sound) > 0.4 && Math.abs(sound.at(-1)!) < 1e-6;
  });
  await context.close();
});
