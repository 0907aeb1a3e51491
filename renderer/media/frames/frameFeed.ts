import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { reportMistake } from '../../bridge/faults';
import { pictureRevision } from '../../model/frameGraph/revisions';
import { drawnSides } from '../../model/frameGraph/sides';
import { sourcesOf, titlePicturesOf } from '../../model/frameGraph/sources';
import { pictureFiles } from '../../model/titles/pictures';
import type { Detail } from '../reading/forwardFrames';
import { FrameRequestStream } from './frameRequestStream';
import type { Shot } from './shot';
import { graphOfShot } from './shot';
import { neededDetail } from './sides';
import { covers, SourceFrameCache } from './sourceFrameCache';

/** A frame that will be drawn. */
export interface ComingFrame {
  graph: FrameGraph;
  /** The pictures of files that the frame needs. */
  sources: readonly FrameSource[];
  /** Whether every picture has come or failed, and all is prepared. */
  isReady: boolean;
  /** Resolves then. */
  arrival: Promise<void>;
  /** How many pictures haven't come yet. */
  pending: () => number;
  /** Whether a picture still waits for its decoder. */
  isQueued: () => boolean;
  release: () => void;
}

/** A picture on its way. */
interface Fetch {
  done: Promise<void>;
  detail: Detail;
  isDone?: boolean;
  /** Coming frames that wait for it. */
  users: number;
  isQueued: () => boolean;
  /** Tells the decoder that nobody does any more. */
  cancel: () => void;
}

export interface FeedOptions {
  /** Does more for a frame once its pictures have come. */
  prepare?: (graph: FrameGraph) => Promise<void> | undefined;
  /** Puts some of the frames that decoders pass on their way to a wanted one into the cache. */
  keepPassed?: boolean;
}

/** Files whose decoders stay open after their last frame: the film may come back to them. */
const SPARE_STREAMS = 2;
/** Frames of a file that its decoder comes to soon anyway. */
const SOON = 60;
/** Frames that are fetched at once where a file is run through backwards: decoders run forwards, and pass them anyway. */
export const BLOCK = 16;
/** The share of the cache that the frames of one feed may fill. */
const SHARE = 0.75;

/** Blocks are fetched whole, each before the one ahead of it is half over. */
const blockEnd = (index: number, block: number): number => (Math.floor(index / block + 0.5) + 1) * block - 1;

/** Whether a file's pictures come from places shortly before those of the frame before, as in a reversed clip. A cut leaps farther. */
const isBackwards = ({ sources }: ComingFrame, before: ComingFrame): boolean => before.sources.some((source) => {
  const now = sources.filter((other) => SourceFrameCache.pathOf(other) === SourceFrameCache.pathOf(source));
  return now.length > 0 && now.every(({ sourceFrame }) => sourceFrame < source.sourceFrame && source.sourceFrame - sourceFrame < SOON);
});

/**
 * Fetches the pictures of coming frames, each file by decoders that run forwards, and keeps them in the cache until the
 * frame is dropped. One description is made of each frame.
 */
export class FrameFeed {
  private coming = new Map<number, ComingFrame>();
  /** What comes into sight at frames farther ahead. Each entry lets go of it. */
  private readonly entrances = new Map<number, () => void>();
  private readonly fetches = new Map<string, Fetch>();
  /** Least recently used first. */
  private readonly streams = new Map<string, FrameRequestStream>();
  private shot: Shot | undefined;
  /** When the cache was last found as it was left. */
  private timesEmptied: number;

  constructor(private readonly frames: SourceFrameCache, private readonly options: FeedOptions = {}) {
    this.timesEmptied = frames.timesEmptied;
  }

  /** Goes on with another version of the film, or at another size. Pictures that both need stay on their way. */
  show(shot: Shot): void {
    this.followCache();
    const { shot: before, coming } = this;
    this.shot = shot;
    if (!before || isDrawnAlike(before, shot)) return;
    this.coming = new Map();
    for (const frame of coming.keys()) this.want(frame);
    for (const { release } of coming.values()) release();
    this.expect([]);
  }

  /** The frame, whose pictures are fetched from now on. */
  want(frame: number): ComingFrame {
    this.followCache();
    const known = this.coming.get(frame);
    if (known) return known;
    const graph = this.graphOf(frame);
    const { sources, fetches, release } = this.fetchAll(graph, () => true);
    const coming: ComingFrame = {
      graph, sources, isReady: false, arrival: Promise.resolve(), release,
      pending: () => fetches.filter(({ isDone }) => !isDone).length,
      isQueued: () => fetches.some((fetch) => fetch.isQueued()),
    };
    const { prepare } = this.options;
    const rest = fetches.length > 0 ? Promise.all(fetches.map(({ done }) => done)).then(() => prepare?.(graph)) : prepare?.(graph);
    if (rest) coming.arrival = rest.then(() => { coming.isReady = true; });
    else coming.isReady = true;
    this.coming.set(frame, coming);
    return coming;
  }

  /**
   * Frames farther ahead at which something comes into sight: its first picture is fetched, which takes a decoder long.
   * What is in sight before is left alone. Whatever isn't expected any more is let go.
   */
  expect(frames: readonly number[]): void {
    for (const [frame, release] of this.entrances) {
      if (frames.includes(frame)) continue;
      release();
      this.entrances.delete(frame);
    }
    for (const frame of frames) {
      if (this.entrances.has(frame)) continue;
      const inSight = [...this.coming.values()].flatMap(({ sources }) => sources);
      const isNew = (source: FrameSource) => !inSight.some((other) => {
        const ahead = source.sourceFrame - other.sourceFrame;
        return SourceFrameCache.pathOf(other) === SourceFrameCache.pathOf(source) && ahead >= 0 && ahead < SOON;
      });
      this.entrances.set(frame, this.fetchAll(this.graphOf(frame), isNew).release);
    }
  }

  /**
   * Up to where pictures are to be fetched at a place on the way through some frames, counted as `frameAt` does: so far ahead, but whole
   * blocks where a file is run through backwards.
   */
  lastToFetch(from: number, ahead: number, frameAt: (place: number) => number): number {
    const block = Math.min(BLOCK, this.roomFor(this.want(frameAt(from))) >> 1);
    // No farther than a block that ends soon: what lies behind it comes with the next one.
    const next = Array.from({ length: Math.min(ahead - from, block >> 1) + 1 }, (_, i) => this.want(frameAt(from + i)));
    const isTurned = next.some((frame, i) => i > 0 && isBackwards(frame, next[i - 1]!));
    return isTurned ? blockEnd(from, block) : ahead;
  }

  /** How many frames like this one may be held at once. */
  roomFor({ sources }: ComingFrame): number {
    const bytes = sources.reduce((sum, { width = 0, height = 0 }) => sum + width * height * 1.5, 1);
    return Math.max(2, Math.floor(this.frames.byteLimit * SHARE / bytes));
  }

  /** A frame that was wanted before. */
  get(frame: number): ComingFrame | undefined {
    return this.coming.get(frame);
  }

  /** Lets go of all frames but those from `first` up to `end`. */
  dropOutside(first: number, end: number): void {
    this.keep((frame) => frame >= first && frame < end);
  }

  /** Lets go of all other frames. */
  keep(isNeeded: (frame: number) => boolean): void {
    for (const [frame, { release }] of this.coming) {
      if (isNeeded(frame)) continue;
      release();
      this.coming.delete(frame);
    }
    const needed = new Set([...this.coming.values()].flatMap(({ sources }) => sources.map(SourceFrameCache.pathOf)));
    const spare = [...this.streams.keys()].filter((path) => !needed.has(path));
    for (const path of spare.slice(0, Math.max(0, spare.length - SPARE_STREAMS))) this.closeStream(path);
  }

  close(): void {
    this.dropOutside(0, 0);
    this.expect([]);
    for (const path of this.streams.keys()) this.closeStream(path);
  }

  /** Starts anew once the cache was emptied: decoders of closed files would answer with the last frame that they had. */
  private followCache(): void {
    if (this.timesEmptied === this.frames.timesEmptied) return;
    this.timesEmptied = this.frames.timesEmptied;
    this.close();
  }

  private graphOf(frame: number): FrameGraph {
    if (!this.shot) throw new Error('Nothing is shown yet.');
    return graphOfShot(this.shot, frame);
  }

  /** Fetches pictures of a graph, and holds them until they are released. */
  private fetchAll(graph: FrameGraph, isWanted: (source: FrameSource) => boolean): { sources: FrameSource[]; fetches: Fetch[]; release: () => void } {
    const { project } = this.shot!;
    const wanted = [...sourcesOf(graph), ...titlePicturesOf(graph, project)];
    const sources = new Map(wanted.flatMap((source) => {
      const key = SourceFrameCache.keyFor(source);
      return key === undefined || !isWanted(source) ? [] : [[key, source] as const];
    }));
    const free = this.frames.hold([...sources.keys()]);
    const fetches = [...sources].flatMap(([key, source]) => this.fetch(project, key, source, graph) ?? []);
    const release = () => {
      for (const fetch of fetches) if (--fetch.users === 0) fetch.cancel();
      free();
    };
    return { sources: [...sources.values()], fetches, release };
  }

  /** Nothing when the cache has the picture already. */
  private fetch(project: Project, key: string, source: FrameSource, graph: FrameGraph): Fetch | undefined {
    const path = SourceFrameCache.pathOf(source);
    if (path === undefined || this.frames.isBroken(path)) return undefined;
    const detail = detailOf(graph, path);
    if (this.frames.has(source, detail)) return undefined;
    let isWanted = true;
    if (source.still) {
      return {
        done: this.frames.still(path, detail, () => isWanted), detail, users: 1, isQueued: () => this.frames.isWaiting(path), cancel: () => { isWanted = false; },
      };
    }
    const running = this.fetches.get(key);
    if (running && covers(running.detail, detail)) {
      running.users += 1;
      return running;
    }
    const seconds = SourceFrameCache.seconds(project, source);
    const forget = () => {
      fetch.isDone = true;
      if (this.fetches.get(key) === fetch) this.fetches.delete(key);
    };
    let hasBegun = false;
    const begin = async () => {
      hasBegun = true;
      if (isWanted && !this.frames.has(source, detail)) await this.decode(project, path, source, seconds, detail, () => isWanted);
    };
    const fetch: Fetch = {
      // Behind a smaller picture of the same frame, as of a monitor that grows.
      done: (running ? running.done.then(begin) : begin()).finally(forget),
      detail,
      users: 1,
      isQueued: () => this.streams.get(path)?.isQueued(seconds) === true,
      cancel: () => {
        isWanted = false;
        forget();
        if (hasBegun) this.streams.get(path)?.forget(seconds);
      },
    };
    this.fetches.set(key, fetch);
    return fetch;
  }

  private async decode(
    project: Project, path: string, source: FrameSource, seconds: number, detail: Detail, isWanted: () => boolean,
  ): Promise<void> {
    const reader = await this.frames.reader(path).catch((error: unknown) => {
      reportMistake('Opening a film', error);
      this.frames.giveUp(path);
    });
    // Nobody would close a decoder that is started once the feed is closed.
    if (!reader?.showsPicture || !isWanted()) return;
    const keep = (frame: VideoFrame, at: number) => this.frames.put(path, SourceFrameCache.frameAt(project, source, at), frame);
    // Since it was read, the file may have been another.
    if (this.streams.get(path)?.reader !== reader) this.closeStream(path);
    const stream = this.streams.get(path) ?? new FrameRequestStream(reader, this.options.keepPassed ? keep : undefined);
    this.streams.delete(path);
    this.streams.set(path, stream);
    const frame = await stream.request(seconds, detail);
    if (frame) this.frames.put(path, source.sourceFrame, frame, reader.savesPixels ? detail : undefined);
  }

  private closeStream(path: string): void {
    this.streams.get(path)?.close();
    this.streams.delete(path);
  }
}

/** Whether the same frame graphs are drawn at the same size. */
function isDrawnAlike(one: Shot, other: Shot): boolean {
  const isSameSize = one.width === other.width && one.height === other.height;
  const isSameFilm = one.project === other.project && one.sequence === other.sequence;
  const isSameRendered = one.look?.rendered === other.look?.rendered;
  return isSameSize && isSameRendered && (isSameFilm
    || (pictureRevision(one.project, one.sequence) === pictureRevision(other.project, other.sequence) && haveSamePictures(one.project, other.project)));
}

/** Whether the titles of two versions hold pictures of the same files. */
function haveSamePictures({ graphics: one }: Project, { graphics: other }: Project): boolean {
  const files = (graphics: Project['graphics']) => Object.values(graphics).flatMap(pictureFiles).join('\n');
  return one === other || files(one) === files(other);
}

/** A picture that a frame shows more than once is decoded for its largest place. */
function detailOf(graph: FrameGraph, path: string): Detail {
  const places = drawnSides(graph).flatMap((drawn): Detail | [] => {
    const { source } = drawn.side;
    if (SourceFrameCache.pathOf(source) === path) return neededDetail(drawn);
    // A title's pictures are drawn within its frame.
    return source.graphicId === undefined ? [] : drawn.graph;
  });
  return { width: Math.max(...places.map(({ width }) => width)), height: Math.max(...places.map(({ height }) => height)) };
}
