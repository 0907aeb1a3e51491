import type { ReadStream, Stats } from 'node:fs';
import { close, createReadStream, open, read, readFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';

/**
 * Node has four threads for files, and a disk in a network that no longer answers keeps each one that asks it. People's media get
 * three of them, but two a disk: those on others are still played. Should a project on the same disk wait with the third, its
 * recovery copy is written all the same.
 */
const MOST_THREADS = 3;
const MOST_OF_A_DISK = 2;
/** The disk of each call under way. */
const asked: string[] = [];
const waiting: { disk: string; begin: () => void }[] = [];

/** Milliseconds after which a disk counts as one that doesn't answer. Those in a network may have to wake up. */
const PATIENCE_MS = 5000;

/** A folder, with its last slash, where the system has a disk. */
interface Place {
  folder: string;
  disk: string;
}

/** The innermost first. */
let places: readonly Place[] = [];
/** Milliseconds since the start. */
let listed = -Infinity;

function placeIn(mount: string): Place {
  // Spaces and the like stand there as numbers.
  const [device = '', folder = ''] = mount.split(' ').map((field) => field.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8))));
  // All that a computer in the network shares falls silent with it.
  const [server] = /^(\/\/[^/]+|[^/]+:)/.exec(device) ?? [];
  return { folder: folder.replace(/\/?$/, '/'), disk: server ?? folder };
}

/** Names the disk of a file without asking that. */
export function diskOf(file: string): string {
  const { root } = path.parse(file);
  if (root !== '/') return root;
  if (performance.now() - listed > PATIENCE_MS) {
    listed = performance.now();
    try {
      places = readFileSync('/proc/self/mounts', 'utf8').trim().split('\n').map(placeIn).sort((a, b) => b.folder.length - a.folder.length);
    } catch {
      // Not every system lists them. Then all count as one.
    }
  }
  return places.find(({ folder }) => file.startsWith(folder))?.disk ?? root;
}

function beginNext(): void {
  const isFree = (disk: string) => asked.filter((other) => other === disk).length < MOST_OF_A_DISK;
  const next = asked.length < MOST_THREADS ? waiting.findIndex(({ disk }) => isFree(disk)) : -1;
  if (next < 0) return;
  const [{ disk, begin }] = waiting.splice(next, 1) as [typeof waiting[0]];
  asked.push(disk);
  begin();
}

/** Asks the disk of a media file, by one call at a time. It may take as long as the disk likes. */
export async function askMediaDisk<Answer>(file: string, ask: () => Promise<Answer>): Promise<Answer> {
  const disk = diskOf(file);
  await new Promise<void>((begin) => {
    waiting.push({ disk, begin });
    beginNext();
  });
  try {
    return await ask();
  } finally {
    asked.splice(asked.indexOf(disk), 1);
    beginNext();
  }
}

/** What a disk says about a file: null where none is, undefined where it doesn't answer. */
export async function factsOf(file: string): Promise<Stats | null | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<undefined>((resolve) => { timer = setTimeout(resolve, PATIENCE_MS, undefined); });
  return Promise.race([askMediaDisk(file, () => stat(file)).catch(() => null), silence]).finally(() => clearTimeout(timer));
}

const [openFile, readPiece] = [promisify(open), promisify(read)];

/** The bytes of a media file from the first to the last one. */
export const readMedia = (file: string, range: { start: number; end: number; highWaterMark: number }): ReadStream => createReadStream(file, {
  ...range,
  fs: {
    open: (name: string, flags: string, mode: number, done: (error: Error | null, fd?: number) => void) => {
      askMediaDisk(file, () => openFile(name, flags, mode)).then((fd) => done(null, fd), done);
    },
    read: (fd: number, buffer: Buffer, offset: number, length: number, position: number | null, done: (error: Error | null, bytes?: number, buffer?: Buffer) => void) => {
      askMediaDisk(file, () => readPiece(fd, buffer, offset, length, position)).then(({ bytesRead }) => done(null, bytesRead, buffer), done);
    },
    close,
  },
});
