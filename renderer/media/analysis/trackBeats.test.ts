/*
 * Checks the beat tracker on synthetic songs whose beats lie at known times, offset + beat *
 * distance. Each song is compared with that grid by the number of beats, their distance from it
 * and their mean spacing; sounds without a beat must give an empty list.
 */
import { expect, test } from 'vitest';
import { trackBeats } from './trackBeats';

const RATE = 22_050;

/** Short drum beats at a tempo, the first of four louder, over a soft chord that changes with the bar. */
function song(tempo: number, seconds: number, { offset = 0.31, offbeats = false } = {}): Float32Array {
  const samples = new Float32Array(seconds * RATE);
  const distance = 60 / tempo;
  for (let i = 0; i < samples.length; i++) {
    const time = i / RATE;
    // The tone steps through 220, 250 and 280 Hz, one for every four beats, so new notes begin
    // with the bar as well.
    samples[i] = 0.05 * Math.sin(2 * Math.PI * (220 + 30 * (Math.floor(time / distance / 4) % 3)) * time);
  }
  const hit = (at: number, strength: number) => {
    for (let k = 0; k < RATE * 0.12; k++) {
      const i = Math.round(at * RATE) + k;
      if (i < samples.length) samples[i] = samples[i]! + strength * Math.exp(-k / 500) * Math.sin(k * 0.02 + 40 * Math.exp(-k / 300));
    }
  };
  for (let beat = 0; offset + beat * distance < seconds; beat++) {
    hit(offset + beat * distance, beat % 4 ? 0.5 : 0.8);
    if (offbeats) hit(offset + (beat + 0.5) * distance, 0.16);
  }
  return samples;
}

test.each([[80, false], [96, true], [120, false], [127, true], [140, true], [160, false]])('%i beats per minute, offbeats: %s', (tempo, offbeats) => {
  const distance = 60 / tempo;
  const { beats } = trackBeats(song(tempo, 40, { offbeats }), RATE);
  expect(beats.length).toBeGreaterThan(40 / distance - 4);
  // Distance to the nearest beat of the grid, in seconds. Skipped beats would pass unnoticed here,
  // as a run at half the tempo also lies on the grid; the count above and the spacing below catch
  // those.
  const errors = beats.map((beat) => Math.abs((beat - 0.31) / distance - Math.round((beat - 0.31) / distance)) * distance);
  // A film's frame lasts 33 ms.
  expect(Math.max(...errors)).toBeLessThan(0.034);
  expect((beats.at(-1)! - beats[0]!) / (beats.length - 1)).toBeCloseTo(distance, 2);
});

test.each([0, 0.01, 0.04, 0.25])('a song that begins with its first beat after %f s', (offset) => {
  expect(Math.abs(trackBeats(song(124, 20, { offset }), RATE).beats[0]! - offset)).toBeLessThan(0.034);
});

test('silence, a steady tone and noise have no beat', () => {
  let state = 1;
  // A generator with a fixed start, so the noise is the same in each run.
  const noise = () => (state = state * 48_271 % 2_147_483_647) / 2_147_483_647 - 0.5;
  const tone = Float32Array.from({ length: RATE * 12 }, (_, i) => Math.sin(i / 10));
  for (const samples of [new Float32Array(0), new Float32Array(RATE * 10), tone, Float32Array.from({ length: RATE * 20 }, noise)]) {
    expect(trackBeats(samples, RATE).beats).toEqual([]);
  }
});
