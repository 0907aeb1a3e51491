import { t } from '../../../packages/app-core/i18n/translator';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { baseName } from '../../bridge/files';
import { sourcesOf } from '../../model/frameGraph/sources';
import { GpuCompositor } from '../../render/compositor';
import { FrameFeed } from '../frames/frameFeed';
import type { Shot } from '../frames/frameFeed';
import { FramePictures } from '../frames/framePictures';
import { SourceFrameCache } from '../frames/sourceFrameCache';
import { mixPlanes } from './mixPlanes';
import { planarMixOf } from './planarMix';
import { PlanarPictures } from './planarPicture';

/** Frames whose pictures are fetched while one is drawn. */
const AHEAD = 8;
/** Frames being drawn at once: while one is read back the next is drawn. */
const DRAWING = 2;

export interface FrameRange {
  start: number;
  end: number;
}

/** Fails for a file that gave no picture: a film with a hole in it is no result. */
function checkPictures(graph: FrameGraph, { frameFor }: SourceFrameCache): void {
  for (const source of sourcesOf(graph)) {
    const path = SourceFrameCache.pathOf(source);
    if (path === undefined || frameFor(source)) continue;
    throw new Error(t('{file} gives no picture. Replace it, or take it out of the film.', { file: baseName(path) }));
  }
}

/** The frames of a film for a video encoder, in their order, each the caller's to close. Times are microseconds. */
export async function* filmedFrames(shot: Shot, { start, end }: FrameRange, frames: SourceFrameCache): AsyncGenerator<VideoFrame> {
  const { project, sequence: { settings } } = shot;
  const fps = settings.timebase.num / settings.timebase.den;
  const compositor = new GpuCompositor(new OffscreenCanvas(2, 2));
  const pictures = new FramePictures();
  const planes = new PlanarPictures();
  // Frames that a graphics card draws reach encoders in another range of values: one film has one.
  const isAlike = compositor.isSoftware && settings.workingColorSpace === 'rec709';
  const mixOf = (graph: FrameGraph) => (isAlike ? planarMixOf(graph, frames.frameFor) : undefined);
  const feed = new FrameFeed(frames, { prepare: (graph) => (mixOf(graph) ? undefined : compositor.prepare(graph, frames)) });
  feed.show(shot);

  const film = async (frame: number): Promise<VideoFrame> => {
    const { graph } = feed.want(frame);
    const time = (at: number) => Math.round((at - start) / fps * 1e6);
    const timing = { timestamp: time(frame), duration: time(frame + 1) - time(frame) };
    checkPictures(graph, frames);
    const shown = pictures.of(project, graph, frames.frameFor);
    const mix = mixOf(graph);
    if (mix) return mixPlanes(mix, planes.of(mix, shown), timing);
    const drawing = compositor.film(graph, {
      ...shown, project, fps, workingColorSpace: settings.workingColorSpace, background: 'black',
    }, timing);
    // The next frame's drawing forgets it.
    const error = compositor.lastError;
    const drawn = await drawing;
    if (!drawn) throw new Error(error ?? t('A frame of the film could not be drawn.'));
    return drawn;
  };

  const drawing: Promise<VideoFrame>[] = [];
  try {
    await compositor.compile(project);
    for (let frame = start; frame < end; frame++) {
      feed.dropOutside(frame, end);
      for (let coming = frame; coming <= Math.min(end - 1, frame + AHEAD); coming++) feed.want(coming);
      await feed.want(frame).arrival;
      const picture = film(frame);
      // Met when it is its turn.
      picture.catch(() => undefined);
      drawing.push(picture);
      if (drawing.length >= DRAWING) yield await drawing.shift()!;
    }
    while (drawing.length > 0) yield await drawing.shift()!;
  } finally {
    for (const picture of drawing) picture.then((frame) => frame.close(), () => undefined);
    feed.close();
    compositor.dispose();
  }
}
