import type { LumaFrame } from './pictures';
import { pixelAt } from './pictures';

/** In pixels of the frame; x and y are the middle. */
export interface TrackedRectangle {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface TrackedPoint {
  /** The rectangle's middle in pixels of the frame. */
  x: number;
  y: number;
  /** 0 to 1. Below {@link LOST} the target is lost. */
  confidence: number;
}

export const LOST = 0.4;
const SMALLEST = 8;
/** Steps of the coarse search in the shorter direction. */
const COARSE_STEPS = 24;
/** A larger patch is compared at about so many of its pixels in the coarse search. */
const COARSE_PIXELS = 4096;
/** From this likeness on the template takes on a little of what was found. */
const SURE = 0.8;
const LEARNED = 0.15;

/** The first pixel of so many around a middle. */
const edgeOf = (middle: number, length: number): number => Math.round(middle - length / 2);

/** Values of the rectangle around a middle; outside the frame the border repeats. */
export function patchAt(frame: LumaFrame, cx: number, cy: number, w: number, h: number): Float32Array {
  const [left, top] = [edgeOf(cx, w), edgeOf(cy, h)];
  const patch = new Float32Array(w * h);
  for (let y = 0; y < h; y++) for (let x = 0; x < w; x++) patch[y * w + x] = pixelAt(frame, left + x, top + y);
  return patch;
}

/** The same from any place on, between the pixels too. */
function patchBetween(frame: LumaFrame, left: number, top: number, w: number, h: number): Float32Array {
  const [x0, y0] = [Math.floor(left), Math.floor(top)];
  const [right, below] = [left - x0, top - y0];
  const patch = new Float32Array(w * h);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const row = (down: number) => pixelAt(frame, x0 + x, y0 + y + down) * (1 - right) + pixelAt(frame, x0 + x + 1, y0 + y + down) * right;
      patch[y * w + x] = row(0) * (1 - below) + row(1) * below;
    }
  }
  return patch;
}

/** Takes away the mean and brings the length to 1, in place: what is left tells nothing of brightness and contrast. */
export function unitNormalise(patch: Float32Array): Float32Array {
  const mean = patch.reduce((sum, value) => sum + value, 0) / patch.length;
  let squares = 0;
  for (const value of patch) squares += (value - mean) ** 2;
  const length = Math.sqrt(squares) || 1;
  for (let i = 0; i < patch.length; i++) patch[i] = (patch[i]! - mean) / length;
  return patch;
}

/** The values that a coarse comparison looks at, as a template of its own. */
interface Sparse {
  template: Float32Array;
  /** Pixels from one value to the next, in both directions. */
  step: number;
}

function sparseOf(template: Float32Array, w: number, h: number): Sparse {
  const step = Math.max(1, Math.round(Math.sqrt(w * h / COARSE_PIXELS)));
  if (step === 1) return { template, step };
  const values: number[] = [];
  for (let y = 0; y < h; y += step) for (let x = 0; x < w; x += step) values.push(template[y * w + x]!);
  return { template: unitNormalise(Float32Array.from(values)), step };
}

/** Follows what a rectangle shows from frame to frame. Holds no frames. */
export class TemplateTracker {
  private readonly w: number;
  private readonly h: number;
  private template: Float32Array;
  private sparse: Sparse;
  private x: number;
  private y: number;
  /** From the template's first pixel to the rectangle's middle. */
  private readonly offset: { x: number; y: number };
  private velocity = { x: 0, y: 0 };
  /** Where the columns lie that are compared, in the frame. */
  private readonly columns: Int32Array;

  /** `searchScale`: how much larger than the rectangle the area is in which it is looked for. */
  constructor(first: LumaFrame, { x, y, w, h }: TrackedRectangle, private readonly searchScale = 1.6) {
    this.w = Math.max(SMALLEST, Math.round(w));
    this.h = Math.max(SMALLEST, Math.round(h));
    this.columns = new Int32Array(this.w);
    [this.x, this.y] = [x, y];
    this.offset = { x: x - edgeOf(x, this.w), y: y - edgeOf(y, this.h) };
    this.template = unitNormalise(patchAt(first, x, y, this.w, this.h));
    this.sparse = sparseOf(this.template, this.w, this.h);
  }

  /** Finds the target in the next frame. */
  next(frame: LumaFrame): TrackedPoint {
    const { w, h, velocity } = this;
    const reach = (side: number, speed: number) => Math.round(side * (this.searchScale - 1) / 2 + Math.abs(speed) + 4);
    const [rx, ry] = [reach(w, velocity.x), reach(h, velocity.y)];
    // Whole pixels are compared, from where the movement so far would lead.
    const left = Math.round(this.x + velocity.x - this.offset.x);
    const top = Math.round(this.y + velocity.y - this.offset.y);
    const score = ({ template, step }: Sparse) => (dx: number, dy: number) =>
      this.likeness(frame, left + dx, top + dy, template, step);
    const exact = score({ template: this.template, step: 1 });
    const step = Math.max(1, Math.round(Math.min(rx, ry) / COARSE_STEPS));
    const isWhole = this.sparse.step === 1;
    let best = search(isWhole ? exact : score(this.sparse), { dx: 0, dy: 0 }, rx, ry, step);
    if (step > 1 || !isWhole) best = search(exact, best, step, step, 1);

    const { dx, dy } = best;
    const x = left + this.offset.x + dx + peakOffset(exact(dx - 1, dy), best.score, exact(dx + 1, dy));
    const y = top + this.offset.y + dy + peakOffset(exact(dx, dy - 1), best.score, exact(dx, dy + 1));
    // Beyond the frame its border would be taken for the target.
    const isInFrame = x >= 0 && y >= 0 && x <= frame.width && y <= frame.height;
    const confidence = isInFrame ? Math.max(0, best.score) : 0;
    this.velocity = { x: (x - this.x) * 0.7 + velocity.x * 0.3, y: (y - this.y) * 0.7 + velocity.y * 0.3 };
    [this.x, this.y] = [x, y];
    if (confidence > SURE) this.learn(frame);
    return { x, y, confidence };
  }

  /** The template takes on some of what the target looks like now, read between the pixels: else it would drift off. */
  private learn(frame: LumaFrame): void {
    const found = unitNormalise(patchBetween(frame, this.x - this.offset.x, this.y - this.offset.y, this.w, this.h));
    this.template = unitNormalise(this.template.map((value, i) => (1 - LEARNED) * value + LEARNED * found[i]!));
    this.sparse = sparseOf(this.template, this.w, this.h);
  }

  /** How much the frame at a place resembles the template, -1 to 1, whatever brightness and contrast. */
  private likeness(frame: LumaFrame, left: number, top: number, template: Float32Array, step: number): number {
    const { width, height, data } = frame;
    const { columns } = this;
    const across = Math.ceil(this.w / step);
    for (let x = 0; x < across; x++) columns[x] = Math.max(0, Math.min(width - 1, left + x * step));
    let sum = 0;
    let squares = 0;
    let product = 0;
    let i = 0;
    for (let y = 0; y < this.h; y += step) {
      const row = Math.max(0, Math.min(height - 1, top + y)) * width;
      for (let x = 0; x < across; x++) {
        const value = data[row + columns[x]!]!;
        sum += value;
        squares += value * value;
        product += value * template[i++]!;
      }
    }
    // The template's own mean is 0, so the patch's doesn't count.
    return product / (Math.sqrt(Math.max(0, squares - sum * sum / i)) || 1);
  }
}

type Score = (dx: number, dy: number) => number;

/** Likeness that a place loses for each pixel of distance: along a wall that is alike everywhere the nearest wins. */
const FAR = 1e-5;

/** The best of the places around a first one, `step` apart. */
function search(score: Score, around: { dx: number; dy: number }, rx: number, ry: number, step: number) {
  let best = { ...around, score: -2 };
  let highest = -Infinity;
  for (let dy = around.dy - ry; dy <= around.dy + ry; dy += step) {
    for (let dx = around.dx - rx; dx <= around.dx + rx; dx += step) {
      const found = score(dx, dy);
      const worth = found - FAR * (Math.abs(dx - around.dx) + Math.abs(dy - around.dy));
      if (worth <= highest) continue;
      highest = worth;
      best = { dx, dy, score: found };
    }
  }
  return best;
}

/** How far the top of the parabola through three neighbouring values lies from the middle one. */
function peakOffset(before: number, top: number, after: number): number {
  const offset = (before - after) / (2 * (before - 2 * top + after || 1));
  return Math.abs(offset) < 1 ? offset : 0;
}

/** Follows what a rectangle of the first frame shows through all frames, which may come one by one. */
export function trackTemplate(
  frames: Iterable<LumaFrame>, rectangle: TrackedRectangle, searchScale?: number,
): TrackedPoint[] {
  let tracker: TemplateTracker | undefined;
  return Array.from(frames, (frame) => {
    if (tracker) return tracker.next(frame);
    tracker = new TemplateTracker(frame, rectangle, searchScale);
    return { x: rectangle.x, y: rectangle.y, confidence: 1 };
  });
}
