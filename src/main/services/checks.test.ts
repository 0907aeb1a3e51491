import type { Stats } from 'node:fs';
import type * as Files from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { isSameFile } from './checks';

/** As disks in a network and those of Windows number their files: a plain number rounds the last digits away. */
const NUMBERS = new Map([['/one', 2n ** 60n + 1n], ['/link to one', 2n ** 60n + 1n], ['/other', 2n ** 60n + 2n]]);

vi.mock('node:fs/promises', async (original) => ({
  ...await original<typeof Files>(),
  stat: (file: string, options?: { bigint: boolean }) => {
    const number = NUMBERS.get(file);
    if (!number) return Promise.reject(new Error('no such file'));
    return Promise.resolve((options?.bigint ? { dev: 1n, ino: number } : { dev: 1, ino: Number(number) }) as Stats);
  },
}));

test('two paths lead to one file or to neighbours on the disk, which are told apart by the last digit', async () => {
  const found = await Promise.all(['/link to one', '/other', '/gone'].map((file) => isSameFile('/one', file)));
  expect([...found, await isSameFile('/gone', '/gone')]).toEqual([true, false, false, false]);
});
