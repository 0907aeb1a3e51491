import type { FrameGraph } from '../../../src/core/model/frameGraph';

/**
 * What is seen of a frame, as text: with the same pictures, two frames of the same text look the same. Nothing for a frame with
 * effects, titles or captions, which depend on more of the film.
 */
export function plainLook({ width, height, layers, captions }: FrameGraph): string | undefined {
  const isPlain = captions.length === 0 && layers.every(({ source, effects, adjustments, transition, matteTrackId }) => (
    !transition && !matteTrackId && effects.length + adjustments.length === 0 && !source.generator && !source.nested
  ));
  const seen = layers.map(({ source, opacity, blendMode, placement, enabled }) => [source, opacity, blendMode, placement, enabled]);
  return isPlain ? JSON.stringify([width, height, seen]) : undefined;
}
