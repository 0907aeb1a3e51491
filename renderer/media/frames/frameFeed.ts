import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { reportMistake } from '../../bridge/faults';
import { buildFrameGraph } from '../../model/frameGraph/buildFrameGraph';
import { drawnSides } from '../../model/frameGraph/sides';
import { sourcesOf } from '../../model/frameGraph/sources';
import type { Detail } from '../reading/forwardFrames';
import { FrameRequestStream } from './frameRequestStream';
import { neededDetail } from './sides';
import { SourceFrameCache } from './sourceFrameCache';
import { isStill } from './stillPicture';

/** What is drawn: one version of a sequence, and the pixels of the picture made of it. */
export interface Shot {
  project: Project;
  sequence: Sequence;
  width: number;
  height: number;
}

/** A frame that will be drawn. */
export interface ComingFrame {
  graph: FrameGraph;
  /** Files whose pictures the frame needs. */
  paths: ReadonlySet<string>;
  /** Whether every picture has come or failed, and all is prepared. */
  isReady: boolean;
  /** Resolves then. */
  arrival: Promise<void>;
  /** Whether a picture still waits for its decoder. */
  isQueued: () => boolean;
  release: () => void;
}

/** A picture on its way. */
interface Fetch {
  done: Promise<void>;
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

/**
 * Fetches the pictures of coming frames, each file by decoders that run forwards, and keeps them in the cache until the
 * frame is dropped. One description is made of each frame.
 */
export class FrameFeed {
  private readonly coming = new Map<number, ComingFrame>();
  private readonly fetches = new Map<string, Fetch>();
  /** Least recently used first. */
  private readonly streams = new Map<string, FrameRequestStream>();
  private shot: Shot | undefined;

  constructor(private readonly frames: SourceFrameCache, private readonly options: FeedOptions = {}) {}

  /** Another version or size: what was asked for is forgotten, decoders go on. */
  show(shot: Shot): void {
    const { shot: before } = this;
    if (before?.project === shot.project && before.sequence === shot.sequence && before.width === shot.width && before.height === shot.height) return;
    this.shot = shot;
    this.dropOutside(0, 0);
  }

  /** The frame, whose pictures are fetched from now on. */
  want(frame: number): ComingFrame {
    const known = this.coming.get(frame);
    if (known) return known;
    if (!this.shot) throw new Error('Nothing is shown yet.');
    const { project, sequence, width, height } = this.shot;
    // The height follows from the scale, but for a pixel that rounding may take.
    const graph = { ...buildFrameGraph(project, sequence, frame, { scale: width / sequence.settings.frameWidth }), width, height };
    const sources = new Map(sourcesOf(graph).flatMap((source) => {
      const key = SourceFrameCache.keyFor(source);
      return key === undefined ? [] : [[key, source] as const];
    }));
    const free = this.frames.hold([...sources.keys()]);
    const fetches = [...sources].flatMap(([key, source]) => this.fetch(project, key, source, graph) ?? []);
    const coming: ComingFrame = {
      graph,
      paths: new Set([...sources.values()].flatMap((source) => SourceFrameCache.pathOf(source) ?? [])),
      isReady: false,
      arrival: Promise.resolve(),
      isQueued: () => fetches.some((fetch) => fetch.isQueued()),
      release: () => {
        for (const fetch of fetches) if (--fetch.users === 0) fetch.cancel();
        free();
      },
    };
    const { prepare } = this.options;
    const rest = fetches.length > 0 ? Promise.all(fetches.map(({ done }) => done)).then(() => prepare?.(graph)) : prepare?.(graph);
    if (rest) coming.arrival = rest.then(() => { coming.isReady = true; });
    else coming.isReady = true;
    this.coming.set(frame, coming);
    return coming;
  }

  /** A frame that was wanted before. */
  get(frame: number): ComingFrame | undefined {
    return this.coming.get(frame);
  }

  /** Lets go of all frames but those from `first` up to `end`. */
  dropOutside(first: number, end: number): void {
    for (const [frame, { release }] of this.coming) {
      if (frame >= first && frame < end) continue;
      release();
      this.coming.delete(frame);
    }
    const needed = new Set([...this.coming.values()].flatMap(({ paths }) => [...paths]));
    const spare = [...this.streams.keys()].filter((path) => !needed.has(path));
    for (const path of spare.slice(0, Math.max(0, spare.length - SPARE_STREAMS))) this.closeStream(path);
  }

  /**
   * Gives up the frames before this one that no decoder has begun with: one that is slower than the film would otherwise
   * always be at frames whose time has passed.
   */
  skipTo(due: number): void {
    for (const [frame, { isQueued, release }] of this.coming) {
      if (frame >= due || !isQueued()) continue;
      release();
      this.coming.delete(frame);
    }
  }

  close(): void {
    this.dropOutside(0, 0);
    for (const path of this.streams.keys()) this.closeStream(path);
  }

  /** Nothing when the cache has the picture already. */
  private fetch(project: Project, key: string, source: FrameSource, graph: FrameGraph): Fetch | undefined {
    const path = SourceFrameCache.pathOf(source);
    if (path === undefined) return undefined;
    const detail = detailOf(graph, path);
    if (isStill(path)) return { done: this.frames.still(path, detail), users: 1, isQueued: () => false, cancel: () => undefined };
    if (this.frames.has(source, detail)) return undefined;
    const running = this.fetches.get(key);
    if (running) {
      running.users += 1;
      return running;
    }
    const seconds = SourceFrameCache.seconds(project, source);
    const forget = () => {
      if (this.fetches.get(key) === fetch) this.fetches.delete(key);
    };
    const fetch: Fetch = {
      done: this.decode(project, path, source, seconds, detail).finally(forget),
      users: 1,
      isQueued: () => this.streams.get(path)?.isQueued(seconds) === true,
      cancel: () => {
        forget();
        this.streams.get(path)?.forget(seconds);
      },
    };
    this.fetches.set(key, fetch);
    return fetch;
  }

  private async decode(project: Project, path: string, source: FrameSource, seconds: number, detail: Detail): Promise<void> {
    const reader = await this.frames.reader(path).catch((error: unknown) => reportMistake('Opening a film', error));
    if (!reader?.showsPicture) return;
    const keep = (frame: VideoFrame, at: number) => this.frames.put(path, SourceFrameCache.frameAt(project, source, at), frame);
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

/** A picture that a frame shows more than once is decoded for its largest place. */
function detailOf(graph: FrameGraph, path: string): Detail {
  const places = drawnSides(graph).filter(({ side }) => SourceFrameCache.pathOf(side.source) === path).map(neededDetail);
  return { width: Math.max(...places.map(({ width }) => width)), height: Math.max(...places.map(({ height }) => height)) };
}
