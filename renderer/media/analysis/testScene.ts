/*
 * Renders a landscape that is computed from coordinates alone, so the same arguments give the same
 * pixels and a test knows exactly how far the content has moved.
 */
import type { Motion } from './motion';

const random = (x: number, y: number): number => {
  const value = Math.sin(x * 127.1 + y * 311.7) * 43_758.5453;
  return value - Math.floor(value);
};

/** Soft blots of brightness, about one a unit. */
function blots(x: number, y: number): number {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  // Flat at 0 and at 1, so neighbouring cells join without a crease.
  const soft = (share: number) => share * share * (3 - 2 * share);
  const [across, down] = [soft(x - left), soft(y - top)];
  const row = (at: number) => random(left, at) * (1 - across) + random(left + 1, at) * across;
  return row(top) * (1 - down) + row(top + 1) * down;
}

/** The RGBA pixels of an endless landscape whose content has moved this far. `noise`: of the sensor, 0 to 255. */
export function filmed(
  width: number, height: number, { dx, dy, rotation, scale }: Motion, noise = 0, seed = 0,
): Uint8ClampedArray {
  const rgba = new Uint8ClampedArray(width * height * 4);
  const [cos, sin] = [Math.cos(rotation) / scale, Math.sin(rotation) / scale];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Goes back from the pixel to the landscape: with a width of 320 and dx 20, pixel 180 shows
      // what pixel 160 shows at rest.
      const [fromX, fromY] = [x - width / 2 - dx, y - height / 2 - dy];
      const [u, v] = [cos * fromX + sin * fromY + 500, cos * fromY - sin * fromX + 500];
      // Taken from the pixel's place, not from u and v, so the grain doesn't move along with the
      // content.
      const grain = noise * (random(x + seed, y - seed) - 0.5);
      const value = 40 + 110 * blots(u / 40, v / 40) + 70 * blots(u / 7, v / 7) + grain;
      rgba.fill(value, (y * width + x) * 4, (y * width + x) * 4 + 3);
      rgba[(y * width + x) * 4 + 3] = 255;
    }
  }
  return rgba;
}
