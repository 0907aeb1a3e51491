/*
 * Checks how numbered names are formed, and that files moved to one target at the same time never
 * replace each other, whether or not the disk knows links.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type * as Files from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { moveToFreeName, numberedPath } from './freeName';

/**
 * Hoisted because the mock below is moved above the imports and reads it.
 */
const disk = vi.hoisted(() => ({ knowsLinks: true }));
vi.mock('node:fs/promises', async (original) => {
  const files = await original<typeof Files>();
  const link: typeof files.link = async (...names) => {
    if (!disk.knowsLinks) throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' });
    return files.link(...names);
  };
  return { ...files, link };
});

const folder = mkdtempSync(path.join(tmpdir(), 'movri-names-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// In the last row, ` (10).mp4` takes 9 of 255 bytes. The 246 left hold exactly 82 letters of three
// bytes, so one of the 83 goes.
test.each([
  ['/v/film.mp4', 2, '/v/film (2).mp4'], ['/v.1/film', 3, '/v.1/film (3)'], ['/v/a.b.webm', 1, '/v/a.b.webm'],
  [`/v/${'映'.repeat(83)}.mp4`, 10, `/v/${'映'.repeat(82)} (10).mp4`],
])('%s numbered %i', (file, number, expected) => expect(numberedPath(file, number)).toBe(expected));

test.each([true, false])('several finished files with one target keep all of them, on a disk that knows links: %s', async (knowsLinks) => {
  disk.knowsLinks = knowsLinks;
  const target = path.join(folder, `film ${knowsLinks}.mp4`);
  writeFileSync(target, 'mine');
  const parts = ['one', 'two', 'three'].map((text) => path.join(folder, text));
  for (const part of parts) writeFileSync(part, path.basename(part));
  const paths = await Promise.all(parts.map((part) => moveToFreeName(part, target)));
  // Name 1 is taken, so the three compete for 2, 3 and 4. Which of them gets which is open, hence
  // the sorting.
  expect([...paths].sort()).toEqual([2, 3, 4].map((number) => numberedPath(target, number)));
  expect(paths.map((file) => readFileSync(file, 'utf8'))).toEqual(['one', 'two', 'three']);
  // The old file is untouched, and no part is left under its first name.
  expect([readFileSync(target, 'utf8'), readdirSync(folder).filter((name) => !name.startsWith('film'))]).toEqual(['mine', []]);
});
