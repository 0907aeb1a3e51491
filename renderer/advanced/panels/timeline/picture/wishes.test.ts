import { expect, test } from 'vitest';
import { Wishes } from './wishes';

test('what a row lacks is asked for once, also where there is no room to keep it, and anew after the wishes were forgotten', async () => {
  const asked: string[] = [];
  const wish = (name: string, found: number | null) => [name, () => {
    asked.push(name);
    return { value: Promise.resolve(found), drop: () => undefined };
  }] as const;
  // Only the 1 reports its row, so A1 arrives once; null stays silent, yet its name is kept and
  // not asked for again.
  const lacks = new Map([wish('waveform', 1), wish('broken', null)]);
  const arrived: string[] = [];
  const wishes = new Wishes((row) => arrived.push(row));
  wishes.renew('A1', lacks);
  await expect.poll(() => arrived).toEqual(['A1']);
  wishes.renew('A1', lacks);
  expect(asked).toEqual(['waveform', 'broken']);
  wishes.keepOnly(new Set());
  wishes.renew('A1', lacks);
  expect(asked).toEqual(['waveform', 'broken', 'waveform', 'broken']);
});
