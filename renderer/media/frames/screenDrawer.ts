import type { DecodedFrame, FrameGraph, FrameProvider, FrameSource } from '../../../src/core/model/frameGraph';
import type { GpuCompositor, RenderOptions } from '../../render/compositor';
import type { ComingFrame } from './frameFeed';
import { FramePictures } from './framePictures';
import { plainLook } from './plainLook';
import type { Shot } from './shot';
import { drawnAs } from './shot';

/** What a player draws on: a canvas of the graphics card, or whatever else shows frame graphs. */
export interface Screen extends Pick<GpuCompositor, 'prepare' | 'compile' | 'dispose' | 'onRestored'> {
  /** False while nobody looks: then nothing is fetched or drawn. Absent: somebody always does. */
  readonly isSeen?: boolean;
  /** An answer resolves when the picture can be seen; without one it is there at once. */
  render(graph: FrameGraph, options: RenderOptions): Promise<void> | void;
}

/** What became of the pictures that a frame needs. */
export interface PictureState {
  graph: FrameGraph;
  /** How many are on their way. */
  pending: number;
  /** Those that can't be had: their layers are left out. */
  missing: readonly FrameSource[];
}

type DrawnFrame = Pick<ComingFrame, 'graph' | 'sources' | 'isReady'>;

/** A picture made of nothing but those of files. */
interface PlainPicture {
  shot: Shot;
  look: string;
  pictures: (DecodedFrame | undefined)[];
}

/** Draws frames on a screen, and knows which picture stands there. */
export class ScreenDrawer {
  /** Pictures drawn so far. */
  pictures = 0;
  /** Pictures that are being drawn. */
  underway = 0;
  onState: ((state: PictureState) => void) | undefined;
  private drawn = new FramePictures();
  private onScreen: PlainPicture | undefined;

  constructor(private readonly screen: Screen, private readonly decoded: FrameProvider) {}

  /** Titles and captions are drawn anew from now on. */
  forgetPictures(): void {
    this.drawn = new FramePictures();
  }

  /** `decoded` has the pictures of files. An answer resolves when the frame can be seen. */
  draw(shot: Shot, { graph, sources, isReady }: DrawnFrame, decoded = this.decoded): Promise<void> | undefined {
    this.onScreen = undefined;
    this.pictures += 1;
    const { displayMode = 'composite', background = 'black', safeMargins = false, maskViews } = shot.look ?? {};
    const seen = this.screen.render(graph, {
      ...this.drawn.of(shot.project, graph, decoded, safeMargins), ...drawnAs(shot), displayMode, background, maskViews,
    });
    if (isReady) this.onState?.({ graph, pending: 0, missing: sources.filter((source) => !decoded(source)) });
    if (!seen) return undefined;
    this.underway += 1;
    return seen.finally(() => { this.underway -= 1; });
  }

  /** Draws a frame, unless an edit has left the picture on the screen as it is. An answer resolves when it can be seen. */
  drawChanged(shot: Shot, frame: DrawnFrame): Promise<void> | undefined {
    const { graph, sources } = frame;
    const look = plainLook(graph);
    const pictures = sources.map(this.decoded);
    const plain = look !== undefined && !pictures.includes(undefined) ? { shot, look, pictures } : undefined;
    if (plain && this.isOnScreen(plain)) {
      this.onScreen = plain;
      this.onState?.({ graph, pending: 0, missing: [] });
      return undefined;
    }
    const seen = this.draw(shot, frame);
    // Who answers later may have missed it.
    this.onScreen = seen ? undefined : plain;
    return seen;
  }

  /**
   * Whether this picture stands on the screen already, drawn before an edit. Without an edit in between it is asked for again only where it
   * was lost.
   */
  private isOnScreen({ shot, look, pictures }: PlainPicture): boolean {
    const there = this.onScreen;
    return there !== undefined && there.shot !== shot && there.look === look && there.pictures.every((picture, i) => picture === pictures[i])
      && there.shot.look === shot.look && there.shot.sequence.settings === shot.sequence.settings;
  }
}
