import { open } from 'node:fs/promises';

/** Puts a file onto its disk. Until then it is lost with a power cut, and with a stick that somebody pulls out. Fails where that finds no room. */
export async function flushFile(file: string): Promise<void> {
  // Copies of what a camera has written may only be read. Windows puts none of those there when asked.
  const handle = await open(file, 'r+').catch(() => open(file));
  await handle.sync()
    .catch((error: NodeJS.ErrnoException) => { if (error.code !== 'EPERM') throw error; })
    .finally(() => handle.close());
}

/** Puts the names in a folder onto its disk, after a file was moved there. Not every system can open a folder for that. */
export async function flushFolder(folder: string): Promise<void> {
  const handle = await open(folder, 'r').catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}
