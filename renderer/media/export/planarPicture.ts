/*
 * Turns drawn titles and captions into brightness and colour planes that can be laid over a film
 * frame without drawing the frame itself. Each drawing is cropped to its visible pixels, converted
 * to video colours weighted by their alpha, and cached under the drawing object. A drawing that
 * shows nothing is cached as null, then dropped when the stack for a mix is built.
 */
import type { PlanarPicture } from '../../../src/core/export/planes';
import type { DecodedFrame, FrameSource } from '../../../src/core/model/frameGraph';
import type { DrawnPicture } from '../../render/rows';
import type { FramePicturesOfGraph } from '../frames/framePictures';
import type { PlanarMix } from './planarMix';

/** BT.709 in the range of films: offsets and factors for red, green and blue from 0 to 255. */
const LUMA = [16, 0.18259, 0.61423, 0.06201] as const;
const BLUE = [128, -0.10064, -0.33857, 0.43922] as const;
const RED = [128, 0.43922, -0.39894, -0.04027] as const;

interface Bounds {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The part of a picture that isn't empty. */
function boundsOf(pixels: Uint32Array, width: number, height: number): Bounds {
  // Starts inside out, so a picture without a visible pixel keeps right at 0 and the caller's
  // `right <= left` test catches it.
  const bounds = { left: width, top: height, right: 0, bottom: 0 };
  for (let y = 0; y < height; y++) {
    const row = y * width;
    let first = 0;
    while (first < width && pixels[row + first] === 0) first++;
    if (first === width) continue;
    let last = width - 1;
    // Needs no lower limit: the row is known to hold a pixel that isn't zero.
    while (pixels[row + last] === 0) last--;
    bounds.left = Math.min(bounds.left, first);
    bounds.right = Math.max(bounds.right, last + 1);
    bounds.top = Math.min(bounds.top, y);
    bounds.bottom = y + 1;
  }
  return bounds;
}

/** Turns a drawn picture into planes. Nothing for an empty one. */
function planarPicture({ image, width, height: fullHeight, rows = [0, fullHeight] }: DrawnPicture): PlanarPicture | undefined {
  const context = image instanceof OffscreenCanvas ? image.getContext('2d') : null;
  if (!context) throw new Error('2D canvas is unavailable');
  // Four pixels share their colours.
  const first = rows[0] & ~1;
  // Counted from the even row above: rows 5 to 9 are read as 4 to 9, a height of 5.
  const height = rows[1] - first;
  if (height <= 0) return undefined;
  const { data } = context.getImageData(0, first, width, height);
  const { left, top, right, bottom } = boundsOf(new Uint32Array(data.buffer), width, height);
  if (right <= left) return undefined;
  const [x, y] = [left & ~1, top & ~1];
  // Rounded up to even: left 3 and right 6 give x 2 and width 4.
  const size = { width: (right - x + 1) & ~1, height: (bottom - y + 1) & ~1 };
  const area = size.width * size.height;
  const planes = {
    luma: new Float32Array(area), cover: new Uint8Array(area),
    blue: new Float32Array(area / 4), red: new Float32Array(area / 4), colorCover: new Float32Array(area / 4),
  };
  // The rounded size can reach one row or column past an odd-sized picture; those places stay
  // zero.
  for (let row = 0; row < Math.min(size.height, height - y); row++) {
    for (let column = 0; column < Math.min(size.width, width - x); column++) {
      const at = ((y + row) * width + x + column) * 4;
      const alpha = data[at + 3]!;
      if (alpha === 0) continue;
      const share = alpha / 255;
      // The offset is weighted too: white at full alpha gives a luma of about 235, at half alpha
      // about half that.
      const value = ([offset, r, g, b]: readonly [number, number, number, number]) =>
        share * (offset + r * data[at]! + g * data[at + 1]! + b * data[at + 2]!);
      const place = row * size.width + column;
      planes.luma[place] = value(LUMA);
      planes.cover[place] = alpha;
      const color = (row >> 1) * (size.width >> 1) + (column >> 1);
      // Each pixel adds a quarter, so clear ones in a block of four lower its colour and its cover
      // alike.
      planes.blue[color]! += value(BLUE) / 4;
      planes.red[color]! += value(RED) / 4;
      planes.colorCover[color]! += share / 4;
    }
  }
  return { x, y: first + y, ...size, ...planes };
}

export interface LaidPicture {
  picture: PlanarPicture;
  /** 0 to 1. */
  opacity: number;
}

/** The planes of titles and captions, made once for as long as those stand still. */
export class PlanarPictures {
  private readonly known = new WeakMap<DecodedFrame, PlanarPicture | null>();

  /** What lies over a mix, from below. */
  of({ titles }: Pick<PlanarMix, 'titles'>, drawn: FramePicturesOfGraph): LaidPicture[] {
    // Opacity is looked up before empty pictures drop out, so places still match; captions lie
    // past the last title and get 1.
    return this.each(titles, drawn).flatMap((picture, at) => (picture ? [{ picture, opacity: titles[at]?.opacity ?? 1 }] : []));
  }

  /** A picture for each title, then one for all captions. Null: nothing of it shows. */
  each(titles: readonly { source: FrameSource }[], { frameFor, overlay }: FramePicturesOfGraph): (PlanarPicture | null)[] {
    return [...titles.map(({ source }) => frameFor(source)), overlay].map((drawing) => (drawing ? this.planesOf(drawing) : null));
  }

  private planesOf(drawing: DecodedFrame): PlanarPicture | null {
    const known = this.known.get(drawing);
    // Undefined means not converted yet, while null is a remembered empty drawing.
    if (known !== undefined) return known;
    const picture = planarPicture(drawing) ?? null;
    this.known.set(drawing, picture);
    return picture;
  }
}
