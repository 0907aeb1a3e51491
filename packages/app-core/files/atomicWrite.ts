import { constants } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { access, open, realpath, rename, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { flushFolder } from './flush';
import { inTurn } from './turns';
import { begin, unfinishedPath } from './unfinished';

/**
 * Replaces the content of a file that a person owns. Whatever happens meanwhile (a crash, a full disk), the file holds
 * either its old content or the new one, whole. Its mode stays, and a link goes on pointing at the file it names. The
 * folder must exist. Writes to one file land in the order they were asked for.
 */
export function atomicWrite(file: string, data: string | Uint8Array): Promise<void> {
  return inTurn(`write ${path.resolve(file)}`, () => replace(file, data));
}

async function replace(file: string, data: string | Uint8Array): Promise<void> {
  const target = await realpath(file).catch(() => path.resolve(file));
  const old = await stat(target).catch(() => null);
  // Moving a file over a write-protected one would succeed.
  if (old) await access(target, constants.W_OK);
  const keepRights = async (handle: FileHandle) => {
    if (!old) return;
    // Disks in a network may refuse both, and give every file what they think right.
    await handle.chown(old.uid, old.gid).catch(() => {});
    await handle.chmod(old.mode & 0o7777).catch(() => {});
  };
  return writeBeside(target, data, async (written) => {
    await rename(written, target);
    await flushFolder(path.dirname(target));
  }, keepRights);
}

/** Writes data beside its place and onto the disk, and lets `place` move the whole file there. A failure leaves nothing. */
export async function writeBeside(
  target: string, data: string | Uint8Array, place: (written: string) => Promise<unknown>,
  prepare: (handle: FileHandle) => Promise<void> = () => Promise.resolve(),
): Promise<void> {
  const written = unfinishedPath(target, 'saving');
  const finished = await begin(written);
  try {
    await rm(written, { force: true });
    const handle = await open(written, 'wx');
    try {
      await handle.writeFile(data);
      await prepare(handle);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await place(written);
  } catch (error) {
    await rm(written, { force: true }).catch(() => {});
    throw error;
  } finally {
    await finished();
  }
}
