import { videoEffectById } from '../../../src/core/catalogue/effectRegistry';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph, FrameLayer, FrameProvider, FrameSource, LayerSide } from '../../../src/core/model/frameGraph';
import { evalParam } from '../../../src/core/model/keyframes';

/**
 * What a graph shows, for frames that needn't be drawn: a decoded frame as it is, or two that dissolve into each other,
 * with titles and captions on top.
 */
export interface PlanarMix {
  frame: VideoFrame;
  /** Lies over the frame by its share, 0 to 1. */
  incoming?: { frame: VideoFrame; share: number };
  titles: { source: FrameSource; opacity: number }[];
}

/** Built-in properties of a clip, which change nothing while they stand at their defaults. */
const PROPERTIES = new Set(['opacity', 'motion', 'time-remapping']);

function isIdle({ effectId, params, masks }: EffectInstance, time: number): boolean {
  if (!PROPERTIES.has(effectId) || masks?.length) return false;
  const definitions = videoEffectById(effectId)?.params ?? [];
  return effectId === 'time-remapping' || definitions.every(({ id, default: idle }) =>
    JSON.stringify(evalParam(params[id], time) ?? idle) === JSON.stringify(idle));
}

/**
 * Whether encoders see the same colours in a decoded frame as in a drawn one. `isRead`: as FFmpeg reads it, which brings films that are
 * stored as television's, such as small ones and recorded calls, to those of others.
 */
function hasFilmColors({ format, colorSpace: { matrix, primaries, transfer, fullRange } }: VideoFrame, isRead: boolean): boolean {
  const isMatrixRight = matrix === 'bt709' || (isRead && matrix === 'smpte170m');
  return format === 'I420' && isMatrixRight && primaries === 'bt709' && transfer === 'bt709' && fullRange === false;
}

const isUpright = (frame: VideoFrame): boolean => !(frame as { rotation?: number }).rotation && !(frame as { flip?: boolean }).flip;

/** A side's decoded frame, if nothing is done to it and it fills the picture pixel by pixel. */
function untouchedFrame(
  { source, effects, clipTime, opacity }: Omit<LayerSide, 'clipId'>, graph: FrameGraph, frameFor: FrameProvider, isRead: boolean,
): VideoFrame | undefined {
  if (source.blendWith || opacity !== 1 || !effects.every((effect) => isIdle(effect, clipTime))) return undefined;
  const image = frameFor(source)?.image;
  if (!(image instanceof VideoFrame) || !hasFilmColors(image, isRead) || !isUpright(image)) return undefined;
  const { width, height } = image.visibleRect ?? { width: 0, height: 0 };
  const isSameSize = [width, image.displayWidth, source.width].every((length) => length === graph.width)
    && [height, image.displayHeight, source.height].every((length) => length === graph.height);
  return isSameSize ? image : undefined;
}

const liesPlainly = ({ adjustments, blendMode, matteTrackId }: FrameLayer): boolean =>
  adjustments.length === 0 && blendMode === 'normal' && matteTrackId === undefined;

function isPlainTitle(layer: FrameLayer): boolean {
  const { source, transition, effects, clipTime } = layer;
  const isUntouched = effects.every((effect) => effect.effectId === 'opacity' || isIdle(effect, clipTime));
  return source.generator === 'graphic' && !transition && liesPlainly(layer) && isUntouched;
}

/** The layers of a graph. Those of a sequence inside it, which fills the picture and has nothing done to it, stand in that one's place. */
export function openedLayers(graph: FrameGraph): FrameLayer[] {
  const [base, ...others] = graph.layers;
  const nested = base?.source.nested;
  if (!nested || base.transition || base.opacity !== 1 || !liesPlainly(base) || !base.effects.every((effect) => isIdle(effect, base.clipTime))) return graph.layers;
  const isWhole = (['width', 'height', 'scale', 'pixelAspect'] as const).every((measure) => nested[measure] === graph[measure]);
  return isWhole && nested.captions.length === 0 ? [...openedLayers(nested), ...others] : graph.layers;
}

/** Nothing for a graph that has to be drawn. `isRead`: FFmpeg takes the frames out of their files. */
export function planarMixOf(graph: FrameGraph, frameFor: FrameProvider, isRead = false): PlanarMix | undefined {
  const [base, ...titles] = openedLayers(graph);
  if (!base || !liesPlainly(base) || !titles.every(isPlainTitle)) return undefined;
  const { transition } = base;
  const frame = untouchedFrame(transition ? transition.outgoingSide ?? base : base, graph, frameFor, isRead);
  if (!frame) return undefined;
  const mix: PlanarMix = { frame, titles: titles.map(({ source, opacity }) => ({ source, opacity })) };
  if (!transition) return mix;
  const { instance, progress, outgoingSide, incomingSide } = transition;
  const incoming = incomingSide && untouchedFrame(incomingSide, graph, frameFor, isRead);
  if (instance.effectId !== 'cross-dissolve' || instance.reverse || !outgoingSide || !incoming) return undefined;
  return { ...mix, incoming: { frame: incoming, share: progress } };
}
