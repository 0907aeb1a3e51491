import type { ReadStream } from 'node:fs';
import { close, createReadStream, open, read } from 'node:fs';
import { promisify } from 'node:util';

/**
 * Node has four threads for files, and a disk in a network that no longer answers keeps each one that asks it. People's media get
 * no more than three of them: projects can still be saved.
 */
const MOST_THREADS = 3;
let taken = 0;
const waiting: (() => void)[] = [];

/** Asks a disk for media, by one call for one file at a time. It may take as long as the disk likes. */
export async function askMediaDisk<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  if (taken < MOST_THREADS) taken++;
  else await new Promise<void>((begin) => { waiting.push(begin); });
  try {
    return await ask();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else taken--;
  }
}

const [openFile, readPiece] = [promisify(open), promisify(read)];

/** The bytes of a media file from the first to the last one. */
export const readMedia = (file: string, range: { start: number; end: number; highWaterMark: number }): ReadStream => createReadStream(file, {
  ...range,
  fs: {
    open: (path: string, flags: string, mode: number, done: (error: Error | null, fd?: number) => void) => {
      askMediaDisk(() => openFile(path, flags, mode)).then((fd) => done(null, fd), done);
    },
    read: (fd: number, buffer: Buffer, offset: number, length: number, position: number | null, done: (error: Error | null, bytes?: number, buffer?: Buffer) => void) => {
      askMediaDisk(() => readPiece(fd, buffer, offset, length, position)).then(({ bytesRead }) => done(null, bytesRead, buffer), done);
    },
    close,
  },
});
