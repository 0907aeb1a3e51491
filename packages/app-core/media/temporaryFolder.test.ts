/*
 * Checks `ownTemporaryFolder` with real folders and process numbers: a leftover of an ended
 * process goes, while those of running ones stay.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { ownTemporaryFolder } from './temporaryFolder';

test('a temporary folder lasts as long as its process, even one that was killed', async () => {
  const name = `movri-test-${process.pid}`;
  // `spawnSync` returns after the program has ended, so this number belongs to no running process,
  // whereas the parent's still does.
  const { pid: ended } = spawnSync('true');
  const of = (pid: number) => path.join(tmpdir(), `${name}-of-${pid}-abcdef`);
  for (const pid of [ended, process.ppid]) mkdirSync(path.join(of(pid), 'inner'), { recursive: true });
  const own = [await ownTemporaryFolder(name), await ownTemporaryFolder(name)];
  expect([of(ended), of(process.ppid), ...own].map(existsSync)).toEqual([false, true, true, true]);
  for (const folder of [of(process.ppid), ...own]) rmSync(folder, { recursive: true });
});
