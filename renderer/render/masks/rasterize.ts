import type { Mask } from '../../../src/core/model/effects';
import type { Placement } from '../../model/frameGraph/placement';
import { inverted } from '../../model/frameGraph/placement';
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
  /** How the frame lies on this surface in which shapes have their points. Absent: it fills it. */
  carried?: Placement;
}

const blur = (pixels: number) => (pixels > 0.5 ? `blur(${pixels / 2}px)` : 'none');

/** What takes pixels of a frame to where it lies on a surface. */
function onSurface({ width, height }: Canvas2D['canvas'], placement: Placement): DOMMatrix2DInit {
  const { x, y } = inverted(placement);
  return { a: x[0], b: y[0] * height / width, c: x[1] * width / height, d: y[1], e: x[2] * width, f: y[2] * height };
}

function traceShape(context: Canvas2D, mask: Mask, { clipTime, carried }: MaskTimes): void {
  const { kind } = mask;
  const { width: across, height: down } = context.canvas;
  const points = maskPointsAt(mask, clipTime).map(([x, y]): [number, number] => [x * across, y * down]);
  context.beginPath();
  if (carried) context.setTransform(onSurface(context.canvas, carried));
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
  context.resetTransform();
}

function drawShape(context: Canvas2D, mask: Mask, times: MaskTimes): void {
  const { scale = 1 } = times;
  context.fillStyle = 'white';
  context.strokeStyle = 'white';
  context.lineJoin = 'round';
  context.filter = blur(mask.feather * scale);
  traceShape(context, mask, times);
  const expansion = mask.expansion * scale;
  context.lineWidth = 2 * Math.abs(expansion);
  if (expansion < 0) {
    // Shape and erased edge are blurred as one, so that the edge leaves no seam.
    const shape = canvas2D(context.canvas.width, context.canvas.height);
    shape.lineWidth = context.lineWidth;
    shape.lineJoin = 'round';
    traceShape(shape, mask, times);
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
