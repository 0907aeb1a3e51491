import { t } from '../../../packages/app-core/i18n/translator';
import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { FrameFeed } from '../frames/frameFeed';
import type { Shot } from '../frames/shot';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import { FilmCamera } from './filmCamera';
import type { FrameTiming } from './mixPlanes';

/** Frames whose pictures are fetched while one is drawn. */
const AHEAD = 8;
/** Frames being drawn at once: while one is read back the next is drawn. */
const DRAWING = 2;
/** How often the graphics card may be lost before a next frame is handed out: one that takes it down each time would never end. */
const MOST_LOSSES = 2;
/** Milliseconds between two looks whether somebody still waits. */
const LOOK = 200;

export interface FrameRange {
  start: number;
  end: number;
}

/** Fails for a file that gave no picture: a film with a hole in it is no result. */
async function checkPictures(sources: readonly FrameSource[], { frameFor }: SourceFrameCache): Promise<void> {
  for (const source of sources) {
    const path = SourceFrameCache.pathOf(source);
    if (path === undefined || frameFor(source)) continue;
    const file = baseName(path);
    const [gone] = await invokeMain<string[]>('media:missing', [path]);
    throw new Error(gone
      ? t("{file} can't be opened: {reason}", { file, reason: t('The file or its folder is not there any more. Is its disk still connected?') })
      : t('{file} gives no picture. Replace it, or take it out of the film.', { file }));
  }
}

/** Makes the pictures of a film out of its frame graphs. */
export interface Camera<Picture> {
  /** Called before the first frame. */
  load(): Promise<void>;
  /** Does what can be done for a frame before it is its turn. Its sources are decoded. */
  prepare(graph: FrameGraph): Promise<void> | undefined;
  /** Several may be on their way at once. Fails when it can't be drawn. */
  film(graph: FrameGraph, timing: FrameTiming): Promise<Picture>;
  /**
   * One picture that stands for several frames before `end`, which needn't be filmed: from this one on, whose sources are decoded,
   * or `after` some more.
   */
  copyFrom?(graph: FrameGraph, end: number): Promise<(Awaited<Picture> & { frames: number; after?: number }) | undefined>;
  /** Takes back a picture that nobody wants any more. */
  drop(picture: Picture): void;
  /** See `GpuCompositor`. Lets go of whatever was lost with the graphics card. */
  recover?(): Promise<number | undefined>;
  dispose(): void;
}

/** The frames of a film for a video encoder, in their order, each the caller's to close. Times are microseconds. */
export const filmedFrames = (shot: Shot, range: FrameRange, frames: SourceFrameCache): AsyncGenerator<VideoFrame> =>
  filmedBy(new FilmCamera(shot, frames), shot, [range], frames);

/** Waits, unless the work is cancelled meanwhile. */
async function unlessCancelled<Result>(coming: Promise<Result>, checkCancelled: () => void): Promise<Result> {
  let looking: ReturnType<typeof setInterval> | undefined;
  const cancelled = new Promise<never>((_resolve, reject) => {
    looking = setInterval(() => { Promise.resolve().then(checkCancelled).catch(reject); }, LOOK);
  });
  return Promise.race([coming, cancelled]).finally(() => clearInterval(looking));
}

/**
 * The frames of some ranges, one after the other, as the pictures that a camera makes of them. It is disposed of at the end.
 * `checkCancelled` ends a long wait by failing.
 */
export async function* filmedBy<Picture>(
  camera: Camera<Picture>, shot: Shot, ranges: readonly FrameRange[], frames: SourceFrameCache, checkCancelled: () => void = () => undefined,
): AsyncGenerator<Picture> {
  const { timebase } = shot.sequence.settings;
  const wanted = ranges.flatMap(({ start, end }) => Array.from({ length: end - start }, (_, i) => start + i));
  const endFrom = (frame: number) => ranges.find(({ start, end }) => frame >= start && frame < end)!.end;
  const first = wanted[0]!;
  const timeOf = (frame: number) => Math.round((frame - first) * timebase.den / timebase.num * 1e6);
  const feed = new FrameFeed(frames, { prepare: (graph) => camera.prepare(graph) });
  feed.show(shot);
  const drawing: Promise<Picture>[] = [];
  const dropDrawing = () => {
    for (const picture of drawing.splice(0)) picture.then((unwanted) => camera.drop(unwanted), () => undefined);
  };
  /** How many of the wanted frames have been handed out. */
  let done = 0;
  async function* handOut(left: number) {
    for (; drawing.length > left; done++) yield await drawing.shift()!;
  }
  async function* filmRest() {
    // What was missing in a monitor, or without the graphics card, may be there by now.
    frames.forgiveBroken();
    await camera.load();
    let last = done + AHEAD;
    for (let index = done; index < wanted.length; index++) {
      const frame = wanted[index]!;
      const needed = wanted.slice(index, Math.max(last, index) + 1);
      feed.keep((other) => needed.includes(other));
      const { graph, sources, arrival } = feed.want(frame);
      await arrival;
      await checkPictures(sources, frames);
      const timestamp = timeOf(frame);
      const stretch = await camera.copyFrom?.(graph, endFrom(frame));
      if (stretch) {
        yield* handOut(0);
        yield stretch;
        wanted.splice(index + (stretch.after ?? 0), stretch.frames);
        if (!stretch.after) {
          index--;
          continue;
        }
      }
      // Not before: what needn't be filmed needn't be decoded.
      last = feed.lastToFetch(index, Math.min(wanted.length - 1, index + AHEAD), (place) => wanted[place]!);
      for (const other of wanted.slice(index, last + 1)) feed.want(other);
      const picture = camera.film(graph, { timestamp, duration: timeOf(frame + 1) - timestamp });
      // Met when it is its turn.
      picture.catch(() => undefined);
      drawing.push(picture);
      yield* handOut(DRAWING - 1);
    }
    yield* handOut(0);
  }
  try {
    for (let [failed, losses] = [-1, 0]; done < wanted.length;) {
      try {
        yield* filmRest();
      } catch (error) {
        dropDrawing();
        feed.close();
        losses = failed === done ? losses + 1 : 1;
        failed = done;
        const lostAt = losses > MOST_LOSSES ? undefined : await unlessCancelled(Promise.resolve(camera.recover?.()), checkCancelled);
        if (lostAt === undefined) throw error;
        frames.dropLost(lostAt);
      }
    }
  } finally {
    dropDrawing();
    feed.close();
    camera.dispose();
  }
}
