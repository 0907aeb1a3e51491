import type { ParamValue, StoredParam } from './animation';
import { staticParam } from './animation';

export type ParamType =
  | 'number' | 'percent' | 'angle' | 'point' | 'color' | 'bool' | 'enum' | 'wheel' | 'curve' | 'text' | 'font' | 'file';

export interface ParamOption {
  /** What instances store: a text, or a number where the value is one (a mains frequency). */
  value: string | number;
  label: string;
}

/** One parameter of an effect or a transition. Its id and its options' values are part of the project file. */
export interface ParamDef {
  id: string;
  name: string;
  type: ParamType;
  default: ParamValue;
  min?: number;
  max?: number;
  unit?: string;
  step?: number;
  options?: readonly ParamOption[];
  group?: string;
  /** False: instances store the bare value, without keyframes. */
  keyframable?: boolean;
  /** The value is read outside the shader only. */
  cpuOnly?: boolean;
}

/** Laid over a factory's result last. */
export type ParamExtra = Partial<ParamDef>;

export const numberParam = (id: string, name: string, value: number, min: number, max: number, extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'number', default: value, min, max, ...extra });

export const percentParam = (id: string, name: string, value: number, min = 0, max = 100, extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'percent', default: value, min, max, unit: '%', ...extra });

export const angleParam = (id: string, name: string, value = 0, extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'angle', default: value, min: -3600, max: 3600, unit: '°', ...extra });

export const pointParam = (id: string, name: string, value: [number, number], extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'point', default: value, ...extra });

export const colorParam = (id: string, name: string, value = '#ffffff', extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'color', default: value, ...extra });

export const boolParam = (id: string, name: string, value = false, extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'bool', default: value, ...extra });

export const enumParam = (id: string, name: string, value: string | number, options: readonly ParamOption[], extra: ParamExtra = {}): ParamDef =>
  ({ id, name, type: 'enum', default: value, options, ...extra });

/** New values for every parameter of a definition, sharing nothing with it. */
export function defaultParamValues(definition: { params: readonly ParamDef[] }): Record<string, StoredParam> {
  return Object.fromEntries(definition.params.map((param) => {
    const value = Array.isArray(param.default) ? [...param.default] : param.default;
    return [param.id, param.keyframable === false ? value : staticParam(value)];
  }));
}

/** Stored values, and new ones for parameters that have none yet. */
export const completeParams = (definition: { params: readonly ParamDef[] }, stored: Readonly<Record<string, StoredParam>>): Record<string, StoredParam> =>
  ({ ...defaultParamValues({ params: definition.params.filter(({ id }) => !(id in stored)) }), ...stored });
