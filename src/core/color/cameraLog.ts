import type { CubeLut } from './cubeLut';
import { bakeLookLut } from './cubeLut';

/** Camera code values, 0 to 1, to scene-linear light, where 0.18 is middle grey. */

export const decodeLogC = (code: number) =>
  (code > 0.1496582 ? (10 ** ((code - 0.385537) / 0.24719) - 0.052272) / 5.555556 : (code - 0.092809) / 5.367655);

export function decodeSLog3(code: number): number {
  const cut = 171.2102946929;
  const code10 = code * 1023;
  return code10 >= cut ? 10 ** ((code10 - 420) / 261.5) * 0.19 - 0.01 : (code10 - 95) * 0.01125 / (cut - 95);
}

export const decodeVLog = (code: number) =>
  (code < 0.181 ? (code - 0.125) / 5.6 : 10 ** ((code - 0.598206) / 0.241514) - 0.00873);

export const decodeCLog = (code: number) => (10 ** ((code - 0.0730597) / 0.529136) - 1) / 10.1596;

export const rec709Oetf = (linear: number) =>
  (linear < 0.018 ? 4.5 * Math.max(0, linear) : 1.099 * linear ** 0.45 - 0.099);

export const rec709ToLinear = (code: number) => (code < 0.081 ? code / 4.5 : ((code + 0.099) / 1.099) ** (1 / 0.45));

const CONVERSIONS = new Map<string, (code: number) => number>([
  ['alexa-logc-rec709', (code) => rec709Oetf(decodeLogC(code))],
  ['slog3-rec709', (code) => rec709Oetf(decodeSLog3(code))],
  ['vlog-rec709', (code) => rec709Oetf(decodeVLog(code))],
  ['clog-rec709', (code) => rec709Oetf(decodeCLog(code))],
  ['rec709-to-linear', rec709ToLinear],
]);

/** The table of a built-in conversion; fails for an id without one. */
export function logConversionLut(id: string, size = 33): CubeLut {
  const convert = CONVERSIONS.get(id);
  if (!convert) throw new Error(`No colour conversion is named ${id}`);
  return bakeLookLut((rgb) => rgb.map(convert), size, id);
}

/** The table of an input LUT's id, or nothing where it has none ("none", "custom"). */
export const inputLutById = (id: string): CubeLut | undefined =>
  (CONVERSIONS.has(id) ? logConversionLut(id, 17) : undefined);
