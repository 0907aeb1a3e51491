/*
 * Checks which refusals of a sync `flushFile` forgives: EPERM passes, a full disk reaches the
 * caller.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { flushFile } from './flush';

let folder: string;
beforeEach(() => { folder = mkdtempSync(path.join(tmpdir(), 'movri-flush-')); });
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

test.each([['EPERM', 'whole'], ['ENOSPC', 'lost']])('a copy that its disk answers %s about is %s', async (code, outcome) => {
  const file = path.join(folder, 'locked.mp4');
  writeFileSync(file, 'film', { mode: 0o444 });
  await using handle = await open(file);
  // `flushFile` opens a handle of its own, so the method is replaced on the prototype that all
  // file handles share. The handle above only serves to reach it.
  vi.spyOn(Object.getPrototypeOf(handle) as typeof handle, 'sync').mockRejectedValue(Object.assign(new Error(code), { code }));
  expect(await flushFile(file).then(() => 'whole', () => 'lost')).toBe(outcome);
});
