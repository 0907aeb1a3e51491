import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { afterAwake } from './awake';

test('nobody is given up for the time that the computer slept', async () => {
  const given: string[] = [];
  afterAwake(600, () => given.push('up'));
  // As in a sleep, nothing runs, and all timers are due afterwards.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
  await sleep(100);
  expect(given).toEqual([]);
  await expect.poll(() => given, { timeout: 10_000 }).toEqual(['up']);
});
