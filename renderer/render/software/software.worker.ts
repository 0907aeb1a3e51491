/*
 * Draws frames and turns grades into lookup tables off the main thread. Each message brings one
 * job and a port, and the answer, a result or an error text, goes back through that port. For a
 * frame, the renderer asks for pictures as it needs them; they are read here, and memory and
 * pictures are released however the drawing ends.
 */
import type { CubeLut } from '../../../src/core/color/cubeLut';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import type { CarriedPicture } from './carriedPicture';
import { closeAll, readPixels } from './carriedPicture';
import { channelDisplayPixels } from './channelDisplay';
import type { DrawnPixels, Pixels } from './laid';
import { softwareLuma } from './measures';
import { giveBack } from './memory';
import { rasterToRgba8 } from './raster';
import type { DisplayOptions } from './renderFrame';
import { renderFrameSoftware } from './renderFrame';
import { ruzudodLut } from './ruzudod';

interface FrameJob {
  graph: FrameGraph;
  /** By the graph's own sources. */
  pictures: ReadonlyMap<FrameSource, CarriedPicture>;
  options: DisplayOptions;
}

interface LookJob {
  grade: EffectInstance;
  title: string;
  workingColorSpace?: string;
}

/**
 * Told apart by the presence of `graph`, so a `LookJob` must never gain a field of that name.
 */
export type SoftwareJob = FrameJob | LookJob;
export type SoftwareAnswer = { done: DrawnPixels | CubeLut } | { error: string };

async function drawFrame({ graph, pictures, options }: FrameJob): Promise<DrawnPixels> {
  const read: Pixels[] = [];
  try {
    const { displayMode, workingColorSpace } = options;
    const raster = await renderFrameSoftware(graph, async (source) => {
      // Found by object identity, which structured cloning keeps only within one message: graph
      // and map have to be posted together.
      const picture = pictures.get(source);
      if (!picture) return undefined;
      const pixels = await readPixels(picture);
      // Noted at once, so that the `finally` below reaches it even if a later picture fails.
      read.push(pixels);
      return pixels;
    }, options);
    const data = displayMode === undefined ? rasterToRgba8(raster) : channelDisplayPixels(raster, displayMode, workingColorSpace);
    // Only after the bytes have been made from it.
    giveBack(raster);
    return { width: raster.width, height: raster.height, data };
  } finally {
    read.forEach(giveBack);
    // Closes the pictures the renderer never asked for as well.
    closeAll(pictures);
  }
}

self.onmessage = async ({ data: job, ports: [port] }: MessageEvent<SoftwareJob>) => {
  const answer = (message: SoftwareAnswer, handedOver: Transferable[] = []) => port?.postMessage(message, handedOver);
  try {
    const done = 'graph' in job
      ? await drawFrame(job)
      : ruzudodLut(job.grade, job.title, softwareLuma(job.workingColorSpace));
    // The buffer is moved, not copied, and can't be used here afterwards.
    answer({ done }, [done.data.buffer]);
  } catch (error) {
    // Anything can be thrown, not just an `Error`; the sender gets text either way.
    answer({ error: error instanceof Error ? error.message : String(error) });
  }
};
