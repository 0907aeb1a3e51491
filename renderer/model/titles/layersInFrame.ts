import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import { isTextKind } from './graphic';
import { layerBounds } from './layerBounds';
import { drawnLayers } from './layerTree';
import { layerValueAt, moveLayer, setLayerValue } from './layerValues';
import { pinnedBox, pinnedPace } from './responsive';

/** A title in a frame that may have another shape. Places and movements are fractions of that frame. */
export interface TitleInFrame {
  title: Pick<Graphic, 'width' | 'height'>;
  frame: Pick<Graphic, 'width' | 'height'>;
  /** By which keyframes are read. */
  time: number;
}

type Point = readonly [x: number, y: number];

function anchorInFrame(layer: GraphicLayer, { title, frame, time }: TitleInFrame): Point {
  const shown = { ...layer, position: layerValueAt(layer, 'position', time), scale: layerValueAt(layer, 'scale', time) };
  const box = pinnedBox(layerBounds(shown, title), layer.responsive, title, frame, isTextKind(layer.kind));
  return [box.x + box.width * layer.anchor[0], box.y + box.height * layer.anchor[1]];
}

/** Moves a layer, or all that a group holds. */
export function moveInFrame(layer: GraphicLayer, [dx, dy]: Point, { title, frame, time }: TitleInFrame): void {
  for (const each of drawnLayers([layer])) {
    const [x, y] = pinnedPace(each.responsive, title, frame);
    moveLayer(each, dx / x, dy / y, time);
  }
}

/** Makes a layer larger or smaller around a place. */
export function scaleInFrame(layer: GraphicLayer, factor: number, [x, y]: Point, shown: TitleInFrame): void {
  const [fromX, fromY] = anchorInFrame(layer, shown);
  const [scaleX, scaleY] = layerValueAt(layer, 'scale', shown.time);
  setLayerValue(layer, 'scale', [scaleX * factor, scaleY * factor], shown.time);
  const [nowX, nowY] = anchorInFrame(layer, shown);
  moveInFrame(layer, [x + (fromX - x) * factor - nowX, y + (fromY - y) * factor - nowY], shown);
}
