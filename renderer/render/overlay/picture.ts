/*
 * Paints a decoded picture over its layer's background, with its proportions kept and centred in
 * the layer's box. Size, place and rotation come from the draw item, scaled to the frame. Without
 * a decoded image nothing is drawn, the background included.
 */
import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import { titleScale } from '../../../src/core/model/titleScale';
import type { GraphicDrawItem } from '../../model/titles/layout';
import type { Context } from './canvas';
import { drawBackground, rotateAbout, withShadow } from './canvas';

/** Answers the picture of a file, if it is decoded. */
export type PictureProvider = (path: string) => DecodedFrame | undefined;

/** Draws a file's picture as large as fits its layer's box, in its own proportions. */
export function drawPictureLayer(
  context: Context, { appearance, rotation, opacity, ...item }: GraphicDrawItem, picture: DecodedFrame | undefined, frameWidth: number, frameHeight: number,
): void {
  if (!picture?.image) return;
  const scale = titleScale(frameWidth, frameHeight);
  const [width, height] = [item.width * frameWidth, item.height * frameHeight];
  // The smaller ratio is taken so that neither side leaves the box: a 400 × 200 picture in a 200 ×
  // 200 box gets 0.5 and becomes 200 × 100, with 50 pixels left above and below.
  const fit = Math.min(width / picture.width, height / picture.height);
  const [w, h] = [picture.width * fit, picture.height * fit];
  const box = { x: item.x * frameWidth + (width - w) / 2, y: item.y * frameHeight + (height - h) / 2, w, h };
  const { image } = picture;
  context.save();
  rotateAbout(context, box, rotation);
  context.globalAlpha = opacity;
  drawBackground(context, appearance, box, scale, opacity);
  context.imageSmoothingQuality = 'high';
  withShadow(context, appearance, scale, () => context.drawImage(image, box.x, box.y, w, h));
  context.restore();
}
