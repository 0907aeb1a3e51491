import type { EffectDef, EffectInstance } from '../../../src/core/model/effects';
import type { Transition, TransitionDef } from '../../../src/core/model/transitions';
import type { ShaderUniform } from './params';
import { declareParams, paramUniform, substituteParams, transitionUniforms } from './params';
import { CARRIED_GLSL, SHADER_PRELUDE, shaderPrelude } from './prelude';

/** A complete fragment shader. Its text never depends on values, so it names a compiled program. */
export interface ShaderSpec {
  fragment: string;
  uniforms: ShaderUniform[];
  /** How often it is drawn in a row, each pass reading the one before. At least 1. */
  passes: number;
  /** Reads earlier frames. */
  temporal: boolean;
  /** Reads its inputs at its own pixel only. */
  pointwise: boolean;
}

const NEIGHBOURS = /\b(SAMPLE|SAMPLE_A|SAMPLE_B|MATTE|HISTORY|u_stage|u_stageB)\b/;
const isPointwise = ({ glsl, passes = 1 }: { glsl?: string; passes?: number }) =>
  passes === 1 && !NEIGHBOURS.test(glsl ?? '');

/** A line by which a shader that fails to compile is known again. */
const title = ({ id = 'unnamed' }: { id?: string }) => `// Draws ${id}`;

/** What a shader's text says that it draws. */
export const titleOf = (fragment: string): string => /^\/\/ Draws (.+)$/m.exec(fragment)?.[1] ?? 'A shader';

/** Shader texts by definition, then by colour space and form. */
type TextCache<Definition extends object> = WeakMap<Definition, Map<string, string>>;

function cachedText<Definition extends object>(
  cache: TextCache<Definition>, definition: Definition, space: string, write: () => string,
): string {
  let texts = cache.get(definition);
  if (!texts) cache.set(definition, texts = new Map());
  let text = texts.get(space);
  if (text === undefined) texts.set(space, text = write());
  return text;
}

const effectTexts: TextCache<Pick<EffectDef, 'params'>> = new WeakMap();
const transitionTexts: TextCache<Pick<TransitionDef, 'params'>> = new WeakMap();

/**
 * The shader of an effect at `time`, in frames from the clip's start. Nothing for an effect that draws nothing. `isCarried`: it acts on
 * a frame that was moved along with its picture.
 */
export function buildEffectShader(
  definition: Pick<EffectDef, 'params' | 'glsl' | 'passes' | 'temporal'> & { id?: string },
  instance: Pick<EffectInstance, 'params'> | undefined,
  time: number,
  space = 'rec709',
  isCarried = false,
): ShaderSpec | undefined {
  const { glsl, params } = definition;
  if (!glsl) return undefined;
  const fragment = cachedText(effectTexts, definition, `${space} ${isCarried}`, () => `${shaderPrelude(space)}
${title(definition)}
${isCarried ? CARRIED_GLSL : ''}${declareParams(params, 'u_fx')}
vec4 applyEffect(vec4 c, vec2 uv) {
${substituteParams(glsl, params, 'u_fx')}
}
uniform sampler2D u_mask;
uniform float u_masked;
void main() {
  vec4 c = stageInput();
  vec4 result = applyEffect(c, ${isCarried ? 'ownPlace(v_uv)' : 'v_uv'});
  if (u_masked > 0.5) {
    // Colours count by their alpha, or a title would get a dark rim. Where nothing is left of it, its colour stays for blurs.
    float share = texture(u_mask, v_uv).a, alpha = mix(c.a, result.a, share);
    result = vec4(mix(c.rgb, result.rgb, alpha > 0.0001 ? share * result.a / alpha : share), alpha);
  }
  fragColor = finished(result);
}
`);
  return {
    fragment,
    uniforms: params.flatMap((param) => paramUniform(param, instance?.params[param.id], time, 'u_fx') ?? []),
    passes: Math.max(1, definition.passes ?? 1),
    temporal: definition.temporal === true,
    pointwise: isPointwise(definition),
  };
}

/**
 * The shader of a transition. `progress` runs from 0 (all outgoing) to 1 (all incoming), `time` is in frames from the
 * clip's start.
 */
export function buildTransitionShader(
  definition: Pick<TransitionDef, 'params' | 'glsl'> & { id?: string },
  transition: Partial<Transition> | undefined,
  progress: number,
  time: number,
  space = 'rec709',
): ShaderSpec | undefined {
  const { glsl, params } = definition;
  if (!glsl) return undefined;
  const fragment = cachedText(transitionTexts, definition, space, () => `${shaderPrelude(space)}
${title(definition)}
uniform float u_progress;
${declareParams(params, 'u_tr')}
vec4 applyTransition(vec4 a, vec4 b, float p, vec2 uv) {
${substituteParams(glsl, params, 'u_tr')}
}
void main() { fragColor = finished(applyTransition(stageInput(), stageBInput(), clamp(u_progress, 0.0, 1.0), v_uv)); }
`);
  return {
    fragment,
    uniforms: [{ name: 'u_progress', type: 'float', value: progress }, ...transitionUniforms(params, transition, time)],
    passes: 1,
    temporal: false,
    pointwise: isPointwise({ glsl }),
  };
}

/** An effect whose result is there already, on `u_stageB`: what is left to do is its mask. */
export const READY_EFFECT = { params: [], glsl: 'return stageBInput();' };

/** Writes `u_stage` unchanged. */
export const COPY_SHADER = `${SHADER_PRELUDE}
void main() { fragColor = finished(stageInput()); }
`;
