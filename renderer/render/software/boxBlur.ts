import { giveBack } from './memory';
import type { Raster } from './raster';
import { copyOf, makeRaster } from './raster';

/**
 * The means of each row, from `radius` pixels before to `radius` after, its end pixels standing for what lies beyond.
 * Rows come out as columns: blurred twice, a picture stands upright again.
 */
function turnedRowMeans({ width, height, data }: Raster, radius: number): Raster {
  const turned = makeRaster(height, width);
  const share = 1 / (2 * radius + 1);
  for (let y = 0; y < height; y++) {
    const at = (x: number) => (y * width + Math.min(width - 1, Math.max(0, x))) * 4;
    let [red, green, blue, alpha] = [0, 0, 0, 0];
    for (let x = -radius; x <= radius; x++) {
      const entering = at(x);
      red += data[entering]!;
      green += data[entering + 1]!;
      blue += data[entering + 2]!;
      alpha += data[entering + 3]!;
    }
    for (let x = 0, to = y * 4; x < width; x++, to += height * 4) {
      turned.data[to] = red * share;
      turned.data[to + 1] = green * share;
      turned.data[to + 2] = blue * share;
      turned.data[to + 3] = alpha * share;
      const entering = at(x + radius + 1);
      const leaving = at(x - radius);
      red += data[entering]! - data[leaving]!;
      green += data[entering + 1]! - data[leaving + 1]!;
      blue += data[entering + 2]! - data[leaving + 2]!;
      alpha += data[entering + 3]! - data[leaving + 3]!;
    }
  }
  return turned;
}

/** Multiplies each pixel's colours by what its alpha says. */
function weigh({ data }: Raster, weightOf: (alpha: number) => number): void {
  for (let at = 0; at < data.length; at += 4) {
    const weight = weightOf(data[at + 3]!);
    for (let k = at; k < at + 3; k++) data[k]! *= weight;
  }
}

/**
 * Blurs by the mean of a box, its radii in pixels. Colours count by their alpha: what is transparent around a title
 * doesn't darken its edge.
 */
export function boxBlur(raster: Raster, across: number, down = across): Raster {
  const [columns, rows] = [Math.max(0, Math.round(across)), Math.max(0, Math.round(down))];
  if (columns === 0 && rows === 0) return raster;
  const weighted = copyOf(raster);
  weigh(weighted, (alpha) => alpha);
  const halfway = turnedRowMeans(weighted, columns);
  const blurred = turnedRowMeans(halfway, rows);
  for (const picture of [weighted, halfway]) giveBack(picture);
  // Sums that have run over transparent pixels leave a trace of their rounding.
  weigh(blurred, (alpha) => (alpha > 1e-5 ? 1 / alpha : 0));
  return blurred;
}
