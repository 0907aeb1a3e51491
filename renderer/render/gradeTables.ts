/*
 * Finds the two colour tables of a grade, one for its input and one for its look, with a neutral
 * table where there is none. Built-in tables are made on first use and then kept; tables from
 * files are asked for on each call, because they may arrive later.
 */
import { inputLutById } from '../../src/core/color/cameraLog';
import type { CubeLut } from '../../src/core/color/cubeLut';
import { bakeLookLut } from '../../src/core/color/cubeLut';
import { applyLook, CREATIVE_LOOKS } from '../../src/core/color/looks';
import type { EffectInstance } from '../../src/core/model/effects';
import { evalStringParam } from '../../src/core/model/keyframes';
import { lutFile } from './files/lutFiles';

const NEUTRAL = bakeLookLut((rgb) => rgb, 2, '');

/**
 * Input tables and looks share this map, so an id must not stand for one of each.
 */
const builtIn = new Map<string, CubeLut>();

function once(id: string, make: () => CubeLut | undefined): CubeLut {
  let lut = builtIn.get(id);
  // An id without a table is stored as neutral, which saves looking for it again.
  if (!lut) builtIn.set(id, lut = make() ?? NEUTRAL);
  return lut;
}

function lookTable(id: string): CubeLut | undefined {
  const look = CREATIVE_LOOKS.find((row) => row.id === id);
  return look && bakeLookLut((rgb) => applyLook(look, rgb), 33, look.name);
}

/** The colour tables that a grade applies. What has none, or none yet, changes nothing. */
export function gradeTables({ params }: Pick<EffectInstance, 'params'>): { input: CubeLut; look: CubeLut } {
  const input = evalStringParam(params.inputLUT, 0, 'none');
  const look = evalStringParam(params.look, 0, 'none');
  const ofFile = (param: string) => lutFile(evalStringParam(params[param])) ?? NEUTRAL;
  return {
    input: input === 'custom' ? ofFile('inputLUTFile') : once(input, () => inputLutById(input)),
    look: look === 'custom' ? ofFile('lookFile') : once(look, () => lookTable(look)),
  };
}
