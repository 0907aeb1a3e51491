import type { FrameProvider } from '../../../src/core/model/frameGraph';
import { sourcesOf } from '../../model/frameGraph/sources';
import type { GpuCompositor } from '../../render/compositor';
import type { ComingFrame, Shot } from './frameFeed';
import { FrameFeed } from './frameFeed';
import { FramePictures } from './framePictures';
import { SourceFrameCache } from './sourceFrameCache';

export interface PlayedFrames {
  shown: number;
  /** Frames whose time passed without them. */
  dropped: number;
  seconds: number;
}

export interface PlayOptions {
  /** The frame that is due, with its fraction. It may stand still at the start. */
  clock: () => number;
  /** Called with every frame that is due, drawn or not. */
  onFrame?: (frame: number) => void;
}

/** Frames fetched beside the one shown while a person steps back: a decoder passes them anyway. */
const BEHIND = 8;

/** Milliseconds between looks for a picture that is nearer to the wanted one. */
const NEAR_MS = 25;
/** Milliseconds for which a decoder may work at a picture while newer ones are wished for. */
const PATIENCE_MS = 150;

/** Milliseconds that a display frame takes at most; a hidden window has none. */
const PAINT_MS = 100;

const wait = (milliseconds: number): Promise<unknown> => new Promise((resolve) => { setTimeout(resolve, milliseconds); });
/** When the display's next frame begins, in milliseconds. */
export const nextPaint = (): Promise<number> => new Promise((resolve) => { requestAnimationFrame(resolve); });

/** Shows a sequence on one compositor: single frames when asked, and ranges in real time. */
export class FramePlayer {
  /** Pictures drawn so far. */
  pictures = 0;
  private readonly feed: FrameFeed;
  private readonly drawn = new FramePictures();
  private shot: Shot | undefined;
  /** Comes into force with the next picture: edits that follow a hand would drop every decoding before it ends. */
  private nextShot: Shot | undefined;
  private run: object | undefined;
  private wish: number | undefined;
  private showing: Promise<void> | undefined;
  private lastShown = 0;
  /** The frame that the picture on the screen is nearest to. */
  private shownNear = -Infinity;
  /** While the last picture isn't on the display yet. */
  private painting: Promise<void> | undefined;

  /** `lookahead`: frames fetched before they are due. */
  constructor(private readonly frames: SourceFrameCache, readonly screen: GpuCompositor, private readonly lookahead = 6) {
    this.feed = new FrameFeed(frames, { prepare: (graph) => screen.prepare(graph, frames), keepPassed: true });
  }

  get isPlaying(): boolean {
    return this.run !== undefined;
  }

  /** What is drawn from now on, also while playing. Draws nothing by itself. */
  setShot(shot: Shot): void {
    this.nextShot = shot;
    if (!this.showing || this.isPlaying) this.takeShot();
  }

  /** Asks again for pictures that couldn't be had. Draws nothing by itself. */
  askAgain(): void {
    this.frames.forgiveBroken();
    this.feed.dropOutside(0, 0);
  }

  /**
   * Draws a frame as soon as its pictures are there; at once if they are. While one is being made only the newest wish is
   * remembered. Pictures that can't be had are left out.
   */
  show(frame: number): Promise<void> {
    if (!(this.shot ?? this.nextShot) || this.isPlaying) return Promise.resolve();
    this.wish = frame;
    this.showing ??= this.grantWishes().finally(() => { this.showing = undefined; });
    return this.showing;
  }

  /** Plays the frames from `start` up to `end`. Ends early when stopped. */
  async play(start: number, end: number, { clock, onFrame }: PlayOptions): Promise<PlayedFrames> {
    this.stop();
    this.takeShot();
    const run = {};
    this.run = run;
    const played = { shown: 0, dropped: 0, seconds: 0 };
    const begun = performance.now();
    let [last, lastDrawn] = [start - 1, start - 1];
    while (this.run === run) {
      const due = Math.max(start, Math.floor(clock()));
      if (due >= end) break;
      // A frame that comes late is still better than none.
      const drawn = this.drawNewest(lastDrawn + 1, due, Math.min(end, due + this.lookahead + 1));
      if (drawn !== undefined) {
        lastDrawn = drawn;
        played.shown += 1;
      }
      if (due !== last) {
        last = due;
        onFrame?.(due);
      }
      await nextPaint();
    }
    if (this.run === run) this.stop();
    played.dropped = last + 1 - start - played.shown;
    played.seconds = (performance.now() - begun) / 1000;
    return played;
  }

  /** Ends playing. The picture stays. */
  stop(): void {
    this.run = undefined;
  }

  dispose(): void {
    this.stop();
    this.shot = this.nextShot = undefined;
    this.feed.close();
  }

  private takeShot(): void {
    if (!this.nextShot) return;
    this.shot = this.nextShot;
    this.nextShot = undefined;
    this.feed.show(this.shot);
  }

  /** Fetches the frames up to `end` and draws the newest that is ready from `first` to `due`, if any. */
  private drawNewest(first: number, due: number, end: number): number | undefined {
    this.feed.dropOutside(Math.max(first, due - this.lookahead), end);
    this.feed.skipTo(due);
    for (let frame = due; frame < end; frame++) this.feed.want(frame);
    for (let frame = due; frame >= first; frame--) {
      const coming = this.feed.get(frame);
      if (!coming?.isReady) continue;
      this.draw(coming, this.frames.frameFor);
      return frame;
    }
    return undefined;
  }

  private async grantWishes(): Promise<void> {
    while (this.wish !== undefined && this.shot && !this.isPlaying) {
      // Pictures that nobody would see make all others late.
      if (this.painting) await this.painting;
      this.takeShot();
      const frame = this.wish;
      this.wish = undefined;
      const isStepBack = frame < this.lastShown && this.lastShown - frame <= BEHIND;
      const first = isStepBack ? Math.max(0, frame - BEHIND) : frame;
      const coming = this.feed.want(frame);
      for (let other = first; other < frame; other++) this.feed.want(other);
      this.feed.dropOutside(first, frame + 1);
      await this.drawWhenReady(frame, coming);
      if (this.nextShot) this.wish ??= frame;
    }
  }

  /** Until all is there, draws what comes nearer to the frame than the picture on the screen. Ends early for a new wish. */
  private async drawWhenReady(frame: number, coming: ComingFrame): Promise<void> {
    const begun = performance.now();
    let hasDrawn = false;
    while (!coming.isReady) {
      hasDrawn = await this.drawNear(frame, coming) || hasDrawn;
      await Promise.race([coming.arrival, wait(NEAR_MS)]);
      // Left too early, no decoder would ever get anywhere.
      const mayLeave = hasDrawn || performance.now() - begun > PATIENCE_MS;
      const isOutdated = this.wish !== undefined || this.nextShot !== undefined;
      if (this.isPlaying || (isOutdated && mayLeave && !coming.isReady)) return;
      if (this.feed.get(frame) !== coming) {
        // Files have come back meanwhile.
        this.wish ??= frame;
        return;
      }
    }
    this.draw(coming, this.frames.frameFor);
    this.lastShown = this.shownNear = frame;
    this.painting = Promise.race([nextPaint(), wait(PAINT_MS)]).then(() => { this.painting = undefined; });
  }

  /** Whether there was something nearer to draw. */
  private async drawNear(frame: number, coming: ComingFrame): Promise<boolean> {
    const distances = sourcesOf(coming.graph).filter((source) => SourceFrameCache.pathOf(source) !== undefined)
      .map((source) => this.frames.nearestTo(source)?.distance ?? Infinity);
    const farthest = Math.max(0, ...distances);
    if (farthest >= Math.abs(frame - this.shownNear)) return false;
    const near: FrameProvider = (source) => this.frames.nearestTo(source)?.picture;
    await this.screen.prepare(coming.graph, { frameFor: near });
    if (this.isPlaying || coming.isReady) return false;
    this.draw(coming, near);
    this.shownNear = frame - farthest;
    return true;
  }

  private draw({ graph }: ComingFrame, decoded: FrameProvider): void {
    if (!this.shot) return;
    this.pictures += 1;
    const { project, sequence: { settings } } = this.shot;
    this.screen.render(graph, {
      ...this.drawn.of(project, graph, decoded),
      project,
      fps: settings.timebase.num / settings.timebase.den,
      workingColorSpace: settings.workingColorSpace,
      displayMode: 'composite',
      background: 'black',
    });
  }
}
