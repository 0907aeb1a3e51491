import { MessageError } from '../../../packages/app-core/i18n/messageError';
import { markMessage, t } from '../../../packages/app-core/i18n/translator';
import type { Rgb } from './looks';
import { clamp01, mix } from './shaderMath';

/** A colour table as `.cube` files hold it. */
export interface CubeLut {
  title: string;
  /** Points per axis of a 3D table, entries of a 1D one. */
  size: number;
  /** Red, green and blue per entry; in a 3D table red varies fastest, then green, then blue. */
  data: Float32Array;
  /** The inputs that the first and the last point stand for. */
  domainMin: Rgb;
  domainMax: Rgb;
  dimension: 1 | 3;
}

const LARGEST = { 1: 65_536, 3: 256 };
/** Points per axis of a cube that has curves in it: they bend between its own. */
const WITH_CURVES = 64;

type Domain = Pick<CubeLut, 'domainMin' | 'domainMax'>;

const domainOf = (least: number, most: number): Domain => ({ domainMin: [least, least, least], domainMax: [most, most, most] });

const entriesOf = (lut: Pick<CubeLut, 'size' | 'dimension'>) => (lut.dimension === 3 ? lut.size ** 3 : lut.size);

const numbersIn = (line: string) => line.split(/\s+/).map(Number);

/** As many digits a number holds exactly. */
const EXACT_DIGITS = 15;

/**
 * Adds the numbers of a line that has nothing but three plain ones, and answers whether it has. It makes no texts of them:
 * large tables have millions.
 */
function addPlainRow(text: string, from: number, to: number, values: number[]): boolean {
  const before = values.length;
  let at = from;
  const skipBlanks = () => { while (at < to && text.charCodeAt(at) <= 32) at++; };
  for (let field = 0; field < 3; field++) {
    skipBlanks();
    const isNegative = text.charCodeAt(at) === 45;
    if (isNegative) at++;
    let value = 0;
    let digits = 0;
    /** 10 for each digit behind the point. */
    let scale = 0;
    for (; at < to; at++) {
      const digit = text.charCodeAt(at) - 48;
      if (digit >= 0 && digit <= 9) {
        value = value * 10 + digit;
        digits++;
        scale *= 10;
      } else if (digit === -2 && scale === 0) scale = 1;
      else break;
    }
    if (digits === 0 || digits > EXACT_DIGITS || (at < to && text.charCodeAt(at) > 32)) break;
    values.push((isNegative ? -value : value) / (scale || 1));
  }
  skipBlanks();
  if (at === to && values.length === before + 3) return true;
  values.length = before;
  return false;
}

/** Some programs write a curve for each channel before the cube: what both do together, as one cube. */
function withCurves(curves: CubeLut, cube: CubeLut): CubeLut {
  const { domainMin, domainMax } = curves;
  const input = (rgb: Rgb) => rgb.map((share, channel) => mix(domainMin[channel]!, domainMax[channel]!, share)) as Rgb;
  const lut = bakeLookLut((rgb) => sampleCubeLut(cube, sampleCubeLut(curves, input(rgb))), Math.max(WITH_CURVES, cube.size), cube.title);
  return { ...lut, domainMin, domainMax };
}

/** Reads the text of a `.cube` file. Lines that mean nothing here are skipped. */
export function parseCubeLut(text: string): CubeLut {
  let title = '';
  /** By dimension. */
  const sizes = new Map<1 | 3, number>();
  const domain: Partial<Domain> = {};
  /** The domain as some programs write it, by dimension: one for all channels. */
  const ranges = new Map<1 | 3, Domain>();
  const values: number[] = [];
  const channelsIn = (line: string, missing: number): Rgb => {
    const [, red = missing, green = missing, blue = missing] = numbersIn(line);
    return [red, green, blue];
  };

  for (let from = 0, to = 0; from < text.length; from = to + 1) {
    to = text.indexOf('\n', from);
    if (to < 0) to = text.length;
    if (addPlainRow(text, from, to, values)) continue;
    const line = text.slice(from, to).trim();
    if (!line || line.startsWith('#')) continue;
    const keyword = /^(TITLE|LUT_[13]D_(?:SIZE|INPUT_RANGE)|DOMAIN_MIN|DOMAIN_MAX)/i.exec(line)?.[1]?.toUpperCase();
    if (keyword === 'TITLE') {
      title = line.slice(5).trim().replace(/^"/, '').replace(/"$/, '');
    } else if (keyword === 'DOMAIN_MIN') {
      domain.domainMin = channelsIn(line, 0);
    } else if (keyword === 'DOMAIN_MAX') {
      domain.domainMax = channelsIn(line, 1);
    } else if (keyword) {
      const dimension = keyword.startsWith('LUT_3D') ? 3 : 1;
      const [, first = 0, last = 1] = numbersIn(line);
      if (keyword.endsWith('SIZE')) sizes.set(dimension, first);
      else ranges.set(dimension, domainOf(first, last));
    } else {
      const row = numbersIn(line);
      if (row.length >= 3 && row.every(Number.isFinite)) values.push(...row.slice(0, 3));
    }
  }

  const tableOf = (dimension: 1 | 3, from = 0): CubeLut => {
    const size = sizes.get(dimension);
    if (!size) throw new MessageError(markMessage('cube LUT: missing LUT_3D_SIZE / LUT_1D_SIZE'));
    if (!Number.isInteger(size) || size < 2 || size > LARGEST[dimension]) {
      throw new MessageError(markMessage('cube LUT: a size must be a whole number from 2 to {largest}'), { largest: LARGEST[dimension] });
    }
    const expected = entriesOf({ size, dimension }) * 3;
    if (values.length < from + expected) {
      const got = String(Math.max(0, values.length - from));
      throw new MessageError(markMessage('cube LUT: expected {expected} values, got {got}'), { expected: String(expected), got });
    }
    return { title, size, data: new Float32Array(values.slice(from, from + expected)), ...ranges.get(dimension) ?? domainOf(0, 1), dimension };
  };
  const isCube = sizes.get(3) !== undefined && !sizes.get(1);
  const table = { ...tableOf(isCube ? 3 : 1), ...domain };
  return sizes.get(3) && !isCube ? withCurves(table, tableOf(3, table.data.length)) : table;
}

/** The text of a `.cube` file. */
export function formatCubeLut(lut: CubeLut): string {
  // The format has no escapes: a title must end neither its line nor its quotes.
  const title = lut.title.replace(/\s+/g, ' ').replaceAll('"', "'").trim();
  const lines = title ? [`TITLE "${title}"`] : [];
  lines.push(`LUT_${lut.dimension}D_SIZE ${lut.size}`);
  lines.push(`DOMAIN_MIN ${lut.domainMin.join(' ')}`, `DOMAIN_MAX ${lut.domainMax.join(' ')}`);
  for (let entry = 0; entry < entriesOf(lut); entry++) {
    lines.push(Array.from(lut.data.subarray(entry * 3, entry * 3 + 3), (value) => value.toFixed(6)).join(' '));
  }
  return `${lines.join('\n')}\n`;
}

/** A 3D table of a colour function over 0 to 1. */
export function bakeLookLut(color: (rgb: Rgb) => readonly number[], size = 33, title = t('Movri look')): CubeLut {
  const data = new Float32Array(size ** 3 * 3);
  let at = 0;
  for (let blue = 0; blue < size; blue++) {
    for (let green = 0; green < size; green++) {
      for (let red = 0; red < size; red++) {
        const result = color([red / (size - 1), green / (size - 1), blue / (size - 1)]);
        for (let channel = 0; channel < 3; channel++) data[at++] = clamp01(result[channel] ?? 0);
      }
    }
  }
  return { title, size, data, domainMin: [0, 0, 0], domainMax: [1, 1, 1], dimension: 3 };
}

/** Whether a table is a cube over 0 to 1: the only kind that shaders sample, and FFmpeg passes over where a domain begins. */
export const isPlainCube = ({ dimension, domainMin, domainMax }: CubeLut): boolean =>
  dimension === 3 && domainMin.every((value) => value === 0) && domainMax.every((value) => value === 1);

/** The table's answer for a colour, mixed from the entries around it. */
export function sampleCubeLut(lut: CubeLut, rgb: Readonly<Rgb>): Rgb {
  const { size, data, domainMin, domainMax } = lut;
  const place = (channel: 0 | 1 | 2) => {
    const range = domainMax[channel] - domainMin[channel];
    const at = (range > 0 ? clamp01((rgb[channel] - domainMin[channel]) / range) : 0) * (size - 1);
    const low = Math.min(size - 2, Math.floor(at));
    return { low, share: at - low };
  };
  const value = (entry: number, channel: number) => data[entry * 3 + channel] ?? 0;

  if (lut.dimension === 1) {
    const along = (channel: 0 | 1 | 2) => {
      const { low, share } = place(channel);
      return mix(value(low, channel), value(low + 1, channel), share);
    };
    return [along(0), along(1), along(2)];
  }
  const [red, green, blue] = [place(0), place(1), place(2)];
  const edge = (greenStep: number, blueStep: number, channel: number) => {
    const entry = ((blue.low + blueStep) * size + green.low + greenStep) * size + red.low;
    return mix(value(entry, channel), value(entry + 1, channel), red.share);
  };
  const inside = (channel: number) => mix(
    mix(edge(0, 0, channel), edge(1, 0, channel), green.share),
    mix(edge(0, 1, channel), edge(1, 1, channel), green.share),
    blue.share,
  );
  return [inside(0), inside(1), inside(2)];
}

/** A larger table is baked down to this: an atlas is as wide as the square of its size. */
const LARGEST_ATLAS = 64;

export const exceedsAtlas = ({ dimension, size }: CubeLut): boolean => dimension === 3 && size > LARGEST_ATLAS;

/** A 3D table over 0 to 1 that fits an atlas, whatever the file held. */
export function atlasReady(lut: CubeLut): CubeLut {
  if (isPlainCube(lut) && lut.size <= LARGEST_ATLAS) return lut;
  const size = lut.dimension === 3 ? Math.min(lut.size, LARGEST_ATLAS) : LARGEST_ATLAS;
  return bakeLookLut((rgb) => sampleCubeLut(lut, rgb), size, lut.title);
}

export interface LutAtlas {
  width: number;
  height: number;
  /** RGBA, first row first. */
  data: Float32Array;
}

/** A 3D table as a picture: its blue slices side by side, red along each slice, green down the rows. */
export function packLutAtlas(lut: Pick<CubeLut, 'size' | 'data'>): LutAtlas {
  const { size, data } = lut;
  const atlas = new Float32Array(size ** 3 * 4);
  for (let blue = 0; blue < size; blue++) {
    for (let green = 0; green < size; green++) {
      for (let red = 0; red < size; red++) {
        const from = ((blue * size + green) * size + red) * 3;
        const to = (green * size * size + blue * size + red) * 4;
        atlas.set(data.subarray(from, from + 3), to);
        atlas[to + 3] = 1;
      }
    }
  }
  return { width: size * size, height: size, data: atlas };
}
