import { markMessage, t } from '../../../packages/app-core/i18n/translator';
import { LUMA_COEFFICIENTS } from '../color/workingSpace';
import type { EffectDef, EffectInstance } from '../model/effects';
import { evalNumberParam } from '../model/keyframes';
import { numberParam } from '../model/params';
import { videoEffectDef } from './define';
import type { GradeNode, NodeGraph } from './nodeGraph';
import { gradeNodeOrder, graphOf } from './nodeGraph';

const row = <Id extends string>(id: Id, name: string, value: number, min: number, max: number) =>
  ({ id, name, default: value, min, max });

/** What every grade node has: a correction, then the colours and the window that it is limited to. */
export const GRADE_PARAMS = [
  row('exposure', t('Exposure'), 0, -4, 4),
  row('contrast', t('Contrast'), 0, -100, 100),
  row('pivot', t('Pivot'), 43.5, 0, 100),
  row('saturation', t('Saturation'), 100, 0, 200),
  row('temperature', t('Temperature'), 0, -100, 100),
  row('tint', t('Tint'), 0, -100, 100),
  row('liftR', t('Lift red'), 0, -1, 1),
  row('liftG', t('Lift green'), 0, -1, 1),
  row('liftB', t('Lift blue'), 0, -1, 1),
  row('gammaR', t('Gamma red'), 1, 0.2, 4),
  row('gammaG', t('Gamma green'), 1, 0.2, 4),
  row('gammaB', t('Gamma blue'), 1, 0.2, 4),
  row('gainR', t('Gain red'), 1, 0, 4),
  row('gainG', t('Gain green'), 1, 0, 4),
  row('gainB', t('Gain blue'), 1, 0, 4),
  row('qOn', t('Qualifier'), 0, 0, 1),
  row('qHue', t('Hue'), 0, 0, 360),
  row('qWidth', t('Hue width'), 360, 0, 360),
  row('qSatMin', t('Minimum saturation'), 0, 0, 100),
  row('qLumMin', t('Minimum luma'), 0, 0, 100),
  row('qLumMax', t('Maximum luma'), 100, 0, 100),
  row('qSoft', t('Softness'), 10, 0, 100),
  // 0 none, 1 an ellipse, 2 a gradient.
  row('wShape', t('Window'), 0, 0, 2),
  row('wX', t('Window centre X'), 0.5, -1, 2),
  row('wY', t('Window centre Y'), 0.5, -1, 2),
  row('wRx', t('Window width'), 0.3, 0.01, 2),
  row('wRy', t('Window height'), 0.3, 0.01, 2),
  row('wAngle', t('Window angle'), 0, -180, 180),
  row('wSoft', t('Window softness'), 20, 0, 100),
  row('wInvert', t('Invert window'), 0, 0, 1),
  row('mix', t('Key mix'), 100, 0, 100),
] as const;

type GradeParam = (typeof GRADE_PARAMS)[number]['id'];

/** The id under which an instance stores a node's parameter. */
export const nodeParamKey = (nodeId: string, param: string): string => `${nodeId}_${param}`;

/** Every parameter of a new node. */
export const nodeDefaults = (nodeId: string): Record<string, number> =>
  Object.fromEntries(GRADE_PARAMS.map((param) => [nodeParamKey(nodeId, param.id), param.default]));

const compiled = new Map<string, EffectDef>();
const KEPT_GRAPHS = 64;

/** The effect that draws the instance's graph. One graph gives one definition, so that its shader is written once. */
export function nodeGradeDef(instance: Pick<EffectInstance, 'params'>): EffectDef {
  const graph = graphOf(instance);
  const text = JSON.stringify(graph);
  let definition = compiled.get(text);
  if (!definition) {
    definition = compile(graph);
    const [oldest] = compiled.keys();
    if (compiled.size >= KEPT_GRAPHS && oldest !== undefined) compiled.delete(oldest);
    compiled.set(text, definition);
  }
  return definition;
}

function compile(graph: NodeGraph): EffectDef {
  const order = gradeNodeOrder(graph);
  const drawn = new Set(order.map((node) => node.id));
  const colorOf = (id?: string) => (id !== undefined && drawn.has(id) ? `color_${id}` : 'c.rgb');
  const write = (node: GradeNode) => {
    const color = `color_${node.id}`;
    const key = `key_${node.id}`;
    const [first] = node.inputs;
    if (node.kind === 'grade') {
      return node.enabled ? gradeText(node.id, colorOf(first)) : `vec3 ${color} = ${colorOf(first)};\nfloat ${key} = 0.0;`;
    }
    const lines = [`vec3 ${color} = ${colorOf(first)};`, `float ${key} = 1.0;`];
    if (node.enabled && node.kind === 'parallel') {
      // The corrections of all branches, measured against what the first one was given, add up.
      const base = colorOf(order.find((other) => other.id === first)?.inputs[0]);
      lines[0] = `vec3 ${color} = ${[base, ...node.inputs.map((input) => `(${colorOf(input)} - ${base})`)].join(' + ')};`;
    } else if (node.enabled) {
      for (const input of node.inputs.slice(1)) {
        if (drawn.has(input)) lines.push(`${color} = mix(${color}, color_${input}, key_${input});`);
      }
    }
    return lines.join('\n');
  };
  return videoEffectDef({
    id: 'node-grade',
    name: t('Color Nodes'),
    category: markMessage('Color Correction'),
    params: order.filter((node) => node.kind === 'grade').flatMap((node) => GRADE_PARAMS.map((param) =>
      numberParam(nodeParamKey(node.id, param.id), `${node.name}: ${param.name}`, param.default, param.min, param.max))),
    glsl: `${order.map(write).join('\n')}\nreturn vec4(clamp(${colorOf(graph.output)}, 0.0, 1.0), c.a);`,
  });
}

/** GLSL that declares a node's colour and its key, the strength of the correction here. {@link gradeColor} is its twin. */
function gradeText(id: string, input: string): string {
  const param = (name: GradeParam) => `@${nodeParamKey(id, name)}`;
  const rgb = (name: 'lift' | 'gamma' | 'gain') => `vec3(${param(`${name}R`)}, ${param(`${name}G`)}, ${param(`${name}B`)})`;
  return `vec3 color_${id};
float key_${id};
{
  vec3 i = ${input};
  vec3 y = i * exp2(${param('exposure')});
  y = (y + ${rgb('lift')} * (1.0 - y)) * ${rgb('gain')};
  y = safePow(y, 1.0 / max(${rgb('gamma')}, 0.01));
  float pivot = ${param('pivot')} / 100.0;
  y = (y - pivot) * (1.0 + ${param('contrast')} / 100.0) + pivot;
  float warmth = ${param('temperature')} / 250.0, tint = ${param('tint')} / 500.0;
  y *= vec3(1.0 + warmth + tint, 1.0 - 2.0 * tint, 1.0 - warmth + tint);
  y = mix(vec3(luma(y)), y, ${param('saturation')} / 100.0);

  float key = ${param('mix')} / 100.0;
  if (${param('qOn')} > 0.5) {
    vec3 hsl = rgb2hsl(clamp(i, 0.0, 1.0));
    float l = luma(i);
    float soft = max(0.001, ${param('qSoft')} / 100.0);
    float low = soft * 0.5, high = soft * 0.5 + 0.0001;
    float apart = abs(fract(hsl.x - ${param('qHue')} / 360.0 + 0.5) - 0.5) * 360.0;
    float width = ${param('qWidth')} * 0.5;
    float leastSaturation = ${param('qSatMin')} / 100.0;
    float leastLuma = ${param('qLumMin')} / 100.0, mostLuma = ${param('qLumMax')} / 100.0;
    key *= 1.0 - smoothstep(width, width + 60.0 * soft + 0.001, apart);
    if (leastSaturation > 0.0) key *= smoothstep(leastSaturation - low, leastSaturation + high, hsl.y);
    if (leastLuma > 0.0) key *= smoothstep(leastLuma - low, leastLuma + high, l);
    if (mostLuma < 1.0) key *= 1.0 - smoothstep(mostLuma - low, mostLuma + high, l);
  }
  if (${param('wShape')} > 0.5) {
    vec2 d = (uv - vec2(${param('wX')}, ${param('wY')})) * vec2(ASPECT, 1.0);
    float angle = radians(${param('wAngle')});
    vec2 p = vec2(cos(angle) * d.x - sin(angle) * d.y, sin(angle) * d.x + cos(angle) * d.y);
    vec2 radius = vec2(${param('wRx')} * ASPECT, ${param('wRy')});
    float soft = max(0.001, ${param('wSoft')} / 100.0);
    float window = ${param('wShape')} < 1.5
      ? 1.0 - smoothstep(1.0 - soft, 1.0 + 0.25 * soft, length(p / radius))
      : softStep(-soft * radius.y, soft * radius.y, -p.y);
    key *= ${param('wInvert')} > 0.5 ? 1.0 - window : window;
  }
  key_${id} = clamp(key, 0.0, 1.0);
  color_${id} = mix(i, y, key_${id});
}`;
}

type Rgb = readonly [number, number, number];

/** A node's colour and key. */
interface Graded {
  color: Rgb;
  key: number;
}

const clamp01 = (value: number) => Math.min(1, Math.max(0, value));
const map = (color: Rgb, change: (value: number, channel: 0 | 1 | 2) => number): Rgb =>
  [change(color[0], 0), change(color[1], 1), change(color[2], 2)];
const mix = (a: number, b: number, share: number) => a + (b - a) * share;
const fraction = (value: number) => value - Math.floor(value);
const luma = (color: Rgb) => LUMA_COEFFICIENTS.rec709.reduce((sum, weight, k) => sum + weight * (color[k] ?? 0), 0);

function smoothstep(low: number, high: number, x: number): number {
  const share = clamp01((x - low) / (high - low || 1e-9));
  return share * share * (3 - 2 * share);
}

/** Hue and saturation, 0 to 1. */
function hueAndSaturation([r, g, b]: Rgb): [number, number] {
  const most = Math.max(r, g, b);
  const least = Math.min(r, g, b);
  const range = most - least;
  if (range < 1e-5) return [0, 0];
  const saturation = range / (most + least > 1 ? 2 - most - least : most + least);
  const sixth = most === r ? (g - b) / range : most === g ? (b - r) / range + 2 : (r - g) / range + 4;
  return [fraction(sixth / 6), saturation];
}

/** One node's correction of one colour: the twin of {@link gradeText}. */
function gradeColor(input: Rgb, uv: readonly [number, number], aspect: number, param: (name: GradeParam) => number): Graded {
  const channels = ['R', 'G', 'B'] as const;
  const exposed = map(input, (value) => value * 2 ** param('exposure'));
  const toned = map(exposed, (value, k) => {
    const lifted = (value + param(`lift${channels[k]}`) * (1 - value)) * param(`gain${channels[k]}`);
    return Math.max(0, lifted) ** (1 / Math.max(0.01, param(`gamma${channels[k]}`)));
  });
  const pivot = param('pivot') / 100;
  const warmth = param('temperature') / 250;
  const tint = param('tint') / 500;
  const balance: Rgb = [1 + warmth + tint, 1 - 2 * tint, 1 - warmth + tint];
  const balanced = map(toned, (value, k) => ((value - pivot) * (1 + param('contrast') / 100) + pivot) * balance[k]);
  const grey = luma(balanced);
  const corrected = map(balanced, (value) => mix(grey, value, param('saturation') / 100));

  const key = clamp01(param('mix') / 100 * qualifier(input, param) * windowAt(uv, aspect, param));
  return { key, color: map(input, (value, k) => mix(value, corrected[k], key)) };
}

function qualifier(input: Rgb, param: (name: GradeParam) => number): number {
  if (param('qOn') <= 0.5) return 1;
  const [hue, saturation] = hueAndSaturation(map(input, clamp01));
  const soft = Math.max(0.001, param('qSoft') / 100);
  const above = (limit: number, value: number) => smoothstep(limit - soft / 2, limit + soft / 2 + 0.0001, value);
  const apart = Math.abs(fraction(hue - param('qHue') / 360 + 0.5) - 0.5) * 360;
  const width = param('qWidth') / 2;
  let key = 1 - smoothstep(width, width + 60 * soft + 0.001, apart);
  if (param('qSatMin') > 0) key *= above(param('qSatMin') / 100, saturation);
  if (param('qLumMin') > 0) key *= above(param('qLumMin') / 100, luma(input));
  if (param('qLumMax') < 100) key *= 1 - above(param('qLumMax') / 100, luma(input));
  return key;
}

function windowAt([u, v]: readonly [number, number], aspect: number, param: (name: GradeParam) => number): number {
  if (param('wShape') <= 0.5) return 1;
  const dx = (u - param('wX')) * aspect;
  const dy = v - param('wY');
  const angle = param('wAngle') * Math.PI / 180;
  const x = Math.cos(angle) * dx - Math.sin(angle) * dy;
  const y = Math.sin(angle) * dx + Math.cos(angle) * dy;
  const soft = Math.max(0.001, param('wSoft') / 100);
  const window = param('wShape') < 1.5
    ? 1 - smoothstep(1 - soft, 1 + 0.25 * soft, Math.hypot(x / (param('wRx') * aspect), y / param('wRy')))
    : smoothstep(-soft * param('wRy'), soft * param('wRy'), -y);
  return param('wInvert') > 0.5 ? 1 - window : window;
}

/**
 * The instance's grade of one colour, as the shader computes it in Rec.709. `uv` is the place in the frame, `aspect` its
 * width over its height, `time` counts frames from the clip's start.
 */
export function evaluate(
  instance: Pick<EffectInstance, 'params'>, rgb: Rgb, uv: readonly [number, number], aspect = 16 / 9, time = 0,
): Rgb {
  const graph = graphOf(instance);
  const order = gradeNodeOrder(graph);
  const results = new Map<string, Graded>();
  const colorOf = (id?: string) => (id === undefined ? rgb : results.get(id)?.color ?? rgb);
  const defaults = new Map(GRADE_PARAMS.map((param) => [param.id as GradeParam, param.default as number]));

  for (const node of order) {
    const [first, ...others] = node.inputs;
    const input = colorOf(first);
    let result: Graded = { color: input, key: node.kind === 'grade' ? 0 : 1 };
    if (node.enabled && node.kind === 'grade') {
      result = gradeColor(input, uv, aspect, (name) =>
        evalNumberParam(instance.params[nodeParamKey(node.id, name)], time, defaults.get(name)));
    } else if (node.enabled && node.kind === 'parallel') {
      const base = colorOf(order.find((other) => other.id === first)?.inputs[0]);
      result.color = map(base, (value, k) => node.inputs.reduce((sum, id) => sum + colorOf(id)[k] - value, value));
    } else if (node.enabled) {
      for (const id of others) {
        const layer = results.get(id);
        if (layer) result.color = map(result.color, (value, k) => mix(value, layer.color[k], layer.key));
      }
    }
    results.set(node.id, result);
  }
  return map(colorOf(graph.output), clamp01);
}
