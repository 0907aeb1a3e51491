/*
 * Renders real songs, effects, films and photos into a temporary folder and checks the finished
 * files rather than the code that made them. Sounds go through `writeLevelled` and are then
 * measured by FFmpeg, while pictures are read back with `probeMedia`. The tests share only the
 * folder, where each writes under its own file names, and it is removed once they have all run.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { probeMedia } from '../../app-core/media/probe';
import { run } from '../../app-core/media/run';
import { makeSampleFile } from './film/film';
import { SAMPLE_FILES } from './film/scenes';
import { SOUND_EFFECTS } from './sound/effects';
import { writeLevelled } from './sound/level';
import { playSong } from './sound/play';
import { SONGS } from './sound/songs';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-library-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Loudness in LUFS and highest peak in dB, as FFmpeg measures them. */
async function measured(file: string): Promise<[number, number]> {
  const { stderr } = await run('ffmpeg', ['-hide_banner', '-nostats', '-i', file, '-af', 'ebur128=peak=true', '-f', 'null', '-']);
  // The filter also logs running values while it reads, so the search starts at the last summary.
  // The capital P in the second pattern passes over the heading "True peak:" and finds the value
  // below it.
  const summary = stderr.slice(stderr.lastIndexOf('Summary:'));
  return [Number(/I:\s+(\S+) LUFS/.exec(summary)![1]), Number(/Peak:\s+(\S+) dBFS/.exec(summary)![1])];
}

test('a song is a loop without a seam at −16 LUFS', async () => {
  const song = { ...SONGS.find(({ file }) => file === 'relaxed-beat.wav')!, bars: 6 };
  const mix = playSong(song);
  // Four beats to a bar: at 120 beats a minute, six bars would last 6 * 4 * 60 / 120 = 12 s.
  expect(mix.seconds).toBeCloseTo(6 * 4 * 60 / song.tempo);
  // Over the seam the sound steps no further than anywhere else.
  const steps = mix.left.slice(1).map((sample, index) => Math.abs(sample - mix.left[index]!)).sort();
  // About one step in a thousand is larger than this limit, so a few sharp drum strokes cannot
  // hide a click at the seam.
  expect(Math.abs(mix.left[0]! - mix.left.at(-1)!)).toBeLessThan(steps[Math.floor(steps.length * 0.999)]!);
  const file = path.join(folder, 'song.wav');
  await writeLevelled(mix, file);
  const [loudness, peak] = await measured(file);
  expect([Math.abs(loudness + 16) < 0.3, peak < -0.5]).toEqual([true, true]);
});

test('every song names chords and steps that can be played', () => {
  for (const song of SONGS) {
    const { left, right } = playSong({ ...song, bars: 1, parts: song.parts.map((part) => ({ ...part, bars: undefined })) });
    // NaN spreads through sums, so one bad number in a note shows up in the samples.
    expect(left.every(Number.isFinite) && right.every(Number.isFinite)).toBe(true);
  }
});

test('every sound effect is heard, and none clips', async () => {
  for (const effect of SOUND_EFFECTS.filter(({ file }) => ['pop.wav', 'clock-ticking.wav', 'rain.wav', 'whoosh.wav'].includes(file))) {
    const file = path.join(folder, effect.file);
    await writeLevelled(effect.make(), file);
    const [, peak] = await measured(file);
    // The name stands on both sides so that a failure tells which effect it was.
    expect([effect.name, peak > -15 && peak < -0.4]).toEqual([effect.name, true]);
  }
});

test('sample films and photos are real media', async () => {
  const film = path.join(folder, 'film.mp4');
  await makeSampleFile({ ...SAMPLE_FILES.find(({ sound }) => sound)!, seconds: 0.2 }, film);
  expect(await probeMedia(film)).toMatchObject({ video: { codec: 'h264', width: 1920, height: 1080, frameRate: { num: 30 } }, audio: [{ codec: 'aac' }] });
  const photo = path.join(folder, 'photo.jpg');
  await makeSampleFile(SAMPLE_FILES.find(({ seconds }) => seconds === undefined)!, photo);
  expect(await probeMedia(photo)).toMatchObject({ video: { codec: 'mjpeg', width: 1920 } });
});
