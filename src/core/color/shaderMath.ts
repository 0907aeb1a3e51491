/** Functions that shaders have built in, for what the processor draws. */

export const clamp01 = (value: number): number => Math.min(1, Math.max(0, value));

export const mix = (a: number, b: number, share: number): number => a + (b - a) * share;

/** What is left above the next lower whole number. */
export const fraction = (value: number): number => value - Math.floor(value);

export function smoothstep(low: number, high: number, x: number): number {
  const share = clamp01((x - low) / (high - low || 1e-9));
  return share * share * (3 - 2 * share);
}

type Triple = [number, number, number];

/** Hue, saturation and lightness of a colour, 0 to 1 each. */
export function rgbToHsl(r: number, g: number, b: number): Triple {
  const most = Math.max(r, g, b);
  const least = Math.min(r, g, b);
  const range = most - least;
  const sum = most + least;
  if (range < 1e-5) return [0, 0, sum / 2];
  const sixth = most === r ? (g - b) / range : most === g ? (b - r) / range + 2 : (r - g) / range + 4;
  return [fraction(sixth / 6), range / Math.max(1e-5, Math.min(sum, 2 - sum)), sum / 2];
}

export function hslToRgb(hue: number, saturation: number, lightness: number): Triple {
  const swing = saturation * (1 - Math.abs(2 * lightness - 1));
  const channel = (turn: number) => lightness + (clamp01(Math.abs((6 * hue + turn) % 6 - 3) - 1) - 0.5) * swing;
  return [channel(0), channel(4), channel(2)];
}
