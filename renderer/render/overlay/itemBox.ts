import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import type { SeenTitle } from '../../model/titles/alignment';
import type { LayerBox } from '../../model/titles/layerBounds';
import { unionOf } from '../../model/titles/layerBounds';
import type { TitleInFrame } from '../../model/titles/layersInFrame';
import type { GraphicDrawItem, TitleUse } from '../../model/titles/layout';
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

/** Pixels of a frame's shorter side for which letters are measured: in small previews they are rounded. */
const MEASURED_SIDE = 1080;

/** Where one thing of a title is drawn, before it is rotated, in fractions of a frame of this shape. */
function drawnBox(item: GraphicDrawItem, frame: TitleInFrame['frame']): LayerBox {
  const scale = MEASURED_SIDE / Math.min(frame.width, frame.height);
  const [width, height] = [frame.width * scale, frame.height * scale];
  const { x, y, w, h } = itemBox(item, width, height);
  return { x: x / width, y: y / height, width: w / width, height: h / height };
}

/** What a title shows at a frame of its clip, back to front. What crawls goes as far as it is drawn long. */
export function drawnItems(graphic: Graphic, frame: number, duration: number, { frameSize = graphic, madeFor }: TitleUse = {}): GraphicDrawItem[] {
  return layoutGraphic(graphic, frame, duration, { madeFor, frameSize, boxOf: (item) => drawnBox(item, frameSize) });
}

/**
 * A title as it is drawn in a frame, unless told otherwise in its own, at a time by which its keyframes are read, while it doesn't
 * roll. A group is as large as what it holds.
 */
export function seenTitle(graphic: Graphic, time: number, frame: TitleInFrame['frame'] = graphic): SeenTitle {
  const boxOf = (layer: GraphicLayer): LayerBox => {
    const items = layoutGraphic({ ...graphic, roll: { ...graphic.roll, mode: 'none' }, layers: [{ ...layer, visible: true }] }, time, 1, { frameSize: frame });
    return items.length === 0 ? { x: 0.5, y: 0.5, width: 0, height: 0 } : unionOf(items.map((item) => drawnBox(item, frame)));
  };
  return { title: graphic, frame, time, boxOf };
}
