import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import type { LayerBox } from './layerBounds';
import { unionOf } from './layerBounds';
import type { TitleInFrame } from './layersInFrame';
import { moveInFrame } from './layersInFrame';
import { findLayer } from './layerTree';

export type LayerEdge = 'left' | 'center-h' | 'right' | 'top' | 'center-v' | 'bottom';

/** A title as it is seen at a moment. */
export interface SeenTitle extends TitleInFrame {
  /** Where a layer is drawn, in fractions of the frame. */
  boxOf: (layer: GraphicLayer) => LayerBox;
}

interface SeenLayer {
  layer: GraphicLayer;
  box: LayerBox;
}

const layersOf = (graphic: Graphic, ids: readonly string[], { boxOf }: SeenTitle): SeenLayer[] =>
  ids.flatMap((id) => findLayer(graphic, id) ?? []).map((layer) => ({ layer, box: boxOf(layer) }));

/** How far along the target the layer's box goes: 0 puts start on start, 1 end on end. */
const PLACES: Record<LayerEdge, [axis: 'x' | 'y', place: number]> = {
  left: ['x', 0], 'center-h': ['x', 0.5], right: ['x', 1], top: ['y', 0], 'center-v': ['y', 0.5], bottom: ['y', 1],
};

const lengthOf = (box: LayerBox, axis: 'x' | 'y'): number => (axis === 'x' ? box.width : box.height);

const move = ({ layer }: SeenLayer, axis: 'x' | 'y', by: number, seen: SeenTitle): void =>
  moveInFrame(layer, axis === 'x' ? [by, 0] : [0, by], seen);

export function alignLayers(
  graphic: Graphic, ids: readonly string[], edge: LayerEdge, seen: SeenTitle, relativeTo: 'frame' | 'selection' = 'frame',
): void {
  const layers = layersOf(graphic, ids, seen);
  if (layers.length === 0) return;
  const target = relativeTo === 'frame' ? { x: 0, y: 0, width: 1, height: 1 } : unionOf(layers.map(({ box }) => box));
  const [axis, place] = PLACES[edge];
  for (const each of layers) {
    const room = lengthOf(target, axis) - lengthOf(each.box, axis);
    move(each, axis, target[axis] + room * place - each.box[axis], seen);
  }
}

/** Spaces the middles of the layers evenly between the first and the last. */
export function distributeLayers(graphic: Graphic, ids: readonly string[], along: 'horizontal' | 'vertical', seen: SeenTitle): void {
  const axis = along === 'horizontal' ? 'x' : 'y';
  const middle = ({ box }: SeenLayer) => box[axis] + lengthOf(box, axis) / 2;
  const layers = layersOf(graphic, ids, seen).sort((a, b) => middle(a) - middle(b));
  if (layers.length < 3) return;
  const first = middle(layers[0]!);
  const step = (middle(layers.at(-1)!) - first) / (layers.length - 1);
  layers.forEach((each, rank) => move(each, axis, first + step * rank - middle(each), seen));
}
