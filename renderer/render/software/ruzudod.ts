import { RUZUDOD_EFFECT } from '../../../src/core/catalogue/effects/ruzudod';
import type { CubeLut } from '../../../src/core/color/cubeLut';
import { bakeLookLut } from '../../../src/core/color/cubeLut';
import { curveSamples, sampledCurve } from '../../../src/core/color/curves';
import type { Rgb } from '../../../src/core/color/looks';
import { clamp01, mix, smoothstep } from '../../../src/core/color/shaderMath';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalParam } from '../../../src/core/model/keyframes';
import { idleGradeSections } from '../idleGrade';
import { aspectOf, FILLING } from '../../model/frameGraph/placement';
import type { Luma, Measures, Settings } from './measures';
import { settingsAt } from './measures';
import type { Raster } from './raster';
import { copyOf, makeRaster } from './raster';

/**
 * A section of the grade: changes the colours of a picture, beyond 0 and 1 if need be. Each has a loop of its own, since
 * a call for every pixel would take longer than the section itself.
 */
type Section = (picture: Raster) => void;

interface Grade extends Settings, Omit<Measures, 'scale'> {
  /** A curve's height at 0 to 1. One that is missing changes nothing. */
  curve: (id: string) => (x: number) => number;
}

const darkness = (luma: number) => 1 - smoothstep(0, 0.5, luma);
const brightness = (luma: number) => smoothstep(0.5, 1, luma);

/** Every section has its twin in the catalogue's grade. */
const SECTIONS: Record<string, (grade: Grade) => Section> = {
  basicEnabled({ number, share, luma }) {
    const exposure = 2 ** number('exposure');
    const red = exposure * (1 + 0.35 * share('temperature'));
    const green = exposure * (1 + 0.12 * share('tint'));
    const blue = exposure * (1 - 0.35 * share('temperature'));
    // Beyond these, bright tones would become darker than midtones, and black brighter than grey.
    const highlights = share('highlights') / (1 + 3 * Math.max(0, -share('highlights')));
    const shadows = Math.min(share('shadows'), (1 + share('shadows')) / 3) / 2;
    const [whites, blacks] = [1 + share('whites') / 2, share('blacks') / 4];
    const [contrast, saturation] = [1 + share('contrast'), share('saturation')];
    return ({ data }) => {
      for (let at = 0; at < data.length; at += 4) {
        const r = data[at]! * red;
        const g = data[at + 1]! * green;
        const b = data[at + 2]! * blue;
        const l = luma(r, g, b);
        // Both act on every channel alike: a factor, then an offset.
        const gain = (1 + highlights * brightness(l)) * whites * contrast;
        const offset = (shadows * darkness(l) * whites + blacks - 0.5) * contrast + 0.5;
        data[at] = mix(l, r, saturation) * gain + offset;
        data[at + 1] = mix(l, g, saturation) * gain + offset;
        data[at + 2] = mix(l, b, saturation) * gain + offset;
      }
    };
  },
  curvesEnabled({ curve }) {
    const all = curve('rgbCurve');
    const channels = [curve('redCurve'), curve('greenCurve'), curve('blueCurve')];
    return ({ data }) => channels.forEach((channel, k) => {
      for (let at = k; at < data.length; at += 4) data[at] = channel(all(data[at]!));
    });
  },
  wheelsEnabled({ share, numbers, luma }) {
    const offsets = (tone: string) =>
      numbers(`${tone}Wheel`).map((offset) => offset + share(`${tone}Luma`)) as Rgb;
    const [shadows, midtones, highlights] = [offsets('shadows'), offsets('midtones'), offsets('highlights')];
    return ({ data }) => {
      for (let at = 0; at < data.length; at += 4) {
        const l = luma(clamp01(data[at]!), clamp01(data[at + 1]!), clamp01(data[at + 2]!));
        const dark = darkness(l);
        const bright = brightness(l);
        for (let k = 0; k < 3; k++) {
          data[at + k]! += shadows[k]! * dark + midtones[k]! * (1 - dark - bright) + highlights[k]! * bright;
        }
      }
    };
  },
  vignetteEnabled({ number, share, pixelAspect, carried = FILLING }) {
    // 1: shaped like the frame, 0: a circle.
    const oval = clamp01(1 - share('vignetteRoundness') / 2);
    const middle = 0.1 + 1.9 * share('vignetteMidpoint');
    const feather = Math.max(0.001, share('vignetteFeather'));
    const amount = number('vignetteAmount') / 2;
    return (picture) => {
      const { width, height, data } = picture;
      const across = mix(aspectOf({ ...picture, pixelAspect }), 1, oval);
      for (let row = 0, at = 0; row < height; row++) {
        const v = (row + 0.5) / height;
        for (let column = 0; column < width; column++, at += 4) {
          const u = (column + 0.5) / width;
          const x = (2 * (carried.x[0] * u + carried.x[1] * v + carried.x[2]) - 1) * across;
          const y = 2 * (carried.y[0] * u + carried.y[1] * v + carried.y[2]) - 1;
          const shade = amount * smoothstep(middle - feather, middle + feather, Math.sqrt(x * x + y * y));
          for (let k = at; k < at + 3; k++) data[k]! += shade;
        }
      }
    };
  },
};

function curveOf({ params }: EffectInstance, id: string, time: number): (x: number) => number {
  const points = evalParam(params[id], time);
  if (!Array.isArray(points)) return clamp01;
  const samples = curveSamples(points);
  return (x) => sampledCurve(samples, x);
}

/** The sections of a grade that change something, in order. */
function sectionsAt(instance: EffectInstance, time: number, measures: Omit<Measures, 'scale'>): Section[] {
  const settings = settingsAt(RUZUDOD_EFFECT, instance.params, time);
  const idle = idleGradeSections(instance, time);
  return Object.entries(SECTIONS).flatMap(([name, section]) => (settings.number(name) && !idle.has(name)
    ? section({ ...settings, ...measures, curve: (id) => curveOf(instance, id, time) })
    : []));
}

/**
 * A grade's basic correction, RGB curves, wheels and vignette. Looks, colour tables, hue and saturation curves and the
 * secondary correction need the graphics card.
 */
export function applyRuzudodSoftware(raster: Raster, instance: EffectInstance, clipTime: number, measures: Measures): Raster {
  const picture = copyOf(raster);
  const { data } = picture;
  for (const section of sectionsAt(instance, clipTime, measures)) section(picture);
  for (let at = 0; at < data.length; at++) data[at] = clamp01(data[at]!);
  return picture;
}

/** What the same does to every colour at the clip's start, as a table. A vignette isn't a colour's. */
export function ruzudodLut(instance: EffectInstance, title: string, luma: Luma): CubeLut {
  const params = { ...instance.params, vignetteEnabled: false };
  const sections = sectionsAt({ ...instance, params }, 0, { luma });
  const pixel = makeRaster(1, 1);
  return bakeLookLut((rgb) => {
    pixel.data.set(rgb);
    for (const section of sections) section(pixel);
    return Array.from(pixel.data);
  }, 33, title);
}
