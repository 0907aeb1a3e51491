import { createHash } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import { open, stat } from 'node:fs/promises';
import { isAbsolutePath } from './checks';

const EDGE_BYTES = 65_536;

async function read(handle: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
}

/** Recognises a file after it moved: its size, a colon, and a digest of its first and last 64 KiB. Null for no file. */
export async function fingerprintOf(file: unknown): Promise<string | null> {
  if (!isAbsolutePath(file)) return null;
  try {
    // Opening a pipe would wait for its other end.
    const facts = await stat(file);
    if (!facts.isFile()) return null;
    const handle = await open(file);
    try {
      const { size } = facts;
      const edge = Math.min(EDGE_BYTES, size);
      const digest = createHash('sha256')
        .update(await read(handle, 0, edge))
        .update(await read(handle, size - edge, edge))
        .digest('hex');
      return `${size}:${digest.slice(0, 32)}`;
    } finally {
      await handle.close();
    }
  } catch {
    return null;
  }
}
