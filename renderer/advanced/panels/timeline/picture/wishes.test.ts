import { expect, test } from 'vitest';
import { Wishes } from './wishes';

test('what a row lacks again, as it was forgotten before it came, is asked for anew; what can\'t be had isn\'t', async () => {
  const asked: string[] = [];
  const wish = (name: string, found: number | null) => [name, () => {
    asked.push(name);
    return { value: Promise.resolve(found), drop: () => undefined };
  }] as const;
  const lacks = new Map([wish('waveform', 1), wish('broken', null)]);
  const arrived: string[] = [];
  const wishes = new Wishes((row) => arrived.push(row));
  wishes.renew('A1', lacks);
  wishes.renew('A1', lacks);
  await expect.poll(() => arrived).toEqual(['A1']);
  wishes.renew('A1', lacks);
  expect(asked).toEqual(['waveform', 'broken', 'waveform']);
});
