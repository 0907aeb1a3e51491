import { clamp01 } from '../../../src/core/color/shaderMath';
import type { Placement, Size } from '../placement';
import { boundsInFrame, coversFrame, density, fillsFrame, openWindow, samplesASide, within } from '../placement';
import type { Raster } from './raster';
import { makeRaster, rasterToRgba8, rgba8ToRaster } from './raster';

/** A picture's own pixels: red, green, blue and alpha in bytes, rows from the top, not multiplied by alpha. */
export interface Pixels extends Size {
  data: Uint8Array | Uint8ClampedArray;
  /** Present when the picture is stored turned. */
  placement?: Placement;
}

export interface DrawnPixels extends Size {
  data: Uint8ClampedArray<ArrayBuffer>;
}

export const pixelsOf = (raster: Raster): DrawnPixels => ({ ...raster, data: rasterToRgba8(raster) });

/**
 * Adds what a picture shows at a place, in pixels, to a sum of red, green, blue and alpha. Colours count by their alpha,
 * both in bytes.
 */
function addSample(sum: Float64Array, { data, width, height }: Pixels, x: number, y: number): void {
  const px = Math.min(width - 1, Math.max(0, x - 0.5));
  const py = Math.min(height - 1, Math.max(0, y - 0.5));
  // Whole numbers, so that the places in the data are reckoned fast.
  const column = px | 0;
  const row = py | 0;
  const across = px - column;
  const down = py - row;
  const a = (row * width + column) * 4;
  const b = column + 1 < width ? a + 4 : a;
  const below = row + 1 < height ? width * 4 : 0;
  const c = a + below;
  const d = b + below;
  const wa = (1 - across) * (1 - down) * data[a + 3]!;
  const wb = across * (1 - down) * data[b + 3]!;
  const wc = (1 - across) * down * data[c + 3]!;
  const wd = across * down * data[d + 3]!;
  sum[0]! += wa * data[a]! + wb * data[b]! + wc * data[c]! + wd * data[d]!;
  sum[1]! += wa * data[a + 1]! + wb * data[b + 1]! + wc * data[c + 1]! + wd * data[d + 1]!;
  sum[2]! += wa * data[a + 2]! + wb * data[b + 2]! + wc * data[c + 2]! + wd * data[d + 2]!;
  sum[3]! += wa + wb + wc + wd;
}

/** How much of the pixel at a place in the picture the picture covers: its edges are a pixel of the frame wide. */
function coverage(placement: Placement, picture: Size, frame: Size): (x: number, y: number) => number {
  if (coversFrame(placement)) return () => 1;
  const [left, top, right, bottom] = openWindow(placement);
  const [across, down] = density(placement, picture, frame);
  const [width, height] = [picture.width / across, picture.height / down];
  return (x, y) => clamp01((x - left) * width + 0.5) * clamp01((right - x) * width + 0.5)
    * clamp01((y - top) * height + 0.5) * clamp01((bottom - y) * height + 0.5);
}

/** A frame with a picture in its place, sampled as the compositor samples it. The rest is transparent. */
export function laid(picture: Pixels, place: Placement, frame: Size): Raster {
  const { width, height } = picture;
  const placement = picture.placement ? within(place, picture.placement) : place;
  const covered = coverage(placement, picture, frame);
  if (width === frame.width && height === frame.height && fillsFrame(placement) && coversFrame(placement)) {
    return rgba8ToRaster(picture.data, width, height);
  }

  const result = makeRaster(frame.width, frame.height);
  const { data } = result;
  const { x: [xAcross, xDown, xStart], y: [yAcross, yDown, yStart] } = placement;
  const [stepAcross, stepDown] = [1 / frame.width, 1 / frame.height];
  const [left, top, right, bottom] = boundsInFrame(placement, frame);
  const side = samplesASide(placement, picture, frame);
  const samples = side * side;
  // From the middle of a pixel to its samples, in the picture.
  const [xOffsets, yOffsets] = [[xAcross, xDown], [yAcross, yDown]].map(([across = 0, down = 0]) =>
    Float64Array.from({ length: samples }, (_, at) => {
      const [i, j] = [at % side, Math.floor(at / side)].map((place) => (place + 0.5) / side - 0.5) as [number, number];
      return across * i * stepAcross + down * j * stepDown;
    })) as [Float64Array, Float64Array];
  // The alpha of a pixel whose samples are all opaque, by their sum.
  const share = 1 / (255 * samples);
  const sum = new Float64Array(4);
  for (let row = top; row < bottom; row++) {
    for (let column = left; column < right; column++) {
      const u = (column + 0.5) * stepAcross;
      const v = (row + 0.5) * stepDown;
      const x = xAcross * u + xDown * v + xStart;
      const y = yAcross * u + yDown * v + yStart;
      const part = covered(x, y);
      if (part <= 0) continue;
      sum[0] = sum[1] = sum[2] = sum[3] = 0;
      for (let at = 0; at < samples; at++) addSample(sum, picture, (x + xOffsets[at]!) * width, (y + yOffsets[at]!) * height);
      const alpha = sum[3]!;
      if (alpha === 0) continue;
      const gain = 1 / (255 * alpha);
      const at = (row * frame.width + column) * 4;
      data[at] = sum[0]! * gain;
      data[at + 1] = sum[1]! * gain;
      data[at + 2] = sum[2]! * gain;
      data[at + 3] = alpha * share * part;
    }
  }
  return result;
}
