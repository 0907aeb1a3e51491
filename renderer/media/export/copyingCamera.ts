import type { FilePicture } from '../../../src/core/export/exportJob';
import type { PlanarPicture } from '../../../src/core/export/planes';
import type { FileStretch } from '../../../src/core/host/renderRequest';
import type { FrameGraph, FrameProvider, FrameSource } from '../../../src/core/model/frameGraph';
import { isSameRatio } from '../../../src/core/time/rational';
import { sourcesOf, titlePicturesOf } from '../../model/frameGraph/sources';
import { sourceRate } from '../../model/time/itemTime';
import { FramePictures, lookOfTitles } from '../frames/framePictures';
import type { Shot } from '../frames/shot';
import { graphOfShot } from '../frames/shot';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import type { FileFrame } from './fileRun';
import { FileRun } from './fileRun';
import { FilmCamera } from './filmCamera';
import type { Camera } from './filmedFrames';
import type { FrameTiming, MixedFrame } from './mixPlanes';
import { openedLayers } from './planarMix';
import { PlanarPictures } from './planarPicture';

/** Frames from which on a run is worth decoders of its own, and titles are worth to be sent, which take more bytes than a picture. */
const SHORTEST = { files: 48, titles: 12 };
/** Frames before a run from which on it is named: its files are open when its turn comes. */
const SOON = 60;
/** Milliseconds for which the page may be kept from other work. */
const SLICE = 6;

/** Where FFmpeg finds a source's picture in its file: it takes combs out of it, and counts its frames at the film's rate. */
export function placeInFile({ project, sequence: { settings: { timebase } } }: Shot, source: FrameSource): FilePicture | undefined {
  const path = SourceFrameCache.pathOf(source);
  const item = project.items[source.itemId];
  const video = item?.media?.video;
  if (path === undefined || video?.fieldOrder !== 'progressive') return undefined;
  const isInStep = [video.frameRate, sourceRate(item, timebase)].every((rate) => isSameRatio(rate, timebase));
  return isInStep ? { path, frame: source.sourceFrame } : undefined;
}

/**
 * Films for somebody else who puts the frames together. Where files have what the film's pictures are made of, it names that in
 * place of filming them.
 */
export class CopyingCamera implements Camera<MixedFrame | FileStretch> {
  private readonly camera: FilmCamera;
  /** Titles of runs, which are asked for while other frames are filmed. */
  private pictures = new FramePictures();
  private readonly planes = new PlanarPictures();
  private loading: Promise<void> | undefined;
  /** Frames before this one need no second look. */
  private lookedAt = -Infinity;
  /** The run that was named last, and its end. */
  private run: FileRun | undefined;
  private named = -Infinity;

  constructor(private readonly shot: Shot, private readonly frames: SourceFrameCache) {
    this.camera = new FilmCamera(shot, frames);
  }

  /** Only what is filmed here waits for it. */
  async load(): Promise<void> {
    this.loading = this.camera.load();
    this.loading.catch(() => undefined);
  }

  prepare = (graph: FrameGraph): Promise<void> | undefined => this.camera.prepare(graph);
  dispose = (): void => this.camera.dispose();

  recover(): Promise<number | undefined> {
    this.pictures = new FramePictures();
    return this.camera.recover();
  }

  async film(graph: FrameGraph, timing: FrameTiming): Promise<MixedFrame> {
    const mixed = this.camera.mixed(graph);
    if (!mixed) {
      await this.loading;
      return { frame: await this.camera.film(graph, timing), titles: [] };
    }
    const { frame, incoming, titles } = mixed;
    return { frame: frame.clone(), incoming: incoming && { ...incoming, frame: incoming.frame.clone() }, titles };
  }

  drop(picture: MixedFrame | FileStretch): void {
    if (!('frame' in picture)) return;
    picture.frame.close();
    picture.incoming?.frame.close();
  }

  /** What lies over the pictures of a run that looks like this frame: its titles from below, then its captions. */
  titlesLike(frame: number): (PlanarPicture | null)[] {
    const graph = graphOfShot(this.shot, frame);
    return this.planes.each(openedLayers(graph).slice(1), this.pictures.of(this.shot.project, graph, this.frames.frameFor));
  }

  /**
   * The next run that begins soon, with this frame at the earliest, and ends before `end` at the latest. It is named once a picture
   * of each of its files is decoded, as this frame's are.
   */
  async copyFrom(graph: FrameGraph, end: number): Promise<FileStretch | undefined> {
    if (graph.frame < this.named) return undefined;
    const decoded = new Map(sourcesOf(graph).map((source) => [SourceFrameCache.pathOf(source), this.frames.frameFor(source)]));
    const pictureFor = (source: FrameSource) => decoded.get(SourceFrameCache.pathOf(source)) ?? this.frames.frameFor(source);
    const isWorthIt = (run: FileRun) => run.length >= (run.continues(this.run) ? run.hasTitles ? SHORTEST.titles : 1 : SHORTEST.files);
    let run: FileRun | undefined;
    let frame = Math.max(graph.frame, this.lookedAt);
    for (let pause = performance.now() + SLICE; frame < end; frame++) {
      const found = this.inFiles(frame === graph.frame ? graph : graphOfShot(this.shot, frame), pictureFor);
      if (!found || !run?.add(found)) {
        if (run && isWorthIt(run)) break;
        run = found ? new FileRun(found, frame) : undefined;
        if (found === null || !found && frame > graph.frame + SOON) break;
      }
      if (performance.now() < pause) continue;
      await new Promise((rest) => { setTimeout(rest); });
      pause = performance.now() + SLICE;
    }
    this.lookedAt = frame;
    if (!run || !isWorthIt(run)) return undefined;
    this.run = run;
    this.named = frame;
    return run.namedAt(graph.frame);
  }

  /** Where a frame is found, if files have all that it is made of. Null: that shows once pictures of them are decoded. */
  private inFiles(graph: FrameGraph, pictureFor: FrameProvider): FileFrame | null | undefined {
    const { project } = this.shot;
    const [base] = openedLayers(graph);
    if (!base || titlePicturesOf(graph, project).length > 0) return undefined;
    const { outgoingSide = base, incomingSide } = base.transition ?? {};
    const sources = [outgoingSide.source, ...incomingSide ? [incomingSide.source] : []];
    const [shown, incoming] = sources.map((source) => placeInFile(this.shot, source));
    if (!shown || incomingSide && !incoming) return undefined;
    if (!sources.every(pictureFor)) return null;
    const mix = this.camera.mixOf(graph, pictureFor, true);
    if (!mix) return undefined;
    const look = lookOfTitles(project, graph);
    return {
      shown,
      ...incoming && mix.incoming && { incoming: { ...incoming, share: mix.incoming.share } },
      ...look && { titles: { look, opacities: mix.titles.map(({ opacity }) => opacity) } },
    };
  }
}
