import type { FrameGraph } from '../../../src/core/model/frameGraph';
import type { FileStretch } from '../../../src/core/host/renderRequest';
import { isSameRatio } from '../../../src/core/time/rational';
import { sourceRate } from '../../model/time/itemTime';
import type { Shot } from '../frames/shot';
import { graphOfShot } from '../frames/shot';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import { FilmCamera } from './filmCamera';
import type { Camera } from './filmedFrames';
import type { FrameTiming, MixedFrame } from './mixPlanes';
import { isPlain } from './mixPlanes';
import { planarMixOf } from './planarMix';

/** Frames from which on a stretch is worth a decoder of its own. */
const SHORTEST = 48;
/** Milliseconds for which the page may be kept from other work. */
const SLICE = 6;

/**
 * Films for somebody else who puts the frames together. Where a file has the film's pictures already, it names them in place of
 * filming them.
 */
export class CopyingCamera implements Camera<MixedFrame | FileStretch> {
  private readonly camera: FilmCamera;
  /** Up to this frame, no stretch is long enough. */
  private filmedUntil = -Infinity;

  constructor(private readonly shot: Shot, private readonly frames: SourceFrameCache) {
    this.camera = new FilmCamera(shot, frames);
  }

  load = (): Promise<void> => this.camera.load();
  prepare = (graph: FrameGraph): Promise<void> | undefined => this.camera.prepare(graph);
  dispose = (): void => this.camera.dispose();

  async film(graph: FrameGraph, timing: FrameTiming): Promise<MixedFrame> {
    const mixed = this.camera.mixed(graph);
    if (!mixed) return { frame: await this.camera.film(graph, timing), titles: [] };
    const { frame, incoming, titles } = mixed;
    return { frame: frame.clone(), incoming: incoming && { ...incoming, frame: incoming.frame.clone() }, titles };
  }

  drop(picture: MixedFrame | FileStretch): void {
    if (!('titles' in picture)) return;
    picture.frame.close();
    picture.incoming?.frame.close();
  }

  /** The stretch that begins with this frame, whose picture is decoded, and ends before `end` at the latest. */
  async copyFrom(graph: FrameGraph, end: number): Promise<FileStretch | undefined> {
    if (graph.frame < this.filmedUntil) return undefined;
    const { shot, frames, camera } = this;
    const { project, sequence: { settings: { timebase } } } = shot;
    const source = graph.layers[0]?.source;
    const mixed = camera.mixed(graph);
    if (!source || !mixed || !isPlain(mixed)) return undefined;
    const path = SourceFrameCache.pathOf(source);
    const item = project.items[source.itemId];
    const video = item?.media?.video;
    // Whoever reads the file takes combs out of it, and counts its frames at the film's rate.
    if (video?.fieldOrder !== 'progressive' || ![video.frameRate, sourceRate(item, timebase)].every((rate) => isSameRatio(rate, timebase))) return undefined;

    // It stands for those that follow it in the file, which needn't be decoded.
    const picture = frames.frameFor(source);
    const goesOn = (frame: number) => {
      const later = graphOfShot(shot, frame);
      const next = later.layers[0]?.source;
      const mix = planarMixOf(later, () => picture);
      return next?.sourceFrame === source.sourceFrame + frame - graph.frame && SourceFrameCache.pathOf(next) === path
        && mix !== undefined && !mix.incoming && mix.titles.length === 0 && later.captions.length === 0;
    };
    let last = graph.frame;
    for (let pause = performance.now() + SLICE; last + 1 < end && goesOn(last + 1); last++) {
      if (performance.now() < pause) continue;
      await new Promise((rest) => { setTimeout(rest); });
      pause = performance.now() + SLICE;
    }
    const length = last + 1 - graph.frame;
    if (path !== undefined && length >= SHORTEST) return { path, start: source.sourceFrame, frames: length };
    this.filmedUntil = last + 1;
    return undefined;
  }
}
