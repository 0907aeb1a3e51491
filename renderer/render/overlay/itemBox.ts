import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import type { SeenTitle } from '../../model/titles/alignment';
import type { LayerBox } from '../../model/titles/layerBounds';
import { unionOf } from '../../model/titles/layerBounds';
import type { TitleInFrame } from '../../model/titles/layersInFrame';
import type { GraphicDrawItem } from '../../model/titles/layout';
import { layoutGraphic } from '../../model/titles/layout';
import type { Box } from './canvas';
import { prepareCanvas } from './canvas';
import { measureTextLayer } from './text';

let scratch: OffscreenCanvas | undefined;

/** Where one thing of a title is drawn on a picture of this size, in its pixels, before it is rotated. */
export function itemBox(item: GraphicDrawItem, width: number, height: number): Box {
  if (item.kind === 'text' && item.textStyle) {
    const { x, y, w, h } = measureTextLayer(prepareCanvas(scratch ??= new OffscreenCanvas(1, 1), 1, 1), item, width, height);
    return { x, y, w, h };
  }
  return { x: item.x * width, y: item.y * height, w: item.width * width, h: item.height * height };
}

/**
 * A title as it is drawn in a frame, unless told otherwise in its own, at a time by which its keyframes are read, while it doesn't
 * roll. A group is as large as what it holds.
 */
export function seenTitle(graphic: Graphic, time: number, frame: TitleInFrame['frame'] = graphic): SeenTitle {
  const { width, height } = frame;
  const boxOf = (layer: GraphicLayer): LayerBox => {
    const items = layoutGraphic({ ...graphic, roll: { ...graphic.roll, mode: 'none' }, layers: [{ ...layer, visible: true }] }, time, 1, { frameSize: frame });
    const boxes = items.map((item) => itemBox(item, width, height));
    return boxes.length === 0
      ? { x: 0.5, y: 0.5, width: 0, height: 0 }
      : unionOf(boxes.map(({ x, y, w, h }) => ({ x: x / width, y: y / height, width: w / width, height: h / height })));
  };
  return { title: graphic, frame, time, boxOf };
}
