import type { CaptionStyle } from '../../../src/core/model/captions';
import type { DecodedFrame, FrameGraph, FrameLayer, FrameSource, LayerSide } from '../../../src/core/model/frameGraph';
import { captionSurface } from '../overlay/captions';

export interface CaptionedGraph {
  graph: FrameGraph;
  /** The captions' pictures, by their sources in the graph. */
  captions: ReadonlyMap<FrameSource, DecodedFrame>;
}

/**
 * A graph in which the captions of the sequences inside it lie over these as layers: the worker that draws it has no fonts.
 * Those of the graph itself are the caller's.
 */
export function withInnerCaptions(graph: FrameGraph, styles: Readonly<Record<string, CaptionStyle>>): CaptionedGraph {
  const captions = new Map<FrameSource, DecodedFrame>();

  const captionLayer = (inner: FrameGraph): FrameLayer => {
    const { width, height, frame } = inner;
    const source: FrameSource = { itemId: '', sourceFrame: frame, generator: 'graphic' };
    captions.set(source, { data: new Uint8Array(0), image: captionSurface(inner, styles), width, height, at: 0 });
    return {
      clipId: '', trackId: '', trackIndex: inner.layers.length, source, effects: [], adjustmentEffects: [], adjustments: [],
      opacity: 1, blendMode: 'normal', clipTime: 0, enabled: true,
    };
  };
  const innerGraph = (inner: FrameGraph): FrameGraph => {
    const drawn = withInner(inner);
    return inner.captions.length > 0 ? { ...drawn, layers: [...drawn.layers, captionLayer(inner)] } : drawn;
  };
  const sourceWith = (source: FrameSource): FrameSource => (source.nested ? { ...source, nested: innerGraph(source.nested) } : source);
  const sideWith = (side: LayerSide | undefined) => side && { ...side, source: sourceWith(side.source) };
  const withInner = (outer: FrameGraph): FrameGraph => ({
    ...outer,
    layers: outer.layers.map((layer) => (layer.transition
      ? { ...layer, transition: { ...layer.transition, outgoingSide: sideWith(layer.transition.outgoingSide), incomingSide: sideWith(layer.transition.incomingSide) } }
      : { ...layer, source: sourceWith(layer.source) })),
  });
  return { graph: withInner(graph), captions };
}
