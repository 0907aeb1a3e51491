import { lumaWeights } from '../../../src/core/color/workingSpace';
import type { StoredParam } from '../../../src/core/model/animation';
import type { ParamDef } from '../../../src/core/model/params';
import type { Placement } from '../../model/frameGraph/placement';
import type { ShaderUniform } from '../shaders/params';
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
  /** How wide a pixel is seen for its height; absent: as wide as high. */
  pixelAspect?: number;
  /** How the frame lies in this picture on which an effect acts, where that was moved along. Absent: they are the same. */
  carried?: Placement;
}

/** Values as shaders get them: switches and menu entries are numbers, colours and places lists of them. */
export interface Settings {
  number: (id: string) => number;
  /** A number of per cent as a fraction. */
  share: (id: string) => number;
  numbers: (id: string) => readonly number[];
}

/** Settings out of the uniforms that a shader would get. */
export function settingsOf(uniforms: readonly ShaderUniform[]): Settings {
  const values = new Map(uniforms.map(({ name, value }) => [name.slice('u_fx_'.length), value]));
  const number = (id: string) => (values.get(id) ?? 0) as number;
  return {
    number,
    share: (id) => number(id) / 100,
    numbers: (id) => values.get(id) as readonly number[],
  };
}

/** The settings of an effect at a time. What is missing or of the wrong kind counts as the default. */
export const settingsAt = (
  definition: { params: readonly ParamDef[] }, stored: Readonly<Record<string, StoredParam>>, time: number,
): Settings => settingsOf(definition.params.flatMap((param) => paramUniform(param, stored[param.id], time, 'u_fx') ?? []));
