import type { Size } from '../../model/frameGraph/placement';
import { usedMemory } from './memory';

/** 0 to 1 each. Colours are not multiplied by alpha. */
export type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

/** A picture in floats: red, green, blue and alpha of each pixel, rows from the top. Drawing may pass 0 and 1. */
export interface Raster extends Size {
  data: Float32Array;
}

/** Fractions of the picture from its top left. Pixels lie at their centres, as in shaders. */
export type Place = readonly [u: number, v: number];

/** Room for as many values, which have yet to be set. */
const valuesFor = (count: number) => new Float32Array(usedMemory(count * Float32Array.BYTES_PER_ELEMENT));

export function makeRaster(width: number, height: number, fill: Rgba = [0, 0, 0, 0]): Raster {
  const data = valuesFor(width * height * 4).fill(0);
  fill.forEach((value, k) => {
    if (value !== 0) for (let at = k; at < data.length; at += 4) data[at] = value;
  });
  return { width, height, data };
}

export function copyOf({ width, height, data }: Raster): Raster {
  const copy = valuesFor(data.length);
  copy.set(data);
  return { width, height, data: copy };
}

export function rasterToRgba8({ data }: Raster): Uint8ClampedArray<ArrayBuffer> {
  const bytes = new Uint8ClampedArray(data.length);
  for (let at = 0; at < data.length; at++) bytes[at] = Math.floor(data[at]! * 255 + 0.5);
  return bytes;
}

/** Wherever pixels pass by, one division takes as long as ten multiplications. */
export const BYTE = 1 / 255;

export function rgba8ToRaster(bytes: Uint8Array | Uint8ClampedArray, width: number, height: number): Raster {
  const data = valuesFor(bytes.length);
  for (let at = 0; at < data.length; at++) data[at] = bytes[at]! * BYTE;
  return { width, height, data };
}

/** Makes a pixel from the one at its place. `at`: where its red stands in the picture's data. */
type PixelChange =
  (red: number, green: number, blue: number, alpha: number, u: number, v: number, at: number) => Rgba;

export function mapPixels({ width, height, data }: Raster, change: PixelChange): Raster {
  const result = valuesFor(data.length);
  const [stepX, stepY] = [1 / width, 1 / height];
  for (let y = 0, at = 0; y < height; y++) {
    const v = (y + 0.5) * stepY;
    for (let x = 0; x < width; x++, at += 4) {
      const pixel = change(data[at]!, data[at + 1]!, data[at + 2]!, data[at + 3]!, (x + 0.5) * stepX, v, at);
      result[at] = pixel[0];
      result[at + 1] = pixel[1];
      result[at + 2] = pixel[2];
      result[at + 3] = pixel[3];
    }
  }
  return { width, height, data: result };
}

/** The colour at a place, mixed from the pixels around it. Transparent outside the picture. */
export function bilinearSample({ width, height, data }: Raster, u: number, v: number): Rgba {
  if (!(u >= 0 && u <= 1 && v >= 0 && v <= 1)) return [0, 0, 0, 0];
  const x = Math.min(width - 1, Math.max(0, u * width - 0.5));
  const y = Math.min(height - 1, Math.max(0, v * height - 0.5));
  const left = Math.floor(x);
  const top = Math.floor(y);
  const across = x - left;
  const down = y - top;
  const at = (top * width + left) * 4;
  const right = left + 1 < width ? 4 : 0;
  const below = top + 1 < height ? width * 4 : 0;
  const channel = (k: number) => {
    const upper = data[at + k]! * (1 - across) + data[at + right + k]! * across;
    const lower = data[at + below + k]! * (1 - across) + data[at + below + right + k]! * across;
    return upper * (1 - down) + lower * down;
  };
  return [channel(0), channel(1), channel(2), channel(3)];
}

/** A new picture that shows at each place what the old one has elsewhere. Without a place it is transparent. */
export const warpRaster = (raster: Raster, placeFor: (u: number, v: number) => Place | undefined): Raster =>
  mapPixels(raster, (_red, _green, _blue, _alpha, u, v) => {
    const place = placeFor(u, v);
    return place ? bilinearSample(raster, place[0], place[1]) : [0, 0, 0, 0];
  });

