import type { ReadStream, Stats } from 'node:fs';
import { close, createReadStream, open, read } from 'node:fs';
import { stat } from 'node:fs/promises';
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

/** Milliseconds after which a disk counts as one that doesn't answer. Those in a network may have to wake up. */
const PATIENCE_MS = 5000;

/** What disks were asked about files and haven't answered yet. Asked again and again, a silent one would get all threads. */
const asked = new Map<string, Promise<Stats | null>>();

/** What a disk says about a file: null where none is, undefined where it doesn't answer. */
export async function factsOf(file: string): Promise<Stats | null | undefined> {
  const answer = asked.get(file) ?? askMediaDisk(() => stat(file)).catch(() => null).finally(() => asked.delete(file));
  asked.set(file, answer);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<undefined>((resolve) => { timer = setTimeout(resolve, PATIENCE_MS, undefined); });
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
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
