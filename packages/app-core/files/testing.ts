import { readlinkSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { vi } from 'vitest';

/** The names of all files and folders that are put onto their disk meanwhile, in their order. */
export async function flushedBy(work: () => Promise<unknown>): Promise<string[]> {
  await using handle = await open(tmpdir());
  const names: string[] = [];
  const syncing = vi.spyOn(Object.getPrototypeOf(handle) as typeof handle, 'sync').mockImplementation(async function note(this: typeof handle) {
    names.push(path.basename(readlinkSync(`/proc/self/fd/${this.fd}`)));
  });
  await work().finally(() => syncing.mockRestore());
  return names;
}
