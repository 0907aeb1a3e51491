/*
 * Runs the search for a gain against effects written as plain functions from level to level in dB,
 * so that each result can be checked exactly. `reached` is the nearest level an effect allows: the
 * limiter never passes -6 dB, however much gain is added.
 */
import { expect, test } from 'vitest';
import { gainToReach } from './gainToReach';

const THRESHOLD = -20;

test.each<[effect: string, levelAt: (level: number) => number, reached: number]>([
  ['nothing', (level) => level, -3],
  ['a compressor', (level) => Math.min(level, THRESHOLD + (level - THRESHOLD) / 5), -3],
  ['a gate', (level) => (level < THRESHOLD ? level - 40 : level), -3],
  ['a gate and a compressor', (level) => (level < -35 ? level - 30 : THRESHOLD + (level - THRESHOLD) / 3), -3],
  ['a limiter', (level) => Math.min(level, -6), -6],
])('a sound comes as near to -3 dB as %s lets it, however loud it was', async (_, levelAt, reached) => {
  for (const level of [-48, -30, -12, 0, 9]) {
    let rounds = 0;
    const missingWith = (gain: number) => {
      rounds += 1;
      return Promise.resolve(-3 - levelAt(level + gain));
    };
    const gain = await gainToReach(missingWith, -3 - levelAt(level));
    expect(Math.abs(levelAt(level + gain) - reached), `from ${level} dB`).toBeLessThan(0.5);
    // What is missing at 0 dB is handed in and not counted, which leaves at most seven measurings.
    expect(rounds).toBeLessThan(8);
  }
});
