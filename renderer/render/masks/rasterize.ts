import type { Mask } from '../../../src/core/model/effects';
import { matteFrameAt } from '../files/mattes';
import { expandedMatte } from './expandedMatte';
import { maskPointsAt } from './mask';

export type Canvas2D = OffscreenCanvasRenderingContext2D;

/** The drawing context of a new surface. */
export function canvas2D(width: number, height: number): Canvas2D {
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('2D canvas is unavailable');
  return context;
}

interface MaskTimes {
  /** Frames from the clip's start: places tracked masks. */
  clipTime: number;
  /** Seconds of the source media: picks the pictures of mattes. */
  sourceSeconds?: number;
  /** Pixels of this surface for each pixel of the full frame, by which feather and expansion are measured. */
  scale?: number;
}

const blur = (pixels: number) => (pixels > 0.5 ? `blur(${pixels / 2}px)` : 'none');

function traceShape(context: Canvas2D, { kind }: Mask, points: [number, number][]): void {
  context.beginPath();
  const [p, q = p] = points;
  if (kind === 'bezier') {
    points.forEach(([x, y], index) => (index ? context.lineTo(x, y) : context.moveTo(x, y)));
    context.closePath();
  } else if (p && q) {
    const [left, top] = [Math.min(p[0], q[0]), Math.min(p[1], q[1])];
    const [width, height] = [Math.abs(q[0] - p[0]), Math.abs(q[1] - p[1])];
    if (kind === 'rectangle') context.rect(left, top, width, height);
    else context.ellipse(
      left + width / 2, top + height / 2, Math.max(0.5, width / 2), Math.max(0.5, height / 2), 0, 0, 2 * Math.PI,
    );
  }
}

function drawShape(context: Canvas2D, mask: Mask, { clipTime, scale = 1 }: MaskTimes): void {
  const { width, height } = context.canvas;
  context.fillStyle = 'white';
  context.strokeStyle = 'white';
  context.lineJoin = 'round';
  context.filter = blur(mask.feather * scale);
  traceShape(context, mask, maskPointsAt(mask, clipTime).map(([x, y]) => [x * width, y * height]));
  const expansion = mask.expansion * scale;
  context.lineWidth = 2 * Math.abs(expansion);
  if (expansion < 0) {
    // Shape and erased edge are blurred as one, so that the edge leaves no seam.
    const shape = canvas2D(width, height);
    shape.lineWidth = context.lineWidth;
    shape.lineJoin = 'round';
    traceShape(shape, mask, maskPointsAt(mask, clipTime).map(([x, y]) => [x * width, y * height]));
    shape.fillStyle = 'white';
    shape.fill();
    shape.globalCompositeOperation = 'destination-out';
    shape.stroke();
    context.drawImage(shape.canvas, 0, 0);
    return;
  }
  context.fill();
  if (expansion > 0) context.stroke();
}

/** Answers whether the matte's picture was there. */
function drawMatte(context: Canvas2D, { matte, feather, expansion }: Mask, { sourceSeconds = 0, scale = 1 }: MaskTimes): boolean {
  const stored = matte && matteFrameAt(matte, sourceSeconds);
  if (!stored) return false;
  const coverage = expandedMatte(stored, matte.width, expansion * scale * matte.width / context.canvas.width);
  const pixels = new ImageData(matte.width, matte.height);
  pixels.data.fill(255);
  coverage.forEach((value, pixel) => { pixels.data[pixel * 4 + 3] = value; });
  const picture = canvas2D(matte.width, matte.height);
  picture.putImageData(pixels, 0, 0);
  context.filter = blur(feather * scale);
  context.drawImage(picture.canvas, 0, 0, context.canvas.width, context.canvas.height);
  return true;
}

/**
 * Draws the coverage of all masks of an effect, as white with alpha, in place of what was on the surface. Where masks
 * overlap their coverages add up.
 */
export function rasterizeMasks(context: Canvas2D, masks: readonly Mask[], times: MaskTimes): void {
  const { width, height } = context.canvas;
  context.save();
  context.resetTransform();
  context.clearRect(0, 0, width, height);
  context.globalCompositeOperation = 'lighter';
  for (const mask of masks) {
    const own = canvas2D(width, height);
    if (mask.kind !== 'matte') drawShape(own, mask, times);
    else if (!drawMatte(own, mask, times)) continue;
    if (mask.inverted) {
      own.filter = 'none';
      own.globalCompositeOperation = 'xor';
      own.fillStyle = 'white';
      own.fillRect(0, 0, width, height);
    }
    context.globalAlpha = Math.min(1, Math.max(0, mask.opacity / 100));
    context.drawImage(own.canvas, 0, 0);
  }
  context.restore();
}
