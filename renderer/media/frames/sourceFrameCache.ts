import type { DecodedFrame, FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { rational } from '../../../src/core/time/rational';
import { reportMistake } from '../../bridge/faults';
import { fileSeconds } from '../../model/time/itemTime';
import { SLACK } from '../../model/time/moment';
import { forgiveForeign } from '../reading/foreignFacts';
import type { Detail } from '../reading/forwardFrames';
import { MediaReader } from '../reading/mediaReader';
import { decodeStill } from './stillPicture';

/** Answers the address under which the window reads a file. */
export type FileAddress = (path: string) => Promise<string>;

interface Entry {
  path: string;
  /** Counted at the item's rate; 0 for photos. */
  frame: number;
  picture: DecodedFrame;
  /** It has as many pixels as anyone needs who needs no more than this. */
  detail: Detail;
  bytes: number;
  close: () => void;
}

/** A photo that is decoded, or waits for that. */
interface PhotoJob {
  wanted: Detail;
  /** Whether those who asked for it still want it. */
  askers: (() => boolean)[];
  hasBegun: boolean;
  done: Promise<void>;
}

/** Of a film's frame. A photo's key is its path. */
const keyOf = (path: string, frame: number): string => `${path}#${frame}`;

/** Of pictures that have all the pixels of their file. */
const WHOLE: Detail = { width: Infinity, height: Infinity };

/** Whether a picture of one size does for whoever wants another. */
export const covers = (given: Detail, wanted: Detail): boolean => given.width >= wanted.width && given.height >= wanted.height;

/** Each takes up to 100 MB on its way. */
const PHOTOS_AT_ONCE = 4;
const DEFAULT_BYTES = 192 << 20;
/** The rate of an item that tells none. */
const UNKNOWN_RATE = rational(25);

/**
 * Decoded pictures of files, by file and frame, and the readers of those files. It answers from what it has and never
 * decodes by itself. Over its budget the least recently used pictures are closed, but never one that somebody holds.
 */
export class SourceFrameCache {
  private readonly readers = new Map<string, Promise<MediaReader>>();
  /** Least recently used first. */
  private readonly entries = new Map<string, Entry>();
  /** How many hold each key. */
  private readonly holds = new Map<string, number>();
  private readonly photos = new Map<string, PhotoJob>();
  /** Lets photos begin, those that waited longest first. */
  private readonly turns: (() => void)[] = [];
  private photosBegun = 0;
  /** Files that couldn't be opened or decoded. */
  private readonly broken = new Set<string>();
  private heldBytes = 0;
  private emptied = 0;
  /** When pictures were last closed that the graphics card had lost, on the window's clock. */
  private renewedAt = -Infinity;

  constructor(readonly urlFor: FileAddress, public byteLimit = DEFAULT_BYTES) {}

  /** The file that a source is read from. */
  static pathOf({ proxyPath, path }: FrameSource): string | undefined {
    return proxyPath ?? path;
  }

  /** Names a source's picture; nothing for one without a file. All frames of a photo are one picture. */
  static keyFor(source: FrameSource): string | undefined {
    const path = SourceFrameCache.pathOf(source);
    return path === undefined || source.still ? path : keyOf(path, source.sourceFrame);
  }

  /**
   * Seconds into its file at which a source's frame is found: in its middle, since containers round times and films begin
   * a little after 0. What begins exactly there counts to the next frame, as with FFmpeg.
   */
  static seconds(project: Project, source: FrameSource): number {
    return fileSeconds(project.items[source.itemId], source.sourceFrame + 0.5 - SLACK, source.rate ?? UNKNOWN_RATE);
  }

  /** The source's frame that begins at a time of its file. */
  static frameAt(project: Project, source: FrameSource, seconds: number): number {
    return Math.round(seconds / fileSeconds(project.items[source.itemId], 1, source.rate ?? UNKNOWN_RATE));
  }

  get bytes(): number {
    return this.heldBytes;
  }

  /** How often everything was closed: what was decoded or asked for before that is void. */
  get timesEmptied(): number {
    return this.emptied;
  }

  /** The file's reader. One that couldn't be opened is tried anew the next time. */
  reader(path: string): Promise<MediaReader> {
    const known = this.readers.get(path);
    if (known) return known;
    const opening = this.urlFor(path).then((url) => MediaReader.open(url));
    this.readers.set(path, opening);
    opening.catch(() => {
      if (this.readers.get(path) === opening) this.readers.delete(path);
    });
    return opening;
  }

  /** The frame provider of renderers. */
  readonly frameFor = (source: FrameSource): DecodedFrame | undefined => {
    const key = SourceFrameCache.keyFor(source);
    const entry = key === undefined ? undefined : this.entries.get(key);
    if (!key || !entry) return undefined;
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry.picture;
  };

  /** Whether a source's picture is there, with enough pixels. */
  has(source: FrameSource, wanted: Detail): boolean {
    const entry = this.entries.get(SourceFrameCache.keyFor(source) ?? '');
    return entry !== undefined && covers(entry.detail, wanted);
  }

  /** The picture nearest to a source's, which frame it is, and how many lie between them. */
  nearestTo(source: FrameSource): { picture: DecodedFrame; frame: number; distance: number } | undefined {
    const path = SourceFrameCache.pathOf(source);
    let nearest: { picture: DecodedFrame; frame: number; distance: number } | undefined;
    for (const entry of this.entries.values()) {
      const distance = source.still ? 0 : Math.abs(entry.frame - source.sourceFrame);
      if (entry.path === path && distance < (nearest?.distance ?? Infinity)) nearest = { picture: entry.picture, frame: entry.frame, distance };
    }
    return nearest;
  }

  /** Keeps pictures open, also those that have yet to come, until the answer is called. */
  hold(keys: readonly string[]): () => void {
    for (const key of keys) this.holds.set(key, (this.holds.get(key) ?? 0) + 1);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      for (const key of keys) {
        const others = (this.holds.get(key) ?? 0) - 1;
        if (others > 0) this.holds.set(key, others);
        else this.holds.delete(key);
      }
      this.makeRoom();
    };
  }

  /**
   * Takes over a decoded frame that was made for an area, or has all its pixels. Where the cache has as good a picture,
   * somebody may be using it: the new one goes.
   */
  put(path: string, sourceFrame: number, frame: VideoFrame, detail = WHOLE): void {
    const key = keyOf(path, sourceFrame);
    const known = this.entries.get(key);
    if (known && covers(known.detail, detail)) {
      frame.close();
      return;
    }
    this.remove(key);
    const { displayWidth: width, displayHeight: height } = frame;
    const picture = { data: new Uint8Array(0), image: frame, width, height, at: performance.now() };
    this.add(key, { path, frame: sourceFrame, picture, detail, bytes: frame.codedWidth * frame.codedHeight * (frame.format === 'RGBA' ? 4 : 1.5), close: () => frame.close() });
  }

  /**
   * Decodes a photo so that it covers an area. One that can't be read stays without a picture, and so does one that nobody
   * wants any more when its turn comes.
   */
  async still(path: string, wanted: Detail, isWanted = () => true): Promise<void> {
    const known = this.entries.get(path);
    if (this.broken.has(path) || (known && covers(known.detail, wanted))) return;
    const running = this.photos.get(path);
    if (running) {
      running.askers.push(isWanted);
      await running.done;
      if (!covers(running.wanted, wanted)) await this.still(path, wanted, isWanted);
      return;
    }
    const job: PhotoJob = { wanted, askers: [isWanted], hasBegun: false, done: Promise.resolve() };
    this.photos.set(path, job);
    job.done = this.decode(path, job);
    await job.done;
  }

  /** Whether a photo waits until others are decoded. */
  isWaiting(path: string): boolean {
    return this.photos.get(path)?.hasBegun === false;
  }

  /** Remembers that a file couldn't be opened: it isn't asked for again with every frame. */
  giveUp(path: string): void {
    this.broken.add(path);
  }

  isBroken(path: string): boolean {
    return this.broken.has(path);
  }

  /** Lets files be tried anew that couldn't be opened or decoded: a drive may have come back. */
  forgiveBroken(): void {
    forgiveForeign();
    this.broken.clear();
  }

  /**
   * Closes every picture, also what is held, after the graphics card was lost at a moment: decoders may have handed out lost ones until
   * it was back. Of several who tell of the same loss the first is heard.
   */
  dropLost(lostAt: number): void {
    if (lostAt < this.renewedAt) return;
    this.renewedAt = performance.now();
    this.emptied += 1;
    for (const key of this.entries.keys()) this.remove(key);
  }

  /** Closes every picture and every file. Whatever is asked for later is opened anew. */
  dispose(): void {
    for (const { close } of this.entries.values()) close();
    this.entries.clear();
    this.broken.clear();
    this.heldBytes = 0;
    this.emptied += 1;
    for (const opening of this.readers.values()) opening.then((reader) => reader.dispose(), () => undefined);
    this.readers.clear();
  }

  private async decode(path: string, job: PhotoJob): Promise<void> {
    if (this.photosBegun >= PHOTOS_AT_ONCE) await new Promise<void>((begin) => { this.turns.push(begin); });
    else this.photosBegun += 1;
    job.hasBegun = true;
    try {
      if (!job.askers.some((isWanted) => isWanted())) return;
      const picture = await decodeStill(await this.urlFor(path), job.wanted);
      this.remove(path);
      const detail = picture.isWhole ? WHOLE : picture;
      this.add(path, { path, frame: 0, picture, detail, bytes: picture.width * picture.height * 4, close: () => picture.image.close() });
    } catch (error) {
      reportMistake('Decoding a photo', error);
      this.broken.add(path);
    } finally {
      this.photos.delete(path);
      const next = this.turns.shift();
      if (next) next();
      else this.photosBegun -= 1;
    }
  }

  private add(key: string, entry: Entry): void {
    this.entries.set(key, entry);
    this.heldBytes += entry.bytes;
    this.makeRoom();
  }

  private remove(key: string): void {
    const entry = this.entries.get(key);
    if (!entry) return;
    this.entries.delete(key);
    this.heldBytes -= entry.bytes;
    entry.close();
  }

  private makeRoom(): void {
    for (const key of this.entries.keys()) {
      if (this.heldBytes <= this.byteLimit) return;
      if (!this.holds.has(key)) this.remove(key);
    }
  }
}
