import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import { evalNumberParam } from '../../../src/core/model/keyframes';
import type { DrawnSide } from '../../model/frameGraph/sides';
import { drawnSides, sidesOf } from '../../model/frameGraph/sides';
import { zoomOf } from '../../model/frameGraph/zoom';
import type { Detail } from '../reading/forwardFrames';

/** The effects of the adjustment layers over a side. */
const adjustmentsOver = ({ side, graph }: DrawnSide): readonly EffectInstance[] =>
  graph.layers.find((layer) => sidesOf(layer).some(({ clipId }) => clipId === side.clipId))?.adjustmentEffects ?? [];

/** The pixels that a photo needs so that it looks as sharp as the frame it is shown in, anywhere in its clip. */
export function neededDetail(drawn: DrawnSide): Detail {
  const { side, graph } = drawn;
  // Its own size counts in pixels of the file.
  if (side.placement === 'none') return { width: Infinity, height: Infinity };
  const zoom = zoomOf([...side.effects, ...adjustmentsOver(drawn)]);
  return { width: graph.width * zoom, height: graph.height * zoom };
}

/** Pixels of a graphic's longer side up to which it is drawn larger than its frame: 38 MB in a wide film. */
const LARGEST_GRAPHIC = 4096;

/** The nearest of a few sizes: a hand on the scale doesn't have the letters drawn anew all the way. */
const steppedZoom = (zoom: number): number => 2 ** (Math.round(2 * Math.log2(zoom)) / 2);

/**
 * Graphics are drawn at the size of the frame that holds them, and larger while their clip enlarges them: letters stay sharp. A zoom
 * has one size from its first step on.
 */
export function graphicSizes(graph: FrameGraph): Map<FrameSource, Detail & Pick<FrameGraph, 'pixelAspect'>> {
  const drawnGraphics = drawnSides(graph).filter(({ side }) => side.source.generator === 'graphic');
  return new Map(drawnGraphics.map(({ side: { source, effects, clipTime }, graph: { width, height, pixelAspect } }) => {
    const isEnlarged = zoomOf(effects, ({ params }, id, fallback) => evalNumberParam(params[id], clipTime, fallback)) > 1;
    const zoom = isEnlarged ? Math.max(1, Math.min(steppedZoom(zoomOf(effects)), LARGEST_GRAPHIC / Math.max(width, height))) : 1;
    return [source, { width: Math.round(width * zoom), height: Math.round(height * zoom), pixelAspect }];
  }));
}
