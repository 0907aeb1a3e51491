import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { readRgba } from '../../render/readRgba';
import type { Drawer } from '../frames/canvasScreen';
import type { Shot } from '../frames/shot';
import { drawnAs } from '../frames/shot';
import { FramePictures } from '../frames/framePictures';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import type { Camera } from './filmedFrames';
import { planarMixOf } from './planarMix';
import { isSameFrame, standingParts } from './standingFrame';

/** A decoded frame's pixels, as drawing it alone would give them, at a hundredth of the cost where the processor draws. */
async function pixelsOf(frame: VideoFrame, { width, height }: FrameGraph): Promise<ImageData> {
  const picture = new ImageData(width, height);
  // Its cache may let go of it meanwhile.
  const own = frame.clone();
  try {
    await readRgba(own, picture.data);
  } finally {
    own.close();
  }
  return picture;
}

/** Makes pictures of red, green, blue and alpha, not multiplied by it. One that stands still is the same record again. */
export class PixelCamera implements Camera<ImageData> {
  private pictures = new FramePictures();
  private last: { parts: unknown[]; picture: Promise<ImageData> } | undefined;

  /** `background`: what shows where the film is transparent. */
  constructor(
    private readonly shot: Shot, private readonly frames: SourceFrameCache, private readonly drawer: Drawer & { dispose(): void },
    private readonly background: 'black' | 'transparent',
  ) {}

  load(): Promise<void> {
    return this.drawer.compile(this.shot.project);
  }

  prepare(graph: FrameGraph): Promise<void> | undefined {
    return this.untouched(graph) ? undefined : this.drawer.prepare(graph, this.frames);
  }

  film(graph: FrameGraph): Promise<ImageData> {
    const shown = this.pictures.of(this.shot.project, graph, this.frames.frameFor);
    const parts = standingParts(graph, shown);
    if (this.last && isSameFrame(parts, this.last.parts)) return this.last.picture;
    const untouched = this.untouched(graph);
    const picture = untouched ? pixelsOf(untouched, graph) : this.drawer.image(graph, { ...shown, ...drawnAs(this.shot), background: this.background });
    this.last = parts && { parts, picture };
    return picture;
  }

  /** The decoded frame, where a graph shows that and nothing else. A graphics card is quick, and blends colours a little otherwise. */
  private untouched(graph: FrameGraph): VideoFrame | undefined {
    if (!this.drawer.isSoftware || this.shot.sequence.settings.workingColorSpace !== 'rec709' || graph.captions.length > 0) return undefined;
    const mix = planarMixOf(graph, this.frames.frameFor);
    return mix && !mix.incoming && mix.titles.length === 0 ? mix.frame : undefined;
  }

  drop(): void {
    // It is plain memory.
  }

  async recover(): Promise<number | undefined> {
    this.last = undefined;
    this.pictures = new FramePictures();
    return this.drawer.recover?.();
  }

  dispose(): void {
    this.last = undefined;
    this.drawer.dispose();
  }
}
