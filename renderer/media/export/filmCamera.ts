import type { FrameGraph, FrameProvider } from '../../../src/core/model/frameGraph';
import { GpuCompositor } from '../../render/compositor';
import type { Shot } from '../frames/shot';
import { drawnAs } from '../frames/shot';
import type { FramePicturesOfGraph } from '../frames/framePictures';
import { FramePictures } from '../frames/framePictures';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import type { FrameTiming, MixedFrame } from './mixPlanes';
import { mixPlanes } from './mixPlanes';
import type { PlanarMix } from './planarMix';
import { planarMixOf } from './planarMix';
import { PlanarPictures } from './planarPicture';
import { StandingFrame, standingParts } from './standingFrame';

/** Makes a film's frames for a video encoder, by the shortest road that each allows. */
export class FilmCamera {
  private readonly compositor = new GpuCompositor(new OffscreenCanvas(2, 2));
  private pictures = new FramePictures();
  private readonly planes = new PlanarPictures();
  private readonly standing = new StandingFrame();

  constructor(private readonly shot: Shot, private readonly frames: SourceFrameCache) {}

  /** Compiles what the film's effects need. */
  load(): Promise<void> {
    return this.compositor.compile(this.shot.project);
  }

  /** Does what can be done for a frame before it is its turn. Its pictures must be decoded. */
  prepare(graph: FrameGraph): Promise<void> | undefined {
    return this.mixOf(graph) ? undefined : this.compositor.prepare(graph, this.frames);
  }

  /** The frame of a graph, which the caller closes. Several may be on their way at once. Fails when it can't be drawn. */
  film(graph: FrameGraph, timing: FrameTiming): Promise<VideoFrame> {
    const mixed = this.mixed(graph);
    if (mixed) return mixPlanes(mixed, timing);
    const shown = this.pictures.of(this.shot.project, graph, this.frames.frameFor);
    const parts = standingParts(graph, shown);
    return this.standing.like(parts, timing) ?? this.standing.keep(parts, this.draw(graph, shown, timing));
  }

  /** What a frame is put together from that needn't be drawn. The frames are the cache's. */
  mixed(graph: FrameGraph): MixedFrame | undefined {
    const mix = this.mixOf(graph);
    return mix && { ...mix, titles: this.planes.of(mix, this.pictures.of(this.shot.project, graph, this.frames.frameFor)) };
  }

  /**
   * What a frame is put together from that needn't be drawn, without the pictures of titles and captions. Absent `frameFor`: its sources
   * are decoded.
   */
  mixOf(graph: FrameGraph, frameFor: FrameProvider = this.frames.frameFor, isRead = false): PlanarMix | undefined {
    const { workingColorSpace } = this.shot.sequence.settings;
    return workingColorSpace === 'rec709' ? planarMixOf(graph, frameFor, isRead) : undefined;
  }

  drop(frame: VideoFrame): void {
    frame.close();
  }

  recover(): Promise<number | undefined> {
    this.standing.close();
    this.pictures = new FramePictures();
    return this.compositor.recover();
  }

  dispose(): void {
    this.standing.close();
    this.compositor.dispose();
  }

  private draw(graph: FrameGraph, shown: FramePicturesOfGraph, timing: FrameTiming): Promise<VideoFrame> {
    return this.compositor.film(graph, { ...shown, ...drawnAs(this.shot), background: 'black' }, timing);
  }
}
