import type { GpuCompositor } from '../../render/compositor';
import type { ComingFrame, Shot } from './frameFeed';
import { FrameFeed } from './frameFeed';
import { FramePictures } from './framePictures';
import type { SourceFrameCache } from './sourceFrameCache';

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

const nextPaint = (): Promise<unknown> => new Promise((resolve) => { requestAnimationFrame(resolve); });

/** Shows a sequence on one compositor: single frames when asked, and ranges in real time. */
export class FramePlayer {
  private readonly feed: FrameFeed;
  private readonly pictures: FramePictures;
  private shot: Shot | undefined;
  private run: object | undefined;
  private wish: number | undefined;
  private showing: Promise<void> | undefined;
  private lastShown = 0;

  /** `lookahead`: frames fetched before they are due. */
  constructor(frames: SourceFrameCache, readonly screen: GpuCompositor, private readonly lookahead = 6) {
    this.feed = new FrameFeed(frames, (graph) => screen.prepare(graph, frames));
    this.pictures = new FramePictures(frames.frameFor);
  }

  get isPlaying(): boolean {
    return this.run !== undefined;
  }

  /** What is drawn from now on, also while playing. Draws nothing by itself. */
  setShot(shot: Shot): void {
    this.shot = shot;
    this.feed.show(shot);
  }

  /**
   * Draws a frame as soon as its pictures are there; at once if they are. While one is being made only the newest wish is
   * remembered. Pictures that can't be had are left out.
   */
  show(frame: number): Promise<void> {
    if (!this.shot || this.isPlaying) return Promise.resolve();
    this.wish = frame;
    this.showing ??= this.grantWishes().finally(() => { this.showing = undefined; });
    return this.showing;
  }

  /** Plays the frames from `start` up to `end`. Ends early when stopped. */
  async play(start: number, end: number, { clock, onFrame }: PlayOptions): Promise<PlayedFrames> {
    this.stop();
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
    this.shot = undefined;
    this.feed.close();
  }

  /** Fetches the frames up to `end` and draws the newest that is ready from `first` to `due`, if any. */
  private drawNewest(first: number, due: number, end: number): number | undefined {
    this.feed.dropOutside(Math.max(first, due - this.lookahead), end);
    for (let frame = due; frame < end; frame++) this.feed.want(frame);
    for (let frame = due; frame >= first; frame--) {
      const coming = this.feed.get(frame);
      if (!coming?.isReady) continue;
      this.draw(coming);
      return frame;
    }
    return undefined;
  }

  private async grantWishes(): Promise<void> {
    while (this.wish !== undefined && this.shot && !this.isPlaying) {
      const frame = this.wish;
      this.wish = undefined;
      const isStepBack = frame < this.lastShown && this.lastShown - frame <= BEHIND;
      const first = isStepBack ? Math.max(0, frame - BEHIND) : frame;
      const coming = this.feed.want(frame);
      for (let other = first; other < frame; other++) this.feed.want(other);
      this.feed.dropOutside(first, frame + 1);
      if (!coming.isReady) await coming.arrival;
      if (this.feed.get(frame) !== coming) {
        // An edit came meanwhile.
        this.wish ??= frame;
        continue;
      }
      this.lastShown = frame;
      if (!this.isPlaying) this.draw(coming);
    }
  }

  private draw({ graph }: ComingFrame): void {
    if (!this.shot) return;
    const { project, sequence: { settings } } = this.shot;
    this.screen.render(graph, {
      ...this.pictures.of(project, graph),
      project,
      fps: settings.timebase.num / settings.timebase.den,
      workingColorSpace: settings.workingColorSpace,
      displayMode: 'composite',
      background: 'black',
    });
  }
}
