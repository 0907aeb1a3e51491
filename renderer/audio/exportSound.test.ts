/*
 * Runs films through the export and the loudness meter, then checks the bytes of WAV files on
 * their own. The film tests share one mixer, whose only recording is a computed tone, so lengths
 * and loudness can be predicted exactly; it is disposed after the last test. The final test writes
 * real files to a temporary folder and needs `ffprobe` on the path.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { rational } from '../../src/core/time/rational';
import { exportSound, measureFilm } from './exportSound';
import { measureLoudness } from './loudness/loudness';
import { filmOf, mixerHere, recordings } from './testing/films';
import { sine } from './testing/signals';
import type { ChannelBuffer } from './types';
import { wavHeader, wavSamples } from './wav';

const mixer = mixerHere(recordings({ tone: (sample, _, rate) => 0.1 * Math.sin(2 * Math.PI * 1000 * sample / rate) }));
afterAll(() => mixer.dispose());

test('the pieces of an export add up to its length, silence included', async () => {
  const film = filmOf([[{ start: 100, duration: 20 }]], { timebase: rational(30_000, 1001) });
  const pieces: ChannelBuffer[] = [];
  for await (const piece of exportSound(mixer, film, 7, 200)) pieces.push(piece);
  const length = pieces.reduce((sum, { channels }) => sum + channels[0]!.length, 0);
  // Both ends are rounded as positions in the film, not as a duration: 320,320 - 11,211 = 309,109
  // samples. Rounding each piece by itself would let errors add up at 1601.6 samples a frame.
  expect(length).toBe(Math.round(200 * 1601.6) - Math.round(7 * 1601.6));
  // A second is rounded to 30 frames here, so 193 frames make six full pieces and one of 13.
  expect(pieces).toHaveLength(7);
  expect(pieces.every(({ channels }) => channels.length === 2)).toBe(true);
});

test('an export stops when it is cancelled and fails where a file is missing', async () => {
  const cancel = new AbortController();
  const film = filmOf([[{ duration: 300 }, { itemId: 'lost.wav', start: 300, duration: 30 }]]);
  let pieces = 0;
  await expect(async () => {
    for await (const _ of exportSound(mixer, film, 0, 300, { signal: cancel.signal })) {
      // The signal is looked at after the third piece is awaited but before it is yielded, so the
      // count stays at 2. The lost file starts at frame 300, where this export ends, and can't be
      // what fails.
      if (++pieces === 2) cancel.abort();
    }
  }).rejects.toThrow('aborted');
  expect(pieces).toBe(2);
  await expect(measureFilm(mixer, film, 250, 330)).rejects.toThrow('lost.wav');
});

test('a film measures as its sound does', async () => {
  const shares: number[] = [];
  const onProgress = (share: number) => shares.push(share);
  const reading = await measureFilm(mixer, filmOf([[{ duration: 300 }]]), 0, 300, { onProgress });
  const tone = sine(480_000, 1000, 0.1);
  expect(reading.integrated).toBeCloseTo(measureLoudness({ channels: [tone, tone], sampleRate: 48_000 }).integrated, 3);
  // Four seconds are 120 of the 300 frames. The last piece is shorter but counted as a full one,
  // so 360 / 300 is capped at 1.
  expect(shares).toEqual([0.4, 0.8, 1]);
});

test('long silence can be cancelled while it is measured', async () => {
  const cancel = new AbortController();
  // This timer only fires if the export gives way to the event loop between silent pieces;
  // promises alone would keep it waiting until the end.
  setTimeout(() => cancel.abort());
  await expect(measureFilm(mixer, filmOf([[]]), 0, 90_000, { signal: cancel.signal })).rejects.toThrow('aborted');
});

test('a WAV file carries its samples, clipped where they are too loud', () => {
  const samples = wavSamples([Float32Array.of(0, 0.5, 2), Float32Array.of(-1, -3, 0.1)], 1);
  const header = new DataView(wavHeader(3, 44_100).buffer);
  expect(samples).toHaveLength(12);
  // 48 is 36 bytes of header plus 12 of samples; 176,400 is 44,100 frames of two 16-bit channels.
  expect([4, 24, 28, 40].map((at) => header.getUint32(at, true))).toEqual([48, 44_100, 176_400, 12]);
  // Channels alternate. Full scale is 32,767, so -1 gives -32,767, and only the clipped -3 reaches
  // -32,768.
  expect([...new Int16Array(samples.buffer)]).toEqual([0, -32_767, 16_384, -32_768, 32_767, 3277]);
  // Floating-point samples keep what exceeds full scale.
  expect([...new Float32Array(wavSamples([Float32Array.of(0.5, -2)], 1, 32).buffer)]).toEqual([0.5, -2]);
  expect([...wavSamples([Float32Array.of(0.5, -2)], 1, 24)]).toEqual([0, 0, 0x40, 0, 0, 0x80]);
});

test.each([1, 5, 9])('other programs read a WAV file of %s hours to its end', (hours) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'movri-wav-'));
  try {
    const file = path.join(folder, 'long.wav');
    const header = wavHeader(hours * 3600 * 48_000, 48_000, 2, 24);
    // At 288,000 bytes a second, five hours exceed what a 32-bit size can hold, and nine hours
    // exceed it twice over.
    writeFileSync(file, header);
    // Silence that takes no room on the disk.
    truncateSync(file, header.length + hours * 3600 * 48_000 * 6);
    const told = execFileSync('ffprobe', ['-v', 'warning', '-show_entries', 'stream=duration', '-of', 'csv=p=0', file], { encoding: 'utf8' });
    expect(Number(told)).toBeCloseTo(hours * 3600, 3);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
