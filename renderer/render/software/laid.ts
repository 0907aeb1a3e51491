/*
 * Places a byte picture in a frame and returns it as a float raster. The placement maps places in
 * the frame back to places in the picture, so the code walks the frame's pixels and samples the
 * picture for each. A picture that would be sampled too sparsely is first averaged down, and one
 * that fits exactly is only converted. Colours are weighted by alpha throughout, so transparent
 * pixels don't tint their neighbours.
 */
import { clamp01 } from '../../../src/core/color/shaderMath';
import type { Placement, Size } from '../../model/frameGraph/placement';
import { boundsInFrame, coversFrame, density, fillsFrame, openWindow, samplesASide, within } from '../../model/frameGraph/placement';
import type { Raster } from './raster';
import { BYTE, makeRaster, rasterToRgba8, rgba8ToRaster } from './raster';

/** A picture's own pixels: red, green, blue and alpha in bytes, rows from the top, not multiplied by alpha. */
export interface Pixels extends Size {
  data: Uint8Array | Uint8ClampedArray;
  /** Present when the picture is stored turned. */
  placement?: Placement;
}

export interface DrawnPixels extends Size {
  data: Uint8ClampedArray<ArrayBuffer>;
}

/**
 * The spread brings the size along, and the bytes then replace the raster's own data.
 */
export const pixelsOf = (raster: Raster): DrawnPixels => ({ ...raster, data: rasterToRgba8(raster) });

/** A picture made smaller by a whole factor. Each pixel is the mean of those it stands for, colours by their alpha. */
function shrunk({ data, width, height }: Pixels, factor: number): DrawnPixels {
  // Rounded up, so no remainder is lost: 5 pixels by a factor of 2 make 3 columns, whose bounds 0,
  // 1, 3 and 5 give each source pixel to exactly one of them.
  const [columns, rows] = [Math.ceil(width / factor), Math.ceil(height / factor)];
  const result = new Uint8ClampedArray(columns * rows * 4);
  for (let row = 0, to = 0; row < rows; row++) {
    const top = Math.floor(row * height / rows);
    const bottom = Math.floor((row + 1) * height / rows);
    for (let column = 0; column < columns; column++, to += 4) {
      const left = Math.floor(column * width / columns);
      const right = Math.floor((column + 1) * width / columns);
      let red = 0;
      let green = 0;
      let blue = 0;
      let alpha = 0;
      for (let y = top; y < bottom; y++) {
        for (let at = (y * width + left) * 4; at < (y * width + right) * 4; at += 4) {
          const weight = data[at + 3]!;
          red += data[at]! * weight;
          green += data[at + 1]! * weight;
          blue += data[at + 2]! * weight;
          alpha += weight;
        }
      }
      // A block without alpha has no colour to average and stays zero instead of dividing by zero.
      const gain = alpha > 0 ? 1 / alpha : 0;
      result[to] = red * gain;
      result[to + 1] = green * gain;
      result[to + 2] = blue * gain;
      // The plain mean over the block's area, since alpha itself isn't weighted.
      result[to + 3] = alpha / ((right - left) * (bottom - top));
    }
  }
  return { width: columns, height: rows, data: result };
}

/** How much of the pixel at a place in the picture the picture covers: its edges are a pixel of the frame wide. */
function coverage(placement: Placement, picture: Size, frame: Size): (x: number, y: number) => number {
  if (coversFrame(placement)) return () => 1;
  const [left, top, right, bottom] = openWindow(placement);
  const [across, down] = density(placement, picture, frame);
  // The picture's size in pixels of the frame, which turns distances within it into frame pixels
  // for the edges below.
  const [width, height] = [picture.width / across, picture.height / down];
  // A pixel whose centre lies on an edge is half covered; half a pixel further in it is whole,
  // half a pixel out it is empty.
  return (x, y) => clamp01((x - left) * width + 0.5) * clamp01((right - x) * width + 0.5)
    * clamp01((y - top) * height + 0.5) * clamp01((bottom - y) * height + 0.5);
}

/** A frame with a picture in its place. The rest is transparent. */
export function laid(picture: Pixels, place: Placement, frame: Size): Raster {
  // A picture stored turned has its own placement combined with the requested one, so everything
  // below needs just one mapping.
  const placement = picture.placement ? within(place, picture.placement) : place;
  const factor = samplesASide(placement, picture, frame);
  const { data, width, height } = factor > 1 ? shrunk(picture, factor) : picture;
  // With equal sizes and nothing moved or cut, each pixel would sample itself, so conversion is
  // enough.
  if (width === frame.width && height === frame.height && fillsFrame(placement) && coversFrame(placement)) {
    return rgba8ToRaster(data, width, height);
  }

  const result = makeRaster(frame.width, frame.height);
  // Takes the original picture, not the shrunk one, as `density` is given that size too.
  const covered = coverage(placement, picture, frame);
  const { x: [xAcross, xDown, xStart], y: [yAcross, yDown, yStart] } = placement;
  const [stepAcross, stepDown] = [1 / frame.width, 1 / frame.height];
  // Limits the walk to the part of the frame the picture can touch; the rest keeps the
  // transparency it was made with.
  const [left, top, right, bottom] = boundsInFrame(placement, frame);
  for (let row = top; row < bottom; row++) {
    for (let column = left; column < right; column++) {
      // Sampling goes by pixel centres, hence the 0.5 here and the 0.5 taken off again in the
      // picture below.
      const u = (column + 0.5) * stepAcross;
      const v = (row + 0.5) * stepDown;
      const x = xAcross * u + xDown * v + xStart;
      const y = yAcross * u + yDown * v + yStart;
      const part = covered(x, y);
      if (part <= 0) continue;

      // The four pixels around the place, by their share in it and their alpha.
      const px = Math.min(width - 1, Math.max(0, x * width - 0.5));
      const py = Math.min(height - 1, Math.max(0, y * height - 0.5));
      // Cutting off the fraction equals rounding down here, because `px` was held at 0 or above.
      const pixelLeft = px | 0;
      const pixelTop = py | 0;
      const across = px - pixelLeft;
      const down = py - pixelTop;
      const a = (pixelTop * width + pixelLeft) * 4;
      // In the last column the right neighbour is the pixel itself, so nothing is read from the
      // next row. The last row does the same downwards.
      const b = px < width - 1 ? a + 4 : a;
      const below = py < height - 1 ? width * 4 : 0;
      const c = a + below;
      const d = b + below;
      // Position and alpha together: a quarter of the way to a transparent neighbour, the colour
      // still comes wholly from this pixel and only the alpha falls to 0.75.
      const wa = (1 - across) * (1 - down) * data[a + 3]!;
      const wb = across * (1 - down) * data[b + 3]!;
      const wc = (1 - across) * down * data[c + 3]!;
      const wd = across * down * data[d + 3]!;
      const alpha = wa + wb + wc + wd;
      if (alpha === 0) continue;
      // Undoes the weighting by alpha and brings bytes to the range 0 to 1 in one step.
      const gain = 1 / (255 * alpha);
      const to = (row * frame.width + column) * 4;
      result.data[to] = (wa * data[a]! + wb * data[b]! + wc * data[c]! + wd * data[d]!) * gain;
      result.data[to + 1] = (wa * data[a + 1]! + wb * data[b + 1]! + wc * data[c + 1]! + wd * data[d + 1]!) * gain;
      result.data[to + 2] = (wa * data[a + 2]! + wb * data[b + 2]! + wc * data[c + 2]! + wd * data[d + 2]!) * gain;
      // Coverage goes into the alpha alone, so a soft edge fades without darkening.
      result.data[to + 3] = alpha * part * BYTE;
    }
  }
  return result;
}
