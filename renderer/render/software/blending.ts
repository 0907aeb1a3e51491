/*
 * Blends a layer's colours with a base's and lays whole pictures over one another in place.
 * Control runs from the compositing loop to one pixel's blend, which takes a formula per channel
 * from a table or works on the whole colour through luminosity and saturation. Colours are not
 * multiplied by alpha, so the formulas see plain values and alpha weighs their result afterwards.
 * Functions that take a raster write into it, so a caller who still needs the earlier picture must
 * copy it first.
 */
import { clamp01, mix } from '../../../src/core/color/shaderMath';
import type { Luma } from './measures';
import type { Raster, Rgba } from './raster';

export type Rgb = readonly [red: number, green: number, blue: number];

/**
 * The floor of 1e-4 stands in for a black layer, which would divide by zero: base 0.5 then gives
 * 0, while base 1 stays 1 because 0 / 1e-4 is 0.
 */
const colorBurn = (b: number, s: number) => 1 - Math.min(1, (1 - b) / Math.max(1e-4, s));
const colorDodge = (b: number, s: number) => Math.min(1, b / Math.max(1e-4, 1 - s));
/**
 * Both halves meet at a layer of 0.5, where each returns the base unchanged.
 */
const hardLight = (b: number, s: number) => (s < 0.5 ? 2 * b * s : 1 - 2 * (1 - b) * (1 - s));

function softLight(b: number, s: number): number {
  if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b);
  // The two curves meet at 0.25, where both give 0.5, so there is no step in the tones.
  const lit = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : Math.sqrt(b);
  return b + (2 * s - 1) * (lit - b);
}

/** Modes that treat every channel alone, from the base's value and the layer's. Twins of the blend shader's. */
const CHANNEL_MODES: Record<string, (base: number, layer: number) => number> = {
  darken: Math.min,
  multiply: (b, s) => b * s,
  'color-burn': colorBurn,
  'linear-burn': (b, s) => b + s - 1,
  lighten: Math.max,
  screen: (b, s) => 1 - (1 - b) * (1 - s),
  'color-dodge': colorDodge,
  'linear-dodge': (b, s) => b + s,
  // Swapped arguments let the base choose the half: base 0.25 under layer 0.8 gives 2 * 0.8 * 0.25
  // = 0.4.
  overlay: (b, s) => hardLight(s, b),
  'soft-light': softLight,
  'hard-light': hardLight,
  'vivid-light': (b, s) => (s < 0.5 ? colorBurn(b, 2 * s) : colorDodge(b, 2 * s - 1)),
  'linear-light': (b, s) => b + 2 * s - 1,
  'pin-light': (b, s) => (s < 0.5 ? Math.min(b, 2 * s) : Math.max(b, 2 * s - 1)),
  'hard-mix': (b, s) => (b + s >= 1 ? 1 : 0),
  difference: (b, s) => Math.abs(b - s),
  exclusion: (b, s) => b + s - 2 * b * s,
  subtract: (b, s) => b - s,
  divide: (b, s) => b / Math.max(1e-4, s),
};

/** The brightness by which W3C's non-separable modes go, whatever the working colour space. */
const lumOf = ([r, g, b]: Rgb) => 0.3 * r + 0.59 * g + 0.11 * b;
const satOf = (color: Rgb) => Math.max(...color) - Math.min(...color);
const mapped = ([r, g, b]: Rgb, change: (value: number) => number): Rgb => [change(r), change(g), change(b)];

/**
 * Shifts the colour to the wanted brightness, then draws channels that left 0 to 1 back towards
 * it, which keeps that brightness where clamping alone would change it. Red (1, 0, 0) set to 0.5
 * shifts to (1.2, 0.2, 0.2); the gain 0.5 / 0.7 makes it about (1, 0.29, 0.29).
 */
function setLum(color: Rgb, lum: number): Rgb {
  const shift = lum - lumOf(color);
  const shifted = mapped(color, (value) => value + shift);
  const [least, most] = [Math.min(...shifted), Math.max(...shifted)];
  const gain = Math.min(least < 0 ? lum / (lum - least) : 1, most > 1 ? (1 - lum) / (most - lum) : 1);
  return mapped(shifted, (value) => clamp01(lum + (value - lum) * gain));
}

/**
 * Stretches the channels so that the least becomes 0 and the greatest becomes `sat`. A grey has no
 * range to stretch and turns black; callers restore brightness with setLum afterwards.
 */
function setSat(color: Rgb, sat: number): Rgb {
  const least = Math.min(...color);
  const range = satOf(color);
  return mapped(color, (value) => (range > 0 ? (value - least) * sat / range : 0));
}

/** Two colours under a blend mode. One that isn't known shows the layer, and so does "dissolve". */
export function blendPixel(base: Rgb, layer: Rgb, mode: string, luma: Luma): Rgb {
  switch (mode) {
    case 'darker-color': return luma(...layer) < luma(...base) ? layer : base;
    case 'lighter-color': return luma(...layer) > luma(...base) ? layer : base;
    case 'hue': return setLum(setSat(layer, satOf(base)), lumOf(base));
    case 'saturation': return setLum(setSat(base, satOf(layer)), lumOf(base));
    case 'color': return setLum(layer, lumOf(base));
    case 'luminosity': return setLum(base, lumOf(layer));
    default: {
      // Only the table's own keys count, so a mode named like an inherited property, such as
      // "toString", doesn't fetch a function.
      const blend = Object.hasOwn(CHANNEL_MODES, mode) ? CHANNEL_MODES[mode] : undefined;
      if (!blend) return layer;
      // Table formulas may leave the range and rely on this clamp: linear-dodge of 0.7 and 0.6
      // gives 1.3, which becomes 1.
      return [clamp01(blend(base[0], layer[0])), clamp01(blend(base[1], layer[1])), clamp01(blend(base[2], layer[2]))];
    }
  }
}

const colorAt = (data: Float32Array, at: number): Rgb => [data[at]!, data[at + 1]!, data[at + 2]!];

/** The layer's colour over the base at one place. Where the base is transparent there is nothing to blend with: the layer shows as it is. */
export function blendOver(base: Float32Array, layer: Float32Array, at: number, mode: string, luma: Luma): Rgb {
  const own = colorAt(layer, at);
  const blended = blendPixel(colorAt(base, at), own, mode, luma);
  const covered = base[at + 3]!;
  return [mix(own[0], blended[0], covered), mix(own[1], blended[1], covered), mix(own[2], blended[2], covered)];
}

/** Draws a layer over what is in `base`, which changes. */
export function compositeRaster(base: Raster, layer: Raster, opacity: number, mode: string, luma: Luma): void {
  // One index serves both arrays, so the two rasters must have the same size.
  const [below, above] = [base.data, layer.data];
  const isPlain = mode === 'normal' || mode === 'dissolve';
  for (let at = 0; at < below.length; at += 4) {
    const covered = above[at + 3]! * opacity;
    // Skipping here also keeps `alpha` above 0 for the division below.
    if (covered <= 0) continue;
    const alpha = covered + below[at + 3]! * (1 - covered);
    // The layer's part in the resulting colour: half-covering layer and base give alpha 0.75 and
    // share 0.67.
    const share = covered / alpha;
    // Must come before the writes below, since it reads the base's colour and alpha from the same
    // array.
    const blended = isPlain ? undefined : blendOver(below, above, at, mode, luma);
    for (let k = 0; k < 3; k++) below[at + k] = mix(below[at + k]!, blended ? blended[k]! : above[at + k]!, share);
    below[at + 3] = alpha;
  }
}

/** Shows a colour where a picture is transparent. The picture changes. */
export function fillBehind({ data }: Raster, [red, green, blue, alpha]: Rgba): void {
  // Without this, a transparent pixel would divide 0 by 0 and turn its colours into NaN.
  if (alpha === 0) return;
  for (let at = 0; at < data.length; at += 4) {
    const before = data[at + 3]!;
    if (before >= 1) continue;
    const after = before + alpha * (1 - before);
    // The picture's own part in the colour: alpha 0.25 over an opaque fill keeps a quarter of it.
    const share = before / after;
    data[at] = mix(red, data[at]!, share);
    data[at + 1] = mix(green, data[at + 1]!, share);
    data[at + 2] = mix(blue, data[at + 2]!, share);
    data[at + 3] = after;
  }
}
