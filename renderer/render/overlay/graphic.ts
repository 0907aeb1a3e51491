import type { Graphic } from '../../../src/core/model/graphics';
import type { GraphicDrawItem } from '../../model/titles/layout';
import type { Context } from './canvas';
import { surfaceLike } from './canvas';
import { drawnItems } from './itemBox';
import type { PictureProvider } from './picture';
import { drawPictureLayer } from './picture';
import { drawShapeLayer } from './shape';
import { drawTextLayer } from './text';

/** Draws a graphic as it stands at a frame of its clip, which is `duration` frames long. */
export function drawGraphic(
  context: Context, graphic: Graphic, frame: number, duration: number, width: number, height: number,
): void {
  drawItems(context, drawnItems(graphic, frame, duration), width, height);
}

/** Draws what a laid-out graphic shows, back to front. Below the first layer that masks, only its shape is seen. */
export function drawItems(
  context: Context, items: readonly GraphicDrawItem[], width: number, height: number, pictureOf: PictureProvider = () => undefined,
): void {
  const at = items.findIndex((item) => item.appearance.maskWithText);
  const mask = items[at];
  const drawAll = (onto: Context, some: readonly GraphicDrawItem[]) => {
    for (const item of some) drawLayerItem(onto, item, width, height, pictureOf);
  };
  if (!mask || at === 0) {
    drawAll(context, items);
    return;
  }
  // The mask may be drawn in many strokes, so it is finished before it cuts.
  const shape = surfaceLike(context);
  drawLayerItem(shape, { ...mask, opacity: 1 }, width, height, pictureOf);
  const masked = surfaceLike(context);
  drawAll(masked, items.slice(0, at));
  masked.globalCompositeOperation = mask.appearance.maskInvert ? 'destination-out' : 'destination-in';
  drawSurface(masked, shape.canvas);
  drawSurface(context, masked.canvas, mask.opacity);
  drawAll(context, items.slice(at + 1));
}

function drawSurface(context: Context, surface: OffscreenCanvas, opacity = 1): void {
  context.save();
  context.resetTransform();
  context.globalAlpha = opacity;
  context.drawImage(surface, 0, 0);
  context.restore();
}

/** Whether parts of a layer lie over each other. */
const hasParts = ({ appearance: { strokes, backgroundEnabled, shadowEnabled } }: GraphicDrawItem) =>
  backgroundEnabled || shadowEnabled || strokes.some(({ enabled }) => enabled);

/** Clips on a title have no picture here. */
function drawLayerItem(context: Context, item: GraphicDrawItem, width: number, height: number, pictureOf: PictureProvider): void {
  if (item.opacity < 1 && hasParts(item)) {
    // It fades as a whole: white letters would turn grey over their own black outline.
    if (item.opacity <= 0) return;
    const whole = surfaceLike(context);
    drawLayerItem(whole, { ...item, opacity: 1 }, width, height, pictureOf);
    drawSurface(context, whole.canvas, item.opacity);
    return;
  }
  if (item.kind === 'text') drawTextLayer(context, item, width, height);
  else if (item.kind === 'image') drawPictureLayer(context, item, pictureOf(item.filePath ?? ''), width, height);
  else if (item.kind !== 'clip') drawShapeLayer(context, item, width, height);
}
