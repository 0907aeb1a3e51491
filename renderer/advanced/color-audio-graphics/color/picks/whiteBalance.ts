import type { Rgb } from '../../../../../src/core/color/looks';

/** By how much the sliders change a colour's channels at their ends. */
const WARMTH = 0.35;
const TINT = 0.12;

const slider = (share: number) => Math.round(100 * Math.min(1, Math.max(-1, share))) || 0;

/**
 * The temperature and tint, -100 to 100 each, that turn a colour grey, as far as they reach. A grade multiplies red by
 * 1 + 0.35 T, green by 1 + 0.12 t and blue by 1 - 0.35 T.
 */
export function whiteBalanceFromPixel(color: Rgb): { temperature: number; tint: number } {
  const [red, green, blue] = color.map((value) => Math.min(1, Math.max(0.0001, value))) as Rgb;
  if ((red + green + blue) / 3 <= 0.0001) return { temperature: 0, tint: 0 };
  const temperature = slider((blue - red) / (red + blue) / WARMTH);
  const warmth = WARMTH * temperature / 100;
  // Where warmth alone doesn't reach, green goes between the two others.
  const grey = (red * (1 + warmth) + blue * (1 - warmth)) / 2;
  return { temperature, tint: slider((grey / green - 1) / TINT) };
}
