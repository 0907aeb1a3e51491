import { lumaWeights } from '../../../src/core/color/workingSpace';
import type { Raster } from './raster';

/** Squares of the checkerboard, in pixels from the picture's bottom left. */
const SQUARE = 12;
const DARK = 0.13;
const LIGHT = 0.18;

/**
 * A picture as a monitor shows it: as it is, in one channel, or with a channel in each quarter. What is transparent shows a
 * checkerboard. Opaque RGBA bytes, rows from the top.
 */
export function channelDisplayPixels({ width, height, data }: Raster, mode: string, colorSpace = 'rec709'): Uint8ClampedArray<ArrayBuffer> {
  const [redWeight, greenWeight, blueWeight] = lumaWeights(colorSpace);
  const isAlphaShown = mode === 'alpha' || mode === 'all-channels';
  const pixels = new Uint8ClampedArray(width * height * 4);
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      let [red, green, blue] = [data[at]!, data[at + 1]!, data[at + 2]!];
      const alpha = data[at + 3]!;
      const quarter = y < height / 2 ? (x < width / 2 ? 'red' : 'green') : (x < width / 2 ? 'blue' : 'alpha');
      switch (mode === 'all-channels' ? quarter : mode) {
        case 'alpha': red = green = blue = alpha; break;
        case 'luma': red = green = blue = red * redWeight + green * greenWeight + blue * blueWeight; break;
        case 'red': green = blue = 0; break;
        case 'green': red = blue = 0; break;
        case 'blue': red = green = 0; break;
        default:
      }
      const cover = isAlphaShown ? 1 : alpha;
      const square = Math.floor(x / SQUARE) + Math.floor((height - 1 - y) / SQUARE);
      const below = (square % 2 ? LIGHT : DARK) * (1 - cover);
      pixels[at] = Math.floor((below + red * cover) * 255 + 0.5);
      pixels[at + 1] = Math.floor((below + green * cover) * 255 + 0.5);
      pixels[at + 2] = Math.floor((below + blue * cover) * 255 + 0.5);
      pixels[at + 3] = 255;
    }
  }
  return pixels;
}
