import { hexToRgb } from '../../../src/core/color/hexColor';
import type { ParamValue, StoredParam } from '../../../src/core/model/animation';
import { evalParam } from '../../../src/core/model/keyframes';
import type { ParamDef } from '../../../src/core/model/params';
import type { Transition } from '../../../src/core/model/transitions';

/** One value to set before drawing. */
export interface ShaderUniform {
  name: string;
  type: 'float' | 'vec2' | 'vec3' | 'vec4';
  value: number | readonly number[];
  /** It rarely changes: where the processor draws, it is made a constant of the shader, which then does less. */
  isSteady?: boolean;
}

/** Uniforms of effects and of transitions begin with one of these, an underscore follows. */
export type UniformPrefix = 'u_fx' | 'u_tr';

const hasUniform = (param: ParamDef) => !param.cpuOnly && !['curve', 'text', 'font', 'file'].includes(param.type);

/** The position of an option's value; a number is taken as the position itself. Without such an option the first counts. */
export function enumIndex({ options = [] }: ParamDef, value: ParamValue): number {
  if (typeof value === 'number') return value >= 0 && value < options.length ? value : 0;
  return Math.max(0, options.findIndex((option) => option.value === value));
}

const entries = (value: ParamValue, fallback: readonly number[]): number[] =>
  fallback.map((missing, index) => (Array.isArray(value) ? value[index] ?? missing : missing));

function isSame(value: ParamValue, other: ParamValue): boolean {
  if (!Array.isArray(value) || !Array.isArray(other)) return value === other;
  return value.every((part, index) => part === other[index]);
}

/** The uniform of a parameter at a time in frames from the clip's start, or nothing for what no shader can read. */
export function paramUniform(
  param: ParamDef, stored: StoredParam | undefined, time: number, prefix: UniformPrefix,
): ShaderUniform | undefined {
  if (!hasUniform(param)) return undefined;
  const value = stored === undefined ? param.default : evalParam(stored, time);
  const uniform = (type: ShaderUniform['type'], converted: ShaderUniform['value']): ShaderUniform =>
    ({ name: `${prefix}_${param.id}`, type, value: converted, isSteady: isSame(value, param.default) });
  switch (param.type) {
    case 'bool': return { ...uniform('float', value ? 1 : 0), isSteady: true };
    case 'enum': return { ...uniform('float', enumIndex(param, value)), isSteady: true };
    case 'point': return uniform('vec2', entries(value, [0.5, 0.5]));
    case 'color': return uniform('vec3', hexToRgb(String(typeof value === 'string' ? value : param.default)));
    case 'wheel': return uniform('vec3', entries(value, [0, 0, 0]));
    default: return uniform('float', typeof value === 'number' ? value : Number(param.default) || 0);
  }
}

const ANTI_ALIAS_QUALITIES = ['off', 'low', 'medium', 'high'];

/** What a placed transition stores in fields of its own wins over its parameters of the same name. */
function placedUniforms(transition: Partial<Transition>): Record<string, ShaderUniform['value']> {
  return {
    u_tr_borderWidth: transition.borderWidth ?? 0,
    u_tr_borderColor: hexToRgb(transition.borderColor ?? '#000000'),
    u_tr_antiAliasQuality: ANTI_ALIAS_QUALITIES.indexOf(transition.antiAliasQuality ?? 'off'),
  };
}

/** The uniforms of a transition's parameters at a time in frames from the clip's start. */
export function transitionUniforms(params: readonly ParamDef[], transition: Partial<Transition> | undefined, time: number): ShaderUniform[] {
  const placed = transition ? placedUniforms(transition) : {};
  return params
    .flatMap((param) => paramUniform(param, transition?.params?.[param.id], time, 'u_tr') ?? [])
    .map((uniform) => ({ ...uniform, value: placed[uniform.name] ?? uniform.value }));
}

const GLSL_TYPES: Partial<Record<ParamDef['type'], ShaderUniform['type']>> = {
  point: 'vec2', color: 'vec3', wheel: 'vec3',
};

/** Declarations of every uniform that the parameters have, one per line. */
export function declareParams(params: readonly ParamDef[], prefix: UniformPrefix): string {
  const declaration = ({ id, type }: ParamDef) => `uniform ${GLSL_TYPES[type] ?? 'float'} ${prefix}_${id};\n`;
  return params.filter(hasUniform).map(declaration).join('');
}

/** Writes uniform names for the "@id" references of a body, and 0.0 for parameters that have no uniform. */
export function substituteParams(body: string, params: readonly ParamDef[], prefix: UniformPrefix): string {
  const names = new Map(params.map((param) => [param.id, hasUniform(param) ? `${prefix}_${param.id}` : '0.0']));
  return body.replace(/@(\w+)/g, (reference, id: string) => names.get(id) ?? reference);
}
