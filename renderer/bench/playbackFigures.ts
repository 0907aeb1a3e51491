import type { Film } from '../audio/soundMixer';
import { SoundMixer } from '../audio/soundMixer';
import { SoundPlayback } from '../audio/playback';
import type { ReadSound } from '../audio/types';
import type { DocumentFigure } from './documentFigures';
import { effect, film } from './soundFigures';

const CHANGES = 7;
const RATE = 48_000;
const wait = (milliseconds: number) => new Promise((done) => { setTimeout(done, milliseconds); });

function withLevel({ project, sequence }: Film, volumeDb: number): Film {
  return { project, sequence: { ...sequence, audioTracks: sequence.audioTracks.map((track) => ({ ...track, volumeDb })) } };
}

/** How soon a change to 20 tracks with an equaliser and a compressor each is heard while they play. */
export async function playbackFigures(): Promise<DocumentFigure[]> {
  const noise = Float32Array.from({ length: 70 * RATE }, () => (Math.random() - 0.5) / 10);
  const read: ReadSound = async ({ channels, startSample, length }) => channels.map(() => noise.slice(startSample, startSample + length));
  const bands = Object.fromEntries([1, 2, 3, 4, 5].map((band) => [`band${band}Gain`, 3]));
  let heard = film(20, [effect('parametric-eq', bands), effect('single-band-compressor')]);
  const context = new AudioContext({ sampleRate: RATE });
  const tap = new AnalyserNode(context, { fftSize: 1024 });
  const mixer = new SoundMixer(read);
  const playback = new SoundPlayback(mixer, () => heard, { start: 0, end: 1500 }, context, tap);
  await playback.play();
  const samples = new Float32Array(tap.fftSize);
  const level = () => {
    tap.getFloatTimeDomainData(samples);
    return Math.sqrt(samples.reduce((sum, value) => sum + value * value, 0) / samples.length);
  };
  const taken: number[] = [];
  await wait(3000);
  for (let change = 0; change < CHANGES; change++) {
    const isQuiet = change % 2 === 0;
    const before = level();
    const start = performance.now();
    heard = withLevel(heard, isQuiet ? -30 : 0);
    while ((isQuiet ? level() > before / 4 : level() < before * 4) && performance.now() - start < 5000) await wait(2);
    taken.push(performance.now() - start);
    await wait(1500);
  }
  playback.stop();
  mixer.dispose();
  await context.close();
  return [{ name: 'hear a new level on 20 playing tracks with effects', ms: taken.sort((a, b) => a - b)[CHANGES >> 1]!, limit: 300 }];
}
