import type { InputFormat, InputTrack, InputVideoTrack } from 'mediabunny';
import { ALL_FORMATS, CustomSource, EncodedPacketSink, FLAC, Input, MATROSKA, MP4, QTFF, WEBM } from 'mediabunny';
import { kindOf } from '../../model/media/media';
import { readBytes, requestFile } from './fileBytes';

/** Of each file's bytes that stay in memory for the next read. */
const CACHE_BYTES = 6 << 20;
/** Milliseconds for which a file that nobody reads stays open. */
const IDLE_MS = 15_000;

// Frames with transparency are put together in a worker. Pages refuse the one that the library makes of its own text.
Object.assign(globalThis, {
  [Symbol.for('mediabunny:workerUrl')]: new URL('../../../node_modules/mediabunny/dist/bundles/mediabunny.worker.js', import.meta.url),
});

function openInput(url: string): Input {
  let state: string | undefined;
  const getSize = async () => {
    const { headers } = await requestFile(url, { method: 'HEAD' });
    state = headers.get('ETag') ?? undefined;
    return Number(headers.get('Content-Length'));
  };
  return new Input({
    formats: ALL_FORMATS,
    source: new CustomSource({
      getSize,
      // Fails once another file was put in its place: pictures would be put together from both.
      read: (start, end) => readBytes({ url, start, end, state }),
      maxCacheSize: CACHE_BYTES,
      prefetchProfile: 'network',
      // Reading ahead may fail unseen: whoever needs those bytes asks for them again.
      handleUnhandledError: () => undefined,
    }),
  });
}

/** The picture that a file shows, of several that it may have: FFmpeg is told to show the same. */
export async function pictureIn(input: Input): Promise<InputVideoTrack | null> {
  const pictures = await input.getVideoTracks();
  const isShown = await Promise.all(pictures.map(async (track) => (await track.getDisposition()).default));
  return pictures[Math.max(0, isShown.indexOf(true))] ?? null;
}

/** Files with a list of their tracks. In others, only tracks in formats that the window knows are found. */
const LISTING: readonly InputFormat[] = [MP4, QTFF, MATROSKA, WEBM];

/** Whether a file ending on a film may have a picture or a sound that the window overlooks. */
export async function mayHoldMore(input: Input, url: string): Promise<boolean> {
  if (LISTING.includes(await input.getFormat()) || kindOf(url) !== 'video') return false;
  return !await pictureIn(input) || !await input.getPrimaryAudioTrack();
}

/** Seconds of sound before the first picture that only its encoder needs. */
export const LEAD_IN = 0.1;

async function findBeginning(input: Input): Promise<number> {
  const earliest = await input.getFirstTimestamp();
  const firstPicture = await (await pictureIn(input))?.getFirstTimestamp() ?? earliest;
  return Math.max(0, firstPicture - earliest < LEAD_IN ? firstPicture : earliest);
}

const beginnings = new WeakMap<Input, Promise<number>>();

/**
 * Seconds on the file's own clock at which it begins: time 0 for everybody else. Camcorders and recorded broadcasts don't
 * begin at 0.
 */
export function beginningOf(input: Input): Promise<number> {
  const beginning = beginnings.get(input) ?? findBeginning(input);
  beginnings.set(input, beginning);
  return beginning;
}

/**
 * Whether a file counts its samples at its head but has no list of packets: the window finds a place in it only by reading
 * all that comes before, which takes seconds in a long recording.
 */
export const isUnindexed = async (input: Input): Promise<boolean> => await input.getFormat() === FLAC;

/** Seconds by which the end of a track may be missed that was cut short. */
const NEAR = 0.01;
/** Seconds of the longest recording that is looked through. */
const LONGEST = 2 ** 18;

/** A time after a track's last packet. Recordings that were cut off tell none. */
async function timeBeyond(track: InputTrack, packets: EncodedPacketSink): Promise<number> {
  const told = await track.getDurationFromMetadata();
  if (told) return told;
  let beyond = 1;
  while (beyond < LONGEST && await packets.getPacket(beyond)) beyond *= 2;
  return beyond;
}

/** Seconds on the file's own clock at which a track ends. One that was cut short tells of more than there is to read. */
export async function endOf(track: InputTrack): Promise<number> {
  const counted = await isUnindexed(track.input) && await track.getDurationFromMetadata();
  if (counted) return counted;
  const told = await track.computeDuration();
  const packets = new EncodedPacketSink(track);
  if (told > 0 && await packets.getPacket(told)) return told;
  let end = 0;
  for (let beyond = told || await timeBeyond(track, packets); beyond - end > NEAR;) {
    const middle = (end + beyond) / 2;
    const packet = await packets.getPacket(middle);
    if (packet) end = Math.max(middle, packet.timestamp + packet.duration);
    else beyond = middle;
  }
  return end;
}

/** A media file behind an address that serves byte ranges. It is open only while somebody reads it, and shortly after. */
export class MediaFile {
  private input: Input | undefined;
  private readers = 0;
  private closing: ReturnType<typeof setTimeout> | undefined;

  constructor(readonly url: string) {}

  /** The opened file. Every call is matched by one of {@link release}. */
  hold(): Input {
    clearTimeout(this.closing);
    this.readers += 1;
    this.input ??= openInput(this.url);
    return this.input;
  }

  release(): void {
    this.readers -= 1;
    if (this.readers === 0) this.closing = setTimeout(() => this.close(), IDLE_MS);
  }

  async read<Result>(work: (input: Input) => Promise<Result>): Promise<Result> {
    const input = this.hold();
    try {
      return await work(input);
    } finally {
      this.release();
    }
  }

  /** Ends running reads too. The next one opens the file again. */
  close(): void {
    clearTimeout(this.closing);
    this.input?.dispose();
    this.input = undefined;
  }
}
