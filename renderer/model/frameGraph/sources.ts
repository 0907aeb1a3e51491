import type { FrameGraph, FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { pictureFiles, pictureSource } from '../titles/pictures';
import { drawnSides, shownSides } from './sides';

/** A source's pictures: those of the sequence that it shows, or its own frame and the one blended into it. */
function picturesOf(source: FrameSource): FrameSource[] {
  if (source.nested) return sourcesOf(source.nested);
  if (!source.path && !source.proxyPath && source.generator !== 'graphic') return [];
  const { blendWith, ...plain } = source;
  return blendWith ? [source, { ...plain, sourceFrame: blendWith.sourceFrame }] : [source];
}

/** The pictures of files that the titles of a graph hold. */
export function titlePicturesOf(graph: FrameGraph, { graphics }: Pick<Project, 'graphics'>): FrameSource[] {
  const shown = drawnSides(graph).flatMap(({ side }) => graphics[side.source.graphicId ?? ''] ?? []);
  return shown.flatMap(pictureFiles).map(pictureSource);
}

/**
 * Every picture that a frame provider has to answer before the graph can be drawn, those of incoming clips, frame
 * blending and nested sequences too. Renderers make the other generators' pictures themselves.
 */
export function sourcesOf(graph: FrameGraph): FrameSource[] {
  return shownSides(graph).flatMap(({ source }) => picturesOf(source));
}
