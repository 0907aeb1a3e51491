import type { EffectInstance } from '../../../src/core/model/effects';
import type { AdjustmentPass, FrameGraph, FrameLayer, FrameSource, LayerSide, LayerTransition } from '../../../src/core/model/frameGraph';
import { joinedSides, ownSide } from '../../model/frameGraph/sides';
import { layoutOf } from '../../model/frameGraph/layout';
import type { Placement } from '../../model/frameGraph/placement';
import { enlargement, FILLING, insideFrame, uprightSize } from '../../model/frameGraph/placement';
import { onBackdrop } from './backdrop';
import { blendOver, compositeRaster, fillBehind } from './blending';
import { applySoftwareEffect } from './effects';
import { generatorRaster } from './generators';
import type { Pixels } from './laid';
import { laid, pixelsOf } from './laid';
import type { Measures } from './measures';
import { softwareLuma } from './measures';
import { giveBack } from './memory';
import type { Raster, Rgba } from './raster';
import { copyOf, makeRaster, mapPixels } from './raster';
import { isDrawnInSoftware } from './softwareEffects';
import { faded } from './transitions/joint';
import { renderTransitionSoftware } from './transitions/renderTransition';

export interface SoftwareRenderOptions {
  /** Absent: opaque black. */
  background?: Rgba;
  /** Absent or unknown: Rec.709. */
  workingColorSpace?: string;
  /** Frames per second of the graph's sequence. */
  fps: number;
}

/** For monitors: what they show of the picture, on a checkerboard. Absent: the picture itself. */
export interface DisplayOptions extends SoftwareRenderOptions {
  displayMode?: string;
}

/** A source's own picture, or nothing for one that is missing. */
export type PixelProvider = (source: FrameSource) => Pixels | undefined | Promise<Pixels | undefined>;

interface Scene extends Measures {
  graph: FrameGraph;
  pixelsFor: PixelProvider;
  options: SoftwareRenderOptions;
}

/** A picture's bytes, in place of the picture. */
function bytesOf(raster: Raster): Pixels {
  const pixels = pixelsOf(raster);
  giveBack(raster);
  return pixels;
}

/** The picture under effects, in place of the picture. `carried`: see `Layout`. */
const drawnUnder = (
  scene: Scene, raster: Raster, effects: readonly EffectInstance[], clipTime: number, carried?: ReadonlyMap<EffectInstance, Placement>,
): Raster =>
  effects.reduce((before, effect) => {
    const lying = carried?.get(effect);
    const measures = lying ? { ...scene, scale: scene.scale * enlargement(lying), carried: lying } : scene;
    const after = applySoftwareEffect(before, effect, clipTime, measures);
    if (after.data !== before.data) giveBack(before);
    return after;
  }, raster);

async function sourcePixels({ graph, pixelsFor, options }: Scene, source: FrameSource): Promise<Pixels | undefined> {
  const { nested, rate } = source;
  if (nested) {
    const fps = rate ? rate.num / rate.den : options.fps;
    return bytesOf(await renderFrameSoftware(nested, pixelsFor, { ...options, fps, background: [0, 0, 0, 0] }));
  }
  const { width, height } = source.width && source.height ? insideFrame({ width: source.width, height: source.height }, graph) : graph;
  const generated = generatorRaster(source, width, height, source.sourceFrame, options.fps);
  return generated ? bytesOf(generated) : pixelsFor(source);
}

/** One side of a layer in its place in the frame, under its own effects. Nothing without a picture. */
async function sideRaster(scene: Scene, side: LayerSide): Promise<Raster | undefined> {
  const { graph } = scene;
  const { source, clipTime } = side;
  let picture = await sourcePixels(scene, source);
  if (!picture) return undefined;
  const size = source.width && source.height ? { width: source.width, height: source.height } : uprightSize(picture);
  const effects = side.effects.filter(isDrawnInSoftware);
  const { placement, backdrop, onSource, onFrame, carried } = layoutOf({ ...side, effects }, graph, size);
  const under = (raster: Raster, some: typeof effects) => drawnUnder(scene, raster, some, clipTime, carried);

  if (onSource.length > 0) picture = bytesOf(under(laid(picture, FILLING, uprightSize(picture)), onSource));
  const shown = laid(picture, placement, graph);
  return under(backdrop ? onBackdrop(shown, picture, placement, backdrop) : shown, onFrame);
}

/**
 * Both sides of a transition joined. A side that the cut doesn't have is transparent; one whose picture is missing
 * leaves the other as it is.
 */
async function joinedRaster(scene: Scene, transition: LayerTransition, clipTime: number): Promise<Raster | undefined> {
  const { graph: { width, height }, options: { fps } } = scene;
  const drawn = async (side: LayerSide | undefined) => {
    if (!side) return makeRaster(width, height);
    const raster = await sideRaster(scene, side);
    return raster && side.opacity < 1 ? mapPixels(raster, (r, g, b, a) => [r, g, b, a * side.opacity]) : raster;
  };
  const [from, to] = joinedSides(transition);
  const first = await drawn(from);
  const second = await drawn(to);
  if (!first || !second) return first ?? second;
  const joined = renderTransitionSoftware(first, second, transition, { clipTime, fps }, scene);
  for (const side of [first, second]) giveBack(side);
  return joined;
}

/** The picture under an adjustment layer, in place of the picture. */
function adjusted(scene: Scene, below: Raster, { effects, clipTime, blending }: AdjustmentPass): Raster {
  const plain = blending && copyOf(below);
  const after = drawnUnder(scene, below, effects, clipTime);
  if (!plain) return after;
  const { opacity, blendMode } = blending;
  const result = mapPixels(plain, (r, g, b, a, _u, _v, at) => {
    const color = blendOver(plain.data, after.data, at, blendMode, scene.luma);
    return faded([r, g, b, a], [...color, after.data[at + 3]!], opacity);
  });
  for (const used of [plain, after]) giveBack(used);
  return result;
}

async function layerRaster(scene: Scene, layer: FrameLayer): Promise<Raster | undefined> {
  const raster = await (layer.transition ? joinedRaster(scene, layer.transition, layer.clipTime) : sideRaster(scene, ownSide(layer)));
  return raster && layer.adjustments.reduce((below, adjustment) => adjusted(scene, below, adjustment), raster);
}

/** Draws a frame graph with the processor alone. A provider that fails ends the drawing with its error. */
export async function renderFrameSoftware(
  graph: FrameGraph, pixelsFor: PixelProvider, options: SoftwareRenderOptions,
): Promise<Raster> {
  const { width, height, scale, pixelAspect, layers } = graph;
  const { background = [0, 0, 0, 1], workingColorSpace } = options;
  const scene: Scene = { graph, pixelsFor, options, scale, pixelAspect, luma: softwareLuma(workingColorSpace) };
  const result = makeRaster(width, height);
  for (const layer of layers) {
    const raster = await layerRaster(scene, layer);
    if (!raster) continue;
    // A transition's sides have their own opacities.
    compositeRaster(result, raster, layer.transition ? 1 : layer.opacity, layer.blendMode, scene.luma);
    giveBack(raster);
  }
  // Layers blend with each other, never with what only stands for nothing.
  fillBehind(result, background);
  return result;
}
