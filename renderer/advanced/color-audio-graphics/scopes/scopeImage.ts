import type { ScopeOptions } from '../../core/state/color';
import type { MeasuredPixels } from './lumaStats';
import { unitOf } from './lumaStats';

/** What a scope draws: red, green, blue and alpha in bytes, rows from the top. Where nothing lies it is transparent. */
export interface ScopeImage {
  width: number;
  height: number;
  data: Uint8ClampedArray<ArrayBuffer>;
}

export const newScopeImage = (width: number, height: number): ScopeImage => ({ width, height, data: new Uint8ClampedArray(width * height * 4) });

/** The intensity at which one sample would bring a pixel to its full colour. */
const FULL = 60;

/**
 * Brings a pixel nearer to a sample's colour, the more so the higher the intensity. So a trace grows brighter with each sample and
 * keeps its colour however many lie on it, and traces of red, green and blue that meet are white.
 */
export function plotScopePoint({ width, height, data }: ScopeImage, x: number, y: number, color: Readonly<[number, number, number]>, intensity: number): void {
  if (!(x >= 0 && y >= 0 && x < width && y < height)) return;
  const at = (Math.floor(y) * width + Math.floor(x)) * 4;
  const share = intensity / FULL;
  const [red, green, blue] = [color[0] - data[at]!, color[1] - data[at + 1]!, color[2] - data[at + 2]!];
  if (red > 0) data[at]! += red * share;
  if (green > 0) data[at + 1]! += green * share;
  if (blue > 0) data[at + 2]! += blue * share;
  data[at + 3] = 255;
}

/** A level as waveform and parade draw it, 0 to 1. */
export function scopeSignal(level: number, { setup75Ire, clampSignal, bitDepth }: Pick<ScopeOptions, 'setup75Ire' | 'clampSignal' | 'bitDepth'>): number {
  let signal = setup75Ire ? 0.075 + level * 0.925 : level;
  if (clampSignal) signal = Math.min(1, Math.max(0, signal));
  return bitDepth === 'hdr' ? signal / 2 : signal;
}

/** Tells the row of a level: 1 is at the top, 0 at the bottom. Rounding must not tear neighbouring levels apart. */
export const rowsOf = (height: number, options: Parameters<typeof scopeSignal>[1]) => (level: number): number =>
  (1 - scopeSignal(level, options)) * (height - 1) + 1e-6;

/** From brightness 0 to 100. */
export const intensityAt = (brightness: number, most: number): number => 2 + brightness / 100 * most;

/** Calls back for about `count` pixels of a frame with their levels, from 0 to 1, and their places in the row. */
export function eachSample(pixels: MeasuredPixels, count: number, take: (red: number, green: number, blue: number, x: number) => void): void {
  const { data, width, height } = pixels;
  const unit = unitOf(pixels);
  const step = Math.max(1, Math.floor(Math.sqrt(width * height / count)));
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      const at = (y * width + x) * 4;
      take(data[at]! * unit, data[at + 1]! * unit, data[at + 2]! * unit, x);
    }
  }
}
