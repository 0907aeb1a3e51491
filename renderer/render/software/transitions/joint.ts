import { clamp01, mix } from '../../../../src/core/color/shaderMath';
import type { Measures, Settings } from '../measures';
import { grainAt } from '../noise';
import type { Raster, Rgba } from '../raster';
import { bilinearSample } from '../raster';

/** Two pictures of one size being joined. */
export interface Joint extends Settings, Measures {
  from: Raster;
  to: Raster;
  /** 0 to 1. */
  progress: number;
  aspect: number;
  /** Seconds from the clip's start. */
  time: number;
}

/** The pixel at a place, from the outgoing and the incoming one there. */
export type Join = (outgoing: Rgba, incoming: Rgba, u: number, v: number) => Rgba;

/** How a transition joins two pictures. Each has its twin in the catalogue's shaders. */
export type Transitions = Readonly<Record<string, (joint: Joint) => Join>>;

/** Colours count by their alpha: a picture fades into nothing without darkening. */
export function faded(from: Rgba, to: Rgba, share: number): Rgba {
  const alpha = mix(from[3], to[3], share);
  const weight = to[3] * share / Math.max(1e-4, alpha);
  return [mix(from[0], to[0], weight), mix(from[1], to[1], weight), mix(from[2], to[2], weight), alpha];
}

export const recolored = ([r, g, b, a]: Rgba, change: (value: number, k: 0 | 1 | 2) => number): Rgba =>
  [change(r, 0), change(g, 1), change(b, 2), a];

/** The colour at a place. Beyond the picture its edge goes on. */
export const sample = (raster: Raster, u: number, v: number): Rgba => bilinearSample(raster, clamp01(u), clamp01(v));

/** Makes a blur's colour of what it reads at many places. They are summed up without a record for each. */
export class Blend {
  private taps = 0;
  private red = 0;
  private green = 0;
  private blue = 0;
  private alpha = 0;

  /** Reads the picture at a place; beyond it its edge goes on. */
  add({ width, height, data }: Raster, u: number, v: number): void {
    const x = Math.min(width - 1, Math.max(0, u * width - 0.5));
    const y = Math.min(height - 1, Math.max(0, v * height - 0.5));
    const [left, top] = [x | 0, y | 0];
    const [across, down] = [x - left, y - top];
    const a = (top * width + left) * 4;
    const right = left + 1 < width ? 4 : 0;
    const below = top + 1 < height ? width * 4 : 0;
    const [wa, wb, wc, wd] = [(1 - across) * (1 - down), across * (1 - down), (1 - across) * down, across * down];
    const [b, c, d] = [a + right, a + below, a + right + below];
    const alpha = data[a + 3]! * wa + data[b + 3]! * wb + data[c + 3]! * wc + data[d + 3]! * wd;
    this.red += (data[a]! * wa + data[b]! * wb + data[c]! * wc + data[d]! * wd) * alpha;
    this.green += (data[a + 1]! * wa + data[b + 1]! * wb + data[c + 1]! * wc + data[d + 1]! * wd) * alpha;
    this.blue += (data[a + 2]! * wa + data[b + 2]! * wb + data[c + 2]! * wc + data[d + 2]! * wd) * alpha;
    this.alpha += alpha;
    this.taps++;
  }

  /** The mean, each colour by its alpha. The next one begins anew. */
  take(): Rgba {
    const gain = 1 / Math.max(1e-4, this.alpha);
    const mean: Rgba = [this.red * gain, this.green * gain, this.blue * gain, this.alpha / this.taps];
    this.taps = this.red = this.green = this.blue = this.alpha = 0;
    return mean;
  }
}

/** The incoming picture shows where it is told to, with hard edges. */
export const hard = (isIncoming: (u: number, v: number) => boolean): Join =>
  (outgoing, incoming, u, v) => (isIncoming(u, v) ? incoming : outgoing);

/** A count as people set it, whole and at least 1. */
export const count = (value: number): number => Math.max(1, Math.floor(value));

/** From the centre to a place, in picture heights. */
export function fromCenter({ aspect, numbers }: Joint): (u: number, v: number) => readonly [x: number, y: number] {
  const [x = 0.5, y = 0.5] = numbers('center');
  return (u, v) => [(u - x) * aspect, v - y];
}

/** Where between two of its steps a blur reads the picture at a pixel: at even steps it would show it several times. */
export const smearIn = ({ from: { width, height }, time }: Joint) => (u: number, v: number): [number, number] =>
  grainAt(Math.floor(u * width), Math.floor(v * height), time);
