import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import { findLayer } from './layerTree';
import { layerBounds, unionOf } from './layerBounds';

export type LayerEdge = 'left' | 'center-h' | 'right' | 'top' | 'center-v' | 'bottom';

const layersOf = (graphic: Graphic, ids: readonly string[]): GraphicLayer[] =>
  ids.flatMap((id) => findLayer(graphic, id) ?? []);

/** How far along the target the layer's box goes: 0 puts start on start, 1 end on end. */
const PLACES: Record<LayerEdge, [axis: 0 | 1, place: number]> = {
  left: [0, 0], 'center-h': [0, 0.5], right: [0, 1], top: [1, 0], 'center-v': [1, 0.5], bottom: [1, 1],
};

export function alignLayers(
  graphic: Graphic, ids: readonly string[], edge: LayerEdge, relativeTo: 'frame' | 'selection' = 'frame',
): void {
  const layers = layersOf(graphic, ids);
  if (layers.length === 0) return;
  const boxes = layers.map((layer) => layerBounds(layer, graphic));
  const target = relativeTo === 'frame' ? { x: 0, y: 0, width: 1, height: 1 } : unionOf(boxes);
  const [axis, place] = PLACES[edge];
  const [from, length] = axis === 0 ? [target.x, target.width] : [target.y, target.height];
  layers.forEach((layer, i) => {
    const own = axis === 0 ? boxes[i]!.width : boxes[i]!.height;
    layer.position[axis] = from + length * place + own * (layer.anchor[axis] - place);
  });
}

/** Spaces the layers' anchor points evenly between the first and the last. */
export function distributeLayers(graphic: Graphic, ids: readonly string[], axis: 'horizontal' | 'vertical'): void {
  const along = axis === 'horizontal' ? 0 : 1;
  const layers = layersOf(graphic, ids).sort((a, b) => a.position[along] - b.position[along]);
  if (layers.length < 3) return;
  const first = layers[0]!.position[along];
  const step = (layers.at(-1)!.position[along] - first) / (layers.length - 1);
  layers.forEach((layer, rank) => { layer.position[along] = first + step * rank; });
}
