import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { makeShot } from '../../../test/footage';
import { rational } from '../../../src/core/time/rational';
import { FrameDecoder } from './frameDecoder';
import { knownMedia } from './knownMedia';
import { probeMedia } from './probe';
import { recordingsIn } from './recordings';
import { SoundDecoder } from './soundDecoder';

/** What a recorder wrote to one file: its clock begins anew with each recording. */
const folder = mkdtempSync(path.join(tmpdir(), "movri's-recordings-"));
const file = path.join(folder, "Grandma's.VOB");
const [width, height] = [320, 180];
const starts: number[] = [];
/** Milliseconds for a picture: nobody watches, and other tests run at the same time. */
const PATIENCE = 300_000;
const frames = new FrameDecoder();
const sounds = new SoundDecoder();

beforeAll(async () => {
  const codec = ['-c:v', 'mpeg2video', '-b:v', '6M', '-minrate', '6M', '-maxrate', '6M', '-bufsize', '1835k', '-g', '12', '-bf', '2', '-c:a', 'ac3', '-f', 'dvd'];
  const recordings = await Promise.all([[8, width], [6, width / 2], [9, width]].map(([length = 0, wide = 0]) => (
    makeShot(folder, { file: `${length}.VOB`, rate: '25', size: [wide, height], seconds: length, codec }))));
  const parts = recordings.map((recording) => readFileSync(recording));
  writeFileSync(file, Buffer.concat(parts));
  parts.reduce((start, part) => { starts.push(start); return start + part.length; }, 0);
});
afterEach(() => { frames.closeAll(); sounds.closeAll(); });
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('all recordings in a file are found, and make one film', async () => {
  expect(await recordingsIn(file)).toEqual(starts);
  const { container, durationSeconds, video, audio } = await probeMedia(file);
  expect({ container, video, sounds: audio.length }).toMatchObject({ container: 'mpeg', video: { codec: 'mpeg2video', width, height, frameRate: rational(25) }, sounds: 1 });
  expect(durationSeconds).toBeCloseTo(23, 0);
  expect(video?.durationSeconds).toBeCloseTo(23, 0);
});

/** The number in the strip along a picture's upper edge. */
const numberOn = (picture: Buffer): number => Array.from({ length: 16 }, (_, bit) =>
  (picture[(5 * width + (bit + 0.5) * width / 16) * 4]! > 125 ? 2 ** bit : 0)).reduce((sum, value) => sum + value);

/** Seconds of the film at which the recording begins that is on at a time. */
const beginningAt = (second: number): number => [14, 8, 0].find((beginning) => second >= beginning)!;

test.each([
  ['wherever decoding begins', true], ['while the film plays on, also with pictures of another size', false],
])('each picture is found in its recording, %s', async (_, isAnew) => {
  const source = await knownMedia.picture(file);
  for (const frame of [3, 150, 190, 210, 250, 340, 360, 500, 570]) {
    const picture = await frames.decode({ source, width, height, frameRate: source.video.frameRate, frame }, PATIENCE);
    if (isAnew) frames.closeAll();
    // Where the sound of a recording outlasts its pictures, the next one begins that much later.
    expect(Math.abs(numberOn(picture) - (frame - 25 * beginningAt(frame / 25))), `${frame}: ${numberOn(picture)}`).toBeLessThan(2);
  }
});

test('each sound is found in its recording', async () => {
  const sampleRate = 8000;
  for (const second of [2, 9, 13, 20]) {
    const [samples] = await sounds.read(await knownMedia.sound(file), { channels: [0], sampleRate, startSample: second * sampleRate, length: sampleRate });
    sounds.closeAll();
    expect(samples!.findIndex((sample) => Math.abs(sample) > 0.1) / sampleRate, `${second}`).toBeCloseTo(0.52, 1);
  }
});
