import type { FileHandle } from 'node:fs/promises';
import { open } from 'node:fs/promises';

/**
 * Recorders write one program stream for all that they recorded, and begin its clock anew with each recording. FFmpeg would take the
 * last one's time for the whole file's length, and find no place behind the first.
 */

/** What every pack begins with. */
const PACK = Buffer.from([0, 0, 1, 0xba]);
const HEADER = 10;
/** Bytes that are read at once: recorders begin a pack every 2,048, others now and then. */
const WINDOW = 2 ** 16;
/** Bytes between two looks at the clock, a few seconds of film. */
const STRIDE = 2 ** 21;
/** Ticks a second. */
const CLOCK = 90_000;
/** Seconds that no film needs for that many bytes. */
const LEAP = 120;

interface Pack {
  position: number;
  /** Ticks. */
  clock: number;
}

/** The clock in a pack's header, of which MPEG-1 and MPEG-2 leave out other bits; nothing where only its first bytes happen to stand. */
function clockIn(header: Uint8Array): number | undefined {
  const [first, second, third, fourth, fifth] = header.subarray(4) as unknown as [number, number, number, number, number];
  if (first >> 6 === 1) {
    return (first >> 3 & 7) * 2 ** 30 + (first & 3) * 2 ** 28 + second * 2 ** 20 + (third >> 3) * 2 ** 15 + (third & 3) * 2 ** 13 + fourth * 2 ** 5 + (fifth >> 3);
  }
  return first >> 4 === 2 ? (first >> 1 & 7) * 2 ** 30 + second * 2 ** 22 + (third >> 1) * 2 ** 15 + fourth * 2 ** 7 + (fifth >> 1) : undefined;
}

/** The first pack from a position on. */
async function packFrom(file: FileHandle, position: number): Promise<Pack | undefined> {
  const bytes = Buffer.alloc(WINDOW);
  for (let start = position; ; start += WINDOW - HEADER) {
    const { bytesRead } = await file.read(bytes, 0, WINDOW, start);
    for (let at = bytes.indexOf(PACK); at >= 0 && at + HEADER <= bytesRead; at = bytes.indexOf(PACK, at + 1)) {
      const clock = clockIn(bytes.subarray(at, at + HEADER));
      if (clock !== undefined) return { position: start + at, clock };
    }
    if (bytesRead < WINDOW) return undefined;
  }
}

/** Where the recordings in a file begin, in bytes: 0 alone for any file without a second one. */
export async function recordingsIn(path: string): Promise<number[]> {
  const file = await open(path);
  try {
    const { buffer: beginning } = await file.read(Buffer.alloc(PACK.length), 0, PACK.length, 0);
    if (!beginning.equals(PACK)) return [0];
    const starts = [0];
    const end = (await file.stat()).size - WINDOW;
    for (let known = await packFrom(file, 0); known && known.position < end;) {
      const { position, clock } = known;
      const isOther = (pack: Pack | undefined) => pack !== undefined && (pack.clock < clock || pack.clock > clock + LEAP * CLOCK);
      known = await packFrom(file, Math.min(position + STRIDE, end));
      if (!known || !isOther(known)) continue;
      let [before, from] = [position, known.position];
      while (from - before > 1) {
        const middle = Math.floor((before + from) / 2);
        if (isOther(await packFrom(file, middle))) from = middle;
        else before = middle;
      }
      known = (await packFrom(file, from))!;
      starts.push(known.position);
    }
    return starts;
  } finally {
    await file.close();
  }
}
