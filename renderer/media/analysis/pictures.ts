/** In pixels. */
export interface PictureSize {
  width: number;
  height: number;
}

/** One value a pixel, rows from the top. */
export interface Picture<Values extends Uint8Array | Float32Array = Uint8Array | Float32Array> extends PictureSize {
  data: Values;
}

/** Brightness in whole steps, 0 to 255. */
export type LumaFrame = Picture<Uint8Array>;

/** Brightness against the picture's mean, slightly smoothed so that it changes evenly between pixels. */
export type MotionFrame = Picture<Float32Array>;

/** Brightness as it was read, 0 to 255. */
export type Brightness = Picture<Float32Array>;

/** Shares of red, green and blue in brightness; together 256. */
const [RED, GREEN, BLUE] = [54, 183, 19];

/** The brightness of 8-bit RGBA pixels. */
export function brightnessOf(rgba: ArrayLike<number>, width: number, height: number): Brightness {
  const data = new Float32Array(width * height);
  for (let i = 0, at = 0; i < data.length; i++, at += 4) {
    data[i] = (RED * rgba[at]! + GREEN * rgba[at + 1]! + BLUE * rgba[at + 2]!) / 256;
  }
  return { width, height, data };
}

export const lumaFrame = ({ width, height, data }: Brightness): LumaFrame => ({ width, height, data: new Uint8Array(data) });

/** What movement is measured on. Where old film or lamps flicker, all pixels change, and nothing moves. */
export function motionFrame({ width, height, data }: Brightness): MotionFrame {
  const soft = smoothed(smoothed(data, width, height, 1, width), height, width, width, 1);
  const mean = soft.reduce((sum, value) => sum + value, 0) / soft.length;
  return { width, height, data: soft.map((value) => value - mean) };
}

/** Averages each value with its neighbours along lines of `length` values, `step` apart. Lines begin `next` apart. */
function smoothed(values: Float32Array, length: number, lines: number, step: number, next: number): Float32Array {
  const result = new Float32Array(values.length);
  for (let line = 0; line < lines; line++) {
    const first = line * next;
    const last = first + (length - 1) * step;
    for (let at = first; at <= last; at += step) {
      const before = values[Math.max(first, at - step)]!;
      const after = values[Math.min(last, at + step)]!;
      result[at] = (before + 2 * values[at]! + after) / 4;
    }
  }
  return result;
}

const within = (value: number, length: number): number => Math.max(0, Math.min(length - 1, value));

/** The value at a whole pixel; outside the picture that of the nearest one inside. */
export const pixelAt = ({ width, height, data }: Picture, x: number, y: number): number =>
  data[within(y, height) * width + within(x, width)]!;

/** The value between four pixels; undefined outside. */
export function valueBetween({ width, height, data }: Picture, x: number, y: number): number | undefined {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  if (left < 0 || top < 0 || left >= width - 1 || top >= height - 1) return undefined;
  const at = top * width + left;
  const above = data[at]! + (x - left) * (data[at + 1]! - data[at]!);
  const below = data[at + width]! + (x - left) * (data[at + width + 1]! - data[at + width]!);
  return above + (y - top) * (below - above);
}

/** A part of a picture. What lies outside repeats its edge. */
export function cropFloat(picture: Picture, x: number, y: number, width: number, height: number): MotionFrame {
  const data = new Float32Array(width * height);
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) data[row * width + column] = pixelAt(picture, x + column, y + row);
  }
  return { width, height, data };
}

/** The picture at half its size. */
export function halved({ width, height, data }: MotionFrame): MotionFrame {
  const [w, h] = [width >> 1, height >> 1];
  const result = new Float32Array(w * h);
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const at = 2 * y * width + 2 * x;
      result[y * w + x] = (data[at]! + data[at + 1]! + data[at + width]! + data[at + width + 1]!) / 4;
    }
  }
  return { width: w, height: h, data: result };
}

/**
 * How much `a` differs on average from `b` moved back by (dx, dy) whole pixels, looking at every `step`-th pixel that
 * is at least `margin` away from the edges. Infinite when there is none.
 */
export function meanAbsDiff(a: Picture, b: Picture, dx: number, dy: number, step: number, margin: number): number {
  let sum = 0;
  let count = 0;
  for (let y = margin; y < a.height - margin; y += step) {
    const rowA = y * a.width;
    const rowB = within(y + dy, b.height) * b.width;
    for (let x = margin; x < a.width - margin; x += step) {
      sum += Math.abs(a.data[rowA + x]! - b.data[rowB + within(x + dx, b.width)]!);
      count++;
    }
  }
  return count ? sum / count : Infinity;
}
