import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import { sidesOf } from './sides';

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
  return graph.layers.flatMap(sidesOf).flatMap(({ source }) => picturesOf(source));
}
