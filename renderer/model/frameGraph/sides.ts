import type { FrameGraph, FrameLayer, LayerSide } from '../../../src/core/model/frameGraph';

/** A layer outside a transition: its opacity acts when it is blended. */
export const ownSide = ({ clipId, source, effects, clipTime, placement }: FrameLayer): LayerSide =>
  ({ clipId, source, effects, clipTime, placement, opacity: 1 });

/** What is drawn of a layer: itself, or what its transition joins. */
export const sidesOf = (layer: FrameLayer): LayerSide[] => (layer.transition
  ? [layer.transition.outgoingSide ?? [], layer.transition.incomingSide ?? []].flat()
  : [ownSide(layer)]);

/** A side with the frame that it is drawn in. */
export interface DrawnSide {
  side: LayerSide;
  graph: FrameGraph;
}

/** What a graph draws of its layers, what effects look back at too. */
export const shownSides = ({ layers }: FrameGraph): LayerSide[] =>
  layers.flatMap((layer) => [...Object.values(layer.past ?? {}).flat(), layer]).flatMap((layer) => (layer ? sidesOf(layer) : []));

/** Every side that a graph draws, those of the sequences inside it too. */
export const drawnSides = (graph: FrameGraph): DrawnSide[] => shownSides(graph).flatMap((side) =>
  [{ side, graph }, ...side.source.nested ? drawnSides(side.source.nested) : []]);
