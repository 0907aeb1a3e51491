/*
 * Checks that a disk without rights for files stops neither a replacement nor a copy: copying and
 * setting the mode both fail here with ENOTSUP.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type * as Files from 'node:fs/promises';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { atomicWrite } from './atomicWrite';
import { copyContent } from './copyContent';

const refuse = vi.hoisted(() => () => Promise.reject(Object.assign(new Error('operation not supported'), { code: 'ENOTSUP' })));
// Streams come from `node:fs`, which stays real, so `copyContent` can still fall back to them.
vi.mock('node:fs/promises', async (original) => ({ ...await original<typeof Files>(), copyFile: refuse }));

const folder = mkdtempSync(path.join(tmpdir(), 'movri-network-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('files are replaced and copied on a disk that refuses their rights, as in a network', async () => {
  const [film, copy] = [path.join(folder, 'film.movrivid'), path.join(folder, 'copy.movrivid')];
  // The file has to exist beforehand, since `atomicWrite` hands on rights only from an old one.
  writeFileSync(film, 'older');
  await using handle = await open(film);
  vi.spyOn(Object.getPrototypeOf(handle) as typeof handle, 'chmod').mockImplementation(refuse);
  await atomicWrite(film, 'newer');
  await copyContent(film, copy);
  expect([film, copy].map((file) => readFileSync(file, 'utf8'))).toEqual(['newer', 'newer']);
});
