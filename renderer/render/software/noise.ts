/*
 * Makes random-looking values that depend on nothing but their arguments, so a frame drawn twice
 * gets the same pattern. Clouds add up layers of smoothed hash values; grain stirs integers
 * instead.
 */
import { clamp01, fraction, mix } from '../../../src/core/color/shaderMath';

/** Random numbers from 0 to 1, always the same for the same values. */
export const hash12 = (x: number, y: number): number => fraction(Math.sin(127.1 * x + 311.7 * y) * 43758.5453);
export const hash11 = (value: number): number => hash12(value, 0);

function valueNoise(x: number, y: number): number {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const soft = (way: number) => way * way * (3 - 2 * way);
  const across = soft(x - left);
  const row = (at: number) => mix(hash12(left, at), hash12(left + 1, at), across);
  return mix(row(top), row(top + 1), soft(y - top));
}

/** Clouds of several sizes, 0 to 0.5. */
export function cloudsAt(x: number, y: number, octaves: number): number {
  let sum = 0;
  for (let k = 0; k < octaves; k++) sum += 0.5 ** (k + 1) * valueNoise(x * 2 ** k, y * 2 ** k);
  // The weights add up to 1 - 2 ** -octaves, for 3 octaves 0.5 + 0.25 + 0.125 = 0.875. Dividing by
  // that keeps the range the same for any number of octaves.
  return clamp01(sum / (1 - 2 ** -octaves) * 0.5);
}

const moment = new Float32Array(1);
const momentBits = new Int32Array(moment.buffer);

/** Two random numbers for a pixel and a moment in seconds. */
export function grainAt(column: number, row: number, seconds: number): [number, number] {
  // Both arrays share one buffer: the integer one reads the bits of the float.
  moment[0] = seconds;
  const spread = (value: number) => (Math.imul(value, 1664525) + 1013904223) | 0;
  let [a, b, c] = [spread(column), spread(row), spread(momentBits[0]!)];
  const stir = () => {
    a = (a + Math.imul(b, c)) | 0;
    b = (b + Math.imul(c, a)) | 0;
    c = (c + Math.imul(a, b)) | 0;
  };
  stir();
  a ^= a >>> 16;
  b ^= b >>> 16;
  c ^= c >>> 16;
  stir();
  return [(a >>> 8) / 2 ** 24, (b >>> 8) / 2 ** 24];
}
