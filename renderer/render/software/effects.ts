/*
 * Draws video effects on the CPU, one raster in and one out. The entry point at the end looks up
 * the effect, reads its settings at the clip's time and hands them, together with the frame's
 * measures, to the matching function in a table. Those functions read their settings once, then
 * run over the pixels through a few shared helpers for recolouring, alpha, warping and moving.
 * Lengths given in pixels are multiplied by the frame's scale, so that a reduced picture looks
 * like the full one.
 */
import { videoEffectById } from '../../../src/core/catalogue/effectRegistry';
import { tabulated } from '../../../src/core/color/curves';
import { clamp01, fraction, hslToRgb, mix, rgbToHsl, smoothstep } from '../../../src/core/color/shaderMath';
import type { EffectInstance } from '../../../src/core/model/effects';
import { motionOf } from '../../model/frameGraph/layout';
import type { Motion } from '../../model/frameGraph/placement';
import { aspectOf, FILLING, moved, placeInPicture } from '../../model/frameGraph/placement';
import { boxBlur } from './boxBlur';
import { laid, pixelsOf } from './laid';
import type { Measures, Settings } from './measures';
import { settingsAt } from './measures';
import type { Raster } from './raster';
import { copyOf, mapPixels, warpRaster } from './raster';
import { applyRuzudodSoftware } from './ruzudod';
import type { SoftwareEffect } from './softwareEffects';
import { isDrawnInSoftware } from './softwareEffects';

/** What an effect is drawn with. */
interface Call extends Settings, Measures {
  /**
   * Motion, transform and ruzudod read the instance themselves; the others go by the settings
   * already evaluated.
   */
  instance: EffectInstance;
  /** Frames from the clip's start. */
  time: number;
}

/**
 * The result may be the very raster passed in, as when there is nothing to sharpen, so a caller
 * can't count on getting a copy.
 */
type Draw = (raster: Raster, call: Call) => Raster;

/** Changes each colour channel by itself. `luma` is the pixel's. */
function recolored(raster: Raster, { luma }: Measures, change: (value: number, luma: number) => number): Raster {
  const result = copyOf(raster);
  const { data } = result;
  for (let at = 0; at < data.length; at += 4) {
    // Taken before the channels are overwritten, so that all three are changed by the same luma.
    const l = luma(data[at]!, data[at + 1]!, data[at + 2]!);
    for (let k = at; k < at + 3; k++) data[k] = change(data[k]!, l);
  }
  return result;
}

/**
 * Gets the pixel's colour and its place, `u` across and `v` down, as parts of the picture's width
 * and height.
 */
type Keep = (red: number, green: number, blue: number, u: number, v: number) => number;

/** Keeps a share of each pixel's alpha. */
const kept = (raster: Raster, share: Keep): Raster =>
  mapPixels(raster, (r, g, b, a, u, v) => [r, g, b, a * share(r, g, b, u, v)]);

/**
 * Goes through bytes, because `laid` samples byte pictures: a move rounds the colours to 8 bits.
 */
const movedInFrame = (raster: Raster, motion: Motion, { pixelAspect }: Measures): Raster =>
  laid(pixelsOf(raster), moved(FILLING, motion, aspectOf({ ...raster, pixelAspect })), raster);

/** 1 between two bounds, falling to 0 over a soft edge inside them. */
const between = (x: number, low: number, high: number, soft: number): number =>
  Math.max(0, Math.min(smoothstep(low, low + soft, x), 1 - smoothstep(high - soft, high, x)));

type Triple = readonly [red: number, green: number, blue: number];

/**
 * How much of the step to the next pixel one pixel of the full frame takes: in a reduced picture neighbours lie further
 * apart.
 */
const nearness = (scale: number) => Math.min(1, scale);

/** Every body here has its twin in the catalogue's shaders. */
const EFFECTS: Record<SoftwareEffect, Draw> = {
  // Its keyframes choose the source's frames.
  'time-remapping': (raster) => raster,
  opacity: (raster, { share }) => {
    const opacity = share('opacity');
    return kept(raster, () => opacity);
  },

  motion: (raster, call) => movedInFrame(raster, motionOf(call.instance, call.time), call),
  transform: (raster, call) => {
    const opacity = call.share('opacity');
    return kept(movedInFrame(raster, motionOf(call.instance, call.time, 'scaleHeight'), call), () => opacity);
  },
  'horizontal-flip': (raster) => warpRaster(raster, (u, v) => [1 - u, v]),
  'vertical-flip': (raster) => warpRaster(raster, (u, v) => [u, 1 - v]),
  replicate: (raster, { number }) => {
    // A whole number of at least 1, so that the copies end at the picture's edge. With 2 copies,
    // the place 0.75 reads from 0.5.
    const count = Math.max(1, Math.floor(number('count')));
    return warpRaster(raster, (u, v) => [fraction(u * count), fraction(v * count)]);
  },
  mosaic: (raster, call) => {
    const across = Math.max(1, call.number('horizontalBlocks'));
    const down = Math.max(1, call.number('verticalBlocks'));
    // The middle of the last block may lie beyond the picture.
    const middle = (place: number, count: number) => Math.min(1, (Math.floor(place * count) + 0.5) / count);
    // Every pixel of a block reads the same place: with 4 blocks across, 0.3 lies in the second
    // and reads from 1.5 / 4 = 0.375.
    const blocks = warpRaster(raster, (u, v) => [middle(u, across), middle(v, down)]);
    return call.number('sharpColors') ? recolored(blocks, call, (value) => Math.floor(value * 8) / 7) : blocks;
  },
  crop: (raster, { number, share }) => {
    // Right and bottom are given as insets and become positions here: an inset of 0.1 on the right
    // puts the edge at 0.9.
    const [left, top, right, bottom] = [share('left'), share('top'), 1 - share('right'), 1 - share('bottom')];
    // Stretches the kept window over the whole picture. It returns before the feather, which
    // therefore has no effect when zooming.
    if (number('zoom')) return warpRaster(raster, (u, v) => [mix(left, right, u), mix(top, bottom, v)]);
    // The smallest softness keeps the two bounds of smoothstep apart when no feather is set.
    const soft = Math.max(1e-5, share('edgeFeather'));
    return kept(raster, (_r, _g, _b, u, v) => between(u, left, right, soft) * between(v, top, bottom, soft));
  },
  'edge-feather': (raster, { number, scale }) => {
    // Pixels of the full frame become pixels of this raster, then parts of its sides: 20 at half
    // scale are 10, about 0.01 of a raster 960 wide.
    const amount = number('amount') * scale;
    const across = amount / raster.width + 1e-5;
    const down = amount / raster.height + 1e-5;
    return kept(raster, (_r, _g, _b, u, v) => smoothstep(0, across, u) * smoothstep(0, across, 1 - u)
      * smoothstep(0, down, v) * smoothstep(0, down, 1 - v));
  },

  'color-key': (raster, { share, number, numbers }) => {
    const [red, green, blue] = numbers('keyColor') as Triple;
    const tolerance = 1.2 * share('colorTolerance');
    // Up to `tolerance` a colour vanishes, from `clear` on it stays whole, and between them it
    // fades. The least gap keeps the bounds apart.
    const clear = tolerance + Math.max(1e-4, share('edgeFeather'));
    // Taken off the share after the fade, so it eats into soft edges: 5 removes 0.25, and pixels
    // kept by less than that disappear.
    const thin = number('edgeThin') / 20;
    return kept(raster, (r, g, b) => {
      const apart = Math.sqrt((r - red) ** 2 + (g - green) ** 2 + (b - blue) ** 2);
      return clamp01(smoothstep(tolerance, clear, apart) - thin);
    });
  },
  'luma-key': (raster, { share, luma }) => {
    const cutoff = share('cutoff');
    // The threshold is the width of the fade above the cutoff, not a second level.
    const clear = cutoff + Math.max(1e-4, share('threshold'));
    return kept(raster, (r, g, b) => smoothstep(cutoff, clear, luma(r, g, b)));
  },
  'alpha-adjust': (raster, { number, share }) => {
    const [ignores, inverts, isMask] = [number('ignoreAlpha'), number('invertAlpha'), number('maskOnly')];
    const opacity = share('opacity');
    return mapPixels(raster, (r, g, b, a) => {
      const before = ignores ? 1 : a;
      // Ignoring comes before inverting: with both set, every pixel becomes transparent. As a
      // mask, the resulting alpha is shown as an opaque grey.
      const alpha = (inverts ? 1 - before : before) * opacity;
      return isMask ? [alpha, alpha, alpha, 1] : [r, g, b, alpha];
    });
  },

  'brightness-contrast': (raster, call) => {
    const [brightness, gain] = [call.share('brightness'), 1 + call.share('contrast')];
    // Brightness is added before the contrast and so grows with it: 0.5 with brightness 0.1 and
    // gain 1.5 gives 0.65.
    return recolored(raster, call, (value) => clamp01((value + brightness - 0.5) * gain + 0.5));
  },
  'proc-amp': (raster, { number, share, carried = FILLING }) => {
    const turn = number('hue') / 360;
    const [saturation, contrast, brightness] = [share('saturation'), share('contrast'), share('brightness')];
    const [isSplit, split] = [number('splitScreen'), share('split')];
    return mapPixels(raster, (r, g, b, a, u, v) => {
      // The split is measured in the picture as `carried` places it, not in the raster. What lies
      // to its right stays untouched.
      if (isSplit && placeInPicture(carried, [u, v])[0] > split) return [r, g, b, a];
      const [hue, before, lightness] = rgbToHsl(r, g, b);
      // The hue is a circle, so it wraps: 0.9 turned by 0.25 becomes 0.15.
      const turned = hslToRgb(fraction(hue + turn), clamp01(before * saturation), lightness);
      // Unlike in brightness-contrast, brightness is added after the contrast and isn't multiplied
      // by it. A contrast of 1 changes nothing.
      const lit = (k: 0 | 1 | 2) => clamp01((turned[k] - 0.5) * contrast + 0.5 + brightness);
      return [lit(0), lit(1), lit(2), a];
    });
  },
  'black-and-white': (raster, call) => recolored(raster, call, (_value, luma) => luma),
  'gamma-correction': (raster, call) => {
    // A gamma above 1 brightens: 2 gives the power 0.5, which lifts 0.25 to 0.5. The floor
    // prevents a division by zero.
    const power = 1 / Math.max(0.01, call.number('gamma'));
    return recolored(raster, call, tabulated((value) => value ** power));
  },
  levels: (raster, call) => {
    const level = (id: string) => call.number(id) / 255;
    const [inBlack, outBlack, outWhite] = [level('inBlack'), level('outBlack'), level('outWhite')];
    // An input white at or below the input black leaves a tiny range, which acts as a hard step at
    // the black level.
    const range = Math.max(1e-4, level('inWhite') - inBlack);
    const power = 1 / Math.max(0.01, call.number('gamma'));
    // The order matters: input range, gamma, output range. The inner clamp keeps negative values
    // from the power, which would make them NaN.
    return recolored(raster, call, tabulated((value) =>
      clamp01(mix(outBlack, outWhite, clamp01((value - inBlack) / range) ** power))));
  },
  posterize: (raster, call) => {
    // At least 2, because the step below divides by `levels - 1`.
    const levels = Math.max(2, Math.floor(call.number('levels')));
    // With 4 levels, 0.6 falls to 2 and comes out as 2 / 3. Full white reaches 4 / 3, and the
    // outer clamp brings it back to 1.
    return recolored(raster, call, (value) => clamp01(Math.floor(clamp01(value) * levels) / (levels - 1)));
  },
  threshold: (raster, call) => {
    // A grey of exactly this level is white, however its luma was rounded.
    const level = call.number('level') / 255 - 1e-4;
    return recolored(raster, call, (_value, luma) => (luma >= level ? 1 : 0));
  },
  solarize: (raster, call) => {
    const threshold = call.share('threshold');
    // The pixel's luma decides for all three channels, so they are inverted together or not at
    // all.
    return recolored(raster, call, (value, luma) => (luma >= threshold ? 1 - value : value));
  },
  tint: (raster, { share, numbers, luma }) => {
    const [black, white, amount] = [numbers('mapBlack'), numbers('mapWhite'), share('amount')];
    return mapPixels(raster, (r, g, b, a) => {
      const l = luma(r, g, b);
      // The luma picks a colour between the two mapped ones, then `amount` sets how far the pixel
      // goes towards it.
      const tinted = (value: number, k: number) => clamp01(mix(value, mix(black[k]!, white[k]!, l), amount));
      return [tinted(r, 0), tinted(g, 1), tinted(b, 2), a];
    });
  },
  'color-balance-rgb': (raster, { number, share, luma }) => {
    const [red, green, blue] = [share('red'), share('green'), share('blue')];
    const preserves = number('preserveLuminosity');
    return mapPixels(raster, (r, g, b, a) => {
      // Scales the result back to the luma it had: a grey of 0.4 doubled to 0.8 gets a gain of
      // 0.5. The floor covers black pixels, and a channel cut at 1 afterwards still loses
      // brightness.
      const gain = preserves ? luma(r, g, b) / Math.max(1e-4, luma(r * red, g * green, b * blue)) : 1;
      return [clamp01(r * red * gain), clamp01(g * green * gain), clamp01(b * blue * gain), a];
    });
  },
  'channel-mixer': (raster, { number, share }) => {
    const mixer = (to: string) => {
      // In a setting's name the output channel comes first, then the input: "rg" is how much green
      // goes into red.
      const [red, green, blue] = [share(`${to}r`), share(`${to}g`), share(`${to}b`)];
      return (r: number, g: number, b: number) => clamp01(r * red + g * green + b * blue);
    };
    const [red, green, blue] = [mixer('r'), mixer('g'), mixer('b')];
    const isGrey = number('monochrome');
    return mapPixels(raster, (r, g, b, a) => {
      const first = red(r, g, b);
      // In monochrome the red mixer alone makes the grey; the settings of the other two are left
      // out.
      return isGrey ? [first, first, first, a] : [first, green(r, g, b), blue(r, g, b), a];
    });
  },

  'gaussian-blur': (raster, { number, scale }) => {
    const radius = number('blurriness') / 2 * scale;
    // 0: both ways, 1: along the rows, 2: down the columns.
    const dimensions = number('dimensions');
    // A radius of 0 leaves that direction unblurred.
    return boxBlur(raster, dimensions === 2 ? 0 : radius, dimensions === 1 ? 0 : radius);
  },
  sharpen: (raster, { share, scale }) => {
    const amount = share('amount') * nearness(scale);
    if (amount <= 0) return raster;
    const { data } = boxBlur(raster, 1);
    // Adds the difference from the mean of the 3 by 3 pixels around: 0.6 beside a mean of 0.5
    // becomes 0.7 at full amount.
    const sharpened = (value: number, at: number) => clamp01(value + (value - data[at]!) * amount);
    return mapPixels(raster, (r, g, b, a, _u, _v, at) => [sharpened(r, at), sharpened(g, at + 1), sharpened(b, at + 2), a]);
  },
  'find-edges': (raster, { number, share, scale }) => {
    const { width, height, data } = raster;
    const [isInverted, original] = [number('invert'), share('blendWithOriginal')];
    const strength = 2 * nearness(scale);
    return mapPixels(raster, (r, g, b, a, u, v, at) => {
      // The picture's last pixels stand for what lies beyond.
      const left = u * width < 1 ? at : at - 4;
      // At pixel centres the last column lies at `width - 0.5`, past this bound. Stepping on from
      // there would read the next row's first pixel.
      const right = u * width > width - 1 ? at : at + 4;
      const above = v * height < 1 ? at : at - width * 4;
      const below = v * height > height - 1 ? at : at + width * 4;
      const drawn = (value: number, k: number) => {
        const across = data[right + k]! - data[left + k]!;
        const down = data[below + k]! - data[above + k]!;
        // The length of the slope between opposite neighbours: 0.3 across and 0.4 down give 0.5,
        // which a strength of 2 makes a full edge.
        const edge = clamp01(strength * Math.sqrt(across * across + down * down));
        // Edges are dark on white, or bright on black when inverted.
        return mix(isInverted ? edge : 1 - edge, value, original);
      };
      return [drawn(r, 0), drawn(g, 1), drawn(b, 2), a];
    });
  },
  ruzudod: (raster, call) => applyRuzudodSoftware(raster, call.instance, call.time, call),
};

/** The picture under an effect at a time in frames from the clip's start. One that can't be drawn leaves it as it is. */
export function applySoftwareEffect(
  raster: Raster, instance: EffectInstance, clipTime: number, measures: Measures,
): Raster {
  const definition = videoEffectById(instance.effectId);
  // Both checks come before the table lookup, whose cast relies on them.
  if (!definition || !isDrawnInSoftware(instance)) return raster;
  const settings = settingsAt(definition, instance.params, clipTime);
  // Later entries win: a setting replaces a measure of the same name, and the instance and time
  // replace either.
  return EFFECTS[instance.effectId as SoftwareEffect](raster, { ...measures, ...settings, instance, time: clipTime });
}
