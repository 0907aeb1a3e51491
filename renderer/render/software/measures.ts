import { lumaWeights } from '../../../src/core/color/workingSpace';
import type { StoredParam } from '../../../src/core/model/animation';
import type { ParamDef } from '../../../src/core/model/params';
import { paramUniform } from '../shaders/params';

/** How bright a colour is in the working colour space. */
export type Luma = (red: number, green: number, blue: number) => number;

export function softwareLuma(space?: string): Luma {
  const [red, green, blue] = lumaWeights(space);
  return (r, g, b) => red * r + green * g + blue * b;
}

/** What a drawing goes by, besides settings. */
export interface Measures {
  luma: Luma;
  /** Pixels of this picture for each one at full size: lengths that people set in pixels follow it. */
  scale: number;
}

/** Values as shaders get them: switches and menu entries are numbers, colours and places lists of them. */
export interface Settings {
  number: (id: string) => number;
  /** A number of per cent as a fraction. */
  share: (id: string) => number;
  numbers: (id: string) => readonly number[];
}

/** The settings of an effect or a transition at a time. What is missing or of the wrong kind counts as the default. */
export function settingsAt(
  definition: { params: readonly ParamDef[] }, stored: Readonly<Record<string, StoredParam>>, time: number,
): Settings {
  const values = new Map(definition.params.map((param) =>
    [param.id, paramUniform(param, stored[param.id], time, 'u_fx')?.value ?? 0] as const));
  const number = (id: string) => values.get(id) as number;
  return {
    number,
    share: (id) => number(id) / 100,
    numbers: (id) => values.get(id) as readonly number[],
  };
}
