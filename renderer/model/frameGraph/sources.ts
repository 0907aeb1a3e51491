import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';

/** A source's pictures: those of the sequence that it shows, or its own frame and the one blended into it. */
function picturesOf(source: FrameSource): FrameSource[] {
  if (source.nested) return sourcesOf(source.nested);
  if (!source.path && !source.proxyPath && source.generator !== 'graphic') return [];
  const { blendWith, ...plain } = source;
  return blendWith ? [source, { ...plain, sourceFrame: blendWith.sourceFrame }] : [source];
}

/**
 * Every picture that a frame provider has to answer before the graph can be drawn, those of incoming clips, frame
 * blending and nested sequences too. Renderers make the other generators' pictures themselves.
 */
export function sourcesOf(graph: FrameGraph): FrameSource[] {
  return graph.layers.flatMap(({ source, transition }) => {
    const sides = [transition?.outgoingSide, transition?.incomingSide].flatMap((side) => side?.source ?? []);
    return (transition ? sides : [source]).flatMap(picturesOf);
  });
}
