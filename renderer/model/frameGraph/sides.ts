import type { FrameGraph, FrameLayer, FrameSource, LayerSide, LayerTransition } from '../../../src/core/model/frameGraph';

/** A layer outside a transition: its opacity acts when it is blended. */
export const ownSide = ({ clipId, source, effects, clipTime, placement }: FrameLayer): LayerSide =>
  ({ clipId, source, effects, clipTime, placement, opacity: 1 });

/** What is drawn of a layer: itself, or what its transition joins. */
export const sidesOf = (layer: FrameLayer): LayerSide[] => (layer.transition
  ? [layer.transition.outgoingSide ?? [], layer.transition.incomingSide ?? []].flat()
  : [ownSide(layer)]);

/**
 * What a transition's effect leads from and what it leads to. One that plays backwards leads back to the outgoing clip while
 * its progress falls, so that the film goes on with the incoming one all the same.
 */
export const joinedSides = (
  { instance, outgoingSide, incomingSide }: LayerTransition,
): [from: LayerSide | undefined, to: LayerSide | undefined] => (instance.reverse ? [incomingSide, outgoingSide] : [outgoingSide, incomingSide]);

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

/** A graph with other sources, in the sequences inside it too. What effects look back at stays. */
export function withSources(graph: FrameGraph, change: (source: FrameSource) => FrameSource): FrameGraph {
  const changed = <Side extends { source: FrameSource }>(side: Side): Side => {
    const { source } = side;
    return { ...side, source: source.nested ? { ...source, nested: withSources(source.nested, change) } : change(source) };
  };
  return {
    ...graph,
    layers: graph.layers.map((layer) => {
      const { transition } = layer;
      if (!transition) return changed(layer);
      const { outgoingSide, incomingSide } = transition;
      return {
        ...changed(layer),
        transition: { ...transition, outgoingSide: outgoingSide && changed(outgoingSide), incomingSide: incomingSide && changed(incomingSide) },
      };
    }),
  };
}
