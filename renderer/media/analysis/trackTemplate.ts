import type { LumaFrame, MotionFrame } from './pictures';
import { cropFloat, halved } from './pictures';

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
/** A target of more pixels is looked for in smaller pictures first, as long as these show no less of it. */
const COARSE_PIXELS = 1024;
/** Pixels around the best place of a smaller picture at which the next larger one is compared. */
const NEAR = 2;
/** From this likeness on the template takes on a little of what was found. */
const SURE = 0.8;
const LEARNED = 0.15;

/** The first pixel of so many around a middle. */
const edgeOf = (middle: number, length: number): number => Math.round(middle - length / 2);

/** What a frame shows from any place on, between the pixels too. Beyond the frame its border repeats. */
function patchBetween(frame: LumaFrame, left: number, top: number, width: number, height: number): MotionFrame {
  const [x0, y0] = [Math.floor(left), Math.floor(top)];
  const [right, below] = [left - x0, top - y0];
  const { data: whole } = cropFloat(frame, x0, y0, width + 1, height + 1);
  const data = new Float32Array(width * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * (width + 1) + x;
      const under = at + width + 1;
      const upper = whole[at]! * (1 - right) + whole[at + 1]! * right;
      const lower = whole[under]! * (1 - right) + whole[under + 1]! * right;
      data[y * width + x] = upper * (1 - below) + lower * below;
    }
  }
  return { width, height, data };
}

/** Takes away the mean and brings the length to 1, in place: what is left tells nothing of brightness and contrast. */
export function unitNormalise(patch: Float32Array): Float32Array {
  let sum = 0;
  for (const value of patch) sum += value;
  const mean = sum / patch.length;
  let squares = 0;
  for (const value of patch) squares += (value - mean) ** 2;
  const length = Math.sqrt(squares) || 1;
  for (let i = 0; i < patch.length; i++) patch[i] = (patch[i]! - mean) / length;
  return patch;
}

/** How often a target can be halved and still be told from others. */
function halvings(width: number, height: number): number {
  const isLarge = width * height > COARSE_PIXELS && Math.min(width, height) >= 2 * SMALLEST;
  return isLarge ? 1 + halvings(width >> 1, height >> 1) : 0;
}

/** A picture and its smaller ones, each half as large as the one before. */
function pyramid(picture: MotionFrame, levels: number): MotionFrame[] {
  const pictures = [picture];
  while (pictures.length <= levels) pictures.push(halved(pictures.at(-1)!));
  return pictures;
}

function templatesOf(patch: MotionFrame, levels: number): MotionFrame[] {
  const templates = pyramid(patch, levels);
  for (const { data } of templates) unitNormalise(data);
  return templates;
}

/** Follows what a rectangle shows from frame to frame. Holds the last one. */
export class TemplateTracker {
  private readonly w: number;
  private readonly h: number;
  private readonly levels: number;
  /** What the target looks like, the largest picture first. */
  private templates: MotionFrame[];
  private x: number;
  private y: number;
  /** From the template's first pixel to the rectangle's middle. */
  private readonly offset: { x: number; y: number };
  private velocity = { x: 0, y: 0 };
  private last: { frame: LumaFrame; found: TrackedPoint };

  /** `searchScale`: how much larger than the rectangle the area is in which it is looked for. */
  constructor(first: LumaFrame, { x, y, w, h }: TrackedRectangle, private readonly searchScale = 1.6) {
    this.w = Math.max(SMALLEST, Math.round(w));
    this.h = Math.max(SMALLEST, Math.round(h));
    this.levels = halvings(this.w, this.h);
    [this.x, this.y] = [x, y];
    this.last = { frame: first, found: { x, y, confidence: 1 } };
    const [left, top] = [edgeOf(x, this.w), edgeOf(y, this.h)];
    this.offset = { x: x - left, y: y - top };
    this.templates = templatesOf(cropFloat(first, left, top, this.w, this.h), this.levels);
  }

  /**
   * Finds the target in the next frame. A film shows the pictures of a slower camera several times: they are looked at once, as
   * somebody who seems to stand still in between would be lost with the next step.
   */
  next(frame: LumaFrame): TrackedPoint {
    if (frame !== this.last.frame) this.last = { frame, found: this.find(frame) };
    return this.last.found;
  }

  /** Roughly in the smallest picture, and closer in each larger one. */
  private find(frame: LumaFrame): TrackedPoint {
    const { w, h, levels, velocity, offset } = this;
    // In pixels of the smallest picture.
    const reach = (side: number, speed: number) => Math.ceil((side * (this.searchScale - 1) / 2 + Math.abs(speed) + 4) / 2 ** levels);
    const [rx, ry] = [reach(w, velocity.x), reach(h, velocity.y)];
    const [marginX, marginY] = [(rx + NEAR) * 2 ** levels, (ry + NEAR) * 2 ** levels];
    // Whole pixels are compared, from where the movement so far would lead.
    const left = Math.round(this.x + velocity.x - offset.x) - marginX;
    const top = Math.round(this.y + velocity.y - offset.y) - marginY;
    const areas = pyramid(cropFloat(frame, left, top, w + 2 * marginX, h + 2 * marginY), levels);
    const scoreAt = (level: number): Score => (x, y) => likeness(areas[level]!, x, y, this.templates[level]!);
    let best = search(scoreAt(levels), { x: rx + NEAR, y: ry + NEAR }, rx, ry);
    for (let level = levels - 1; level >= 0; level--) best = search(scoreAt(level), { x: 2 * best.x, y: 2 * best.y }, NEAR, NEAR);

    const exact = scoreAt(0);
    const x = left + offset.x + best.x + peakOffset(exact(best.x - 1, best.y), best.score, exact(best.x + 1, best.y));
    const y = top + offset.y + best.y + peakOffset(exact(best.x, best.y - 1), best.score, exact(best.x, best.y + 1));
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
    const found = patchBetween(frame, this.x - this.offset.x, this.y - this.offset.y, this.w, this.h);
    const { data } = found;
    unitNormalise(data);
    const { data: known } = this.templates[0]!;
    for (let i = 0; i < data.length; i++) data[i] = (1 - LEARNED) * known[i]! + LEARNED * data[i]!;
    this.templates = templatesOf(found, this.levels);
  }
}

/** How much an area at a place resembles the template, -1 to 1, whatever brightness and contrast. */
function likeness(area: MotionFrame, left: number, top: number, { width, height, data: template }: MotionFrame): number {
  const { data } = area;
  let sum = 0;
  let squares = 0;
  let product = 0;
  let i = 0;
  for (let y = 0; y < height; y++) {
    const row = (top + y) * area.width + left;
    for (let at = row; at < row + width; at++) {
      const value = data[at]!;
      sum += value;
      squares += value * value;
      product += value * template[i++]!;
    }
  }
  // The template's own mean is 0, so the patch's doesn't count.
  return product / (Math.sqrt(Math.max(0, squares - sum * sum / i)) || 1);
}

type Score = (x: number, y: number) => number;

/** Likeness that a place loses for each pixel of distance: along a wall that is alike everywhere the nearest wins. */
const FAR = 1e-5;

/** The best of the places around a first one. */
function search(score: Score, around: { x: number; y: number }, rx: number, ry: number) {
  let best = { ...around, score: -2 };
  let highest = -Infinity;
  for (let y = around.y - ry; y <= around.y + ry; y++) {
    for (let x = around.x - rx; x <= around.x + rx; x++) {
      const found = score(x, y);
      const worth = found - FAR * (Math.abs(x - around.x) + Math.abs(y - around.y));
      if (worth <= highest) continue;
      highest = worth;
      best = { x, y, score: found };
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
