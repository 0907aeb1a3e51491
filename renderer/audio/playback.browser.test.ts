import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { pretendMain } from '../bridge/testing';
import type { Course } from '../model/time/course';
import { courseLength } from '../model/time/course';
import { peakOf } from './kernels/levels';
import { playSnippet, SoundPlayback } from './playback';
import type { Film } from './soundMixer';
import { SoundMixer } from './soundMixer';
import { Speakers } from './speakers';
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

/** Plays a course of a film, frames 10 to 70 unless told otherwise, and returns what was heard, without the silence around it. */
async function play(film: () => Film, course: Course = { start: 10, end: 70 }, from = mixer): Promise<Float32Array> {
  const context = new AudioContext({ sampleRate: 48_000 });
  const { node, recorded } = await recorder(context);
  const playback = new SoundPlayback(from, film, course, context, node);
  expect(playback.passed).toBe(0);
  await playback.play();
  // Loops have no end.
  const end = Math.min(300, courseLength(course));
  await until(() => playback.passed > end + 2 * Math.abs(course.rate ?? 1));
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

test('nobody is told that a film fell silent because its mixer was closed', async () => {
  const film = filmOf([[{ duration: 300 }]]);
  const closed = new SoundMixer(() => new Promise(() => undefined));
  const context = new AudioContext({ sampleRate: 48_000 });
  const playback = new SoundPlayback(closed, () => film, { start: 0, end: 10 }, context);
  const told: unknown[] = [];
  playback.onFailed = (error) => told.push(error);
  const playing = playback.play();
  closed.dispose();
  await playing;
  playback.stop();
  await context.close();
  expect(told).toEqual([]);
});

test('a step whose film is left before its sound is there is silent', async () => {
  const context = new AudioContext({ sampleRate: 48_000 });
  const step = playSnippet(mixer, filmOf([[{ duration: 300 }]]), 10, context, context.destination);
  await context.close();
  await expect(step).resolves.toBeUndefined();
});

test('a tone plays on without a click, at the pace of its film', async () => {
  const film = filmOf([[{ duration: 300 }]]);
  const sound = await play(() => film);
  expect(Math.abs(sound.length - 96_000)).toBeLessThan(60);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 1.1);
});

test('a film begins and is stopped within a tone without a click', async () => {
  const film = filmOf([[{ duration: 300 }]]);
  const context = new AudioContext({ sampleRate: 48_000 });
  const { node, recorded } = await recorder(context);
  const playback = new SoundPlayback(mixer, () => film, { start: 10, end: 100 }, context, node);
  await playback.play();
  await until(() => playback.passed > 20);
  playback.stop();
  const stopped = context.currentTime;
  await until(() => context.currentTime > stopped + 0.3);
  const sound = await recorded();
  await context.close();
  expect([peakOf(sound) > 0.49, peakOf(sound.subarray(-1000))]).toEqual([true, 0]);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 3);
});

test('the picture\'s clock goes evenly, however much sound goes to the device at once', async () => {
  const film = filmOf([[{ duration: 300 }]]);
  const context = new AudioContext({ sampleRate: 48_000, latencyHint: 0.2 });
  const playback = new SoundPlayback(mixer, () => film, { start: 0, end: 300 }, context);
  await playback.play();
  await until(() => playback.passed > 0);
  const [leaps, readings] = [new Set<number>(), new Set<number>()];
  while (leaps.size < 5) {
    leaps.add(context.currentTime);
    readings.add(playback.passed);
  }
  playback.stop();
  await context.close();
  expect(readings.size).toBeGreaterThan(2 * leaps.size);
});

test('an edit is heard at once, without a click or a gap', async () => {
  const before = filmOf([[{ duration: 300 }]]);
  const after = filmOf([[{ duration: 300, effects: [effect('volume', { level: -20 })] }]]);
  const begun = performance.now();
  const sound = await play(() => (performance.now() - begun < 1200 ? before : after));
  const quiet = sound.findIndex((_, i) => i % 480 === 0 && peakOf(sound.subarray(i, i + 480)) < 0.06);
  // The sound begins some time after the decision to play, and the machine may be busy.
  expect(quiet / 48_000).toBeGreaterThan(0.2);
  expect(quiet / 48_000).toBeLessThan(1.7);
  expect(peakOf(sound.subarray(quiet))).toBeCloseTo(0.05, 3);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 2);
});

test('a film plays on while an edit takes long to mix', async () => {
  const before = filmOf([[{ duration: 300 }]]);
  const after = filmOf([[{ duration: 300, effects: [effect('volume', { level: -20 })] }]]);
  // As with rooms on the master: the first block waits for seconds of sound, which then are there.
  let mixed: Promise<unknown> | undefined;
  const slow = new SoundMixer(() => Promise.reject(new Error('Nothing is read.')));
  slow.render = async (film, ...range) => {
    if (film === after) await (mixed ??= new Promise((resolve) => { setTimeout(resolve, 900); }));
    return mixer.render(film, ...range);
  };
  const begun = performance.now();
  const sound = await play(() => (performance.now() - begun < 700 ? before : after), { start: 10, end: 100 }, slow);
  const peaks = Array.from({ length: Math.floor(sound.length / 480) }, (_, i) => peakOf(sound.subarray(i * 480, (i + 1) * 480)));
  expect(Math.min(...peaks)).toBeGreaterThan(0.04);
  expect(peaks.at(-1)).toBeCloseTo(0.05, 3);
});

/** How often a tone rises through zero in a second. */
const pitchOf = (sound: Float32Array): number => sound.filter((sample, i) => i > 0 && sound[i - 1]! < 0 && sample >= 0).length / sound.length * 48_000;

test.each<[name: string, course: Course, seconds: number, pitch: number]>([
  ['half as fast', { start: 0, end: 30, rate: 0.5 }, 2, 220],
  ['four times as fast', { start: 0, end: 240, rate: 4 }, 2, 1760],
  ['backwards', { start: 69, end: 10, rate: -1 }, 2, 440],
])('%s, a tone has its length and pitch as on a tape, and no clicks', async (_, course, seconds, pitch) => {
  const film = filmOf([[{ duration: 300 }]]);
  const sound = await play(() => film, course);
  expect(sound.length / 48_000).toBeCloseTo(seconds, 2);
  expect(Math.abs(pitchOf(sound) - pitch)).toBeLessThan(2);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * Math.max(1, pitch / 440) ** 2 * 1.5);
});

test('a loop has no gap at its seam', async () => {
  // A second after its start the tone is where it was.
  const film = filmOf([[{ duration: 300 }]]);
  const sound = await play(() => film, { start: 10, end: 40, loopFrom: 10 });
  expect(sound.length / 48_000).toBeGreaterThan(9.9);
  expect(sharpestBend(sound)).toBeLessThan(OWN_BEND * 1.5);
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

test('a film goes on when the device that played it has failed and is back', async () => {
  const speakers = new Speakers();
  const { context } = speakers.wake(48_000);
  await until(() => context.currentTime > 0);
  // As Chromium does it.
  await context.suspend();
  context.dispatchEvent(new Event('error'));
  const stopped = context.currentTime;
  await until(() => context.currentTime > stopped);
  speakers.dispose();
});

test('sound is handed over in larger pieces than by default, so that it has no gaps while the computer is busy', async () => {
  const speakers = new Speakers();
  const byDefault = new AudioContext({ sampleRate: 48_000 });
  expect(speakers.wake(48_000).context.baseLatency).toBeGreaterThan(byDefault.baseLatency);
  speakers.dispose();
  await byDefault.close();
});

test('a film is heard again after the system’s sound server has started anew while nothing played', async () => {
  let isLost = false;
  const main = pretendMain({ 'app:restartSound': () => { isLost = false; } });
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockImplementation(async () => (isLost ? [] : [{ kind: 'audiooutput' } as MediaDeviceInfo]));
  // It looks for the device that is there now.
  const found = vi.spyOn(AudioContext.prototype, 'setSinkId');
  const before = new Speakers();
  before.wake(48_000);
  await expect.poll(() => navigator.mediaDevices.enumerateDevices).toHaveBeenCalled();
  before.dispose();
  isLost = true;
  const speakers = new Speakers();
  speakers.wake(48_000);
  await expect.poll(() => main.payloads('app:restartSound')).toHaveLength(1);
  await expect.poll(() => found.mock.calls).toContainEqual(['']);
  speakers.dispose();
  vi.restoreAllMocks();
});
