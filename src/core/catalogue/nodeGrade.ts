/*
 * Turns an instance's node graph into a video effect whose GLSL declares one colour and one key
 * per node. `nodeGradeDef` looks the graph up in a cache and calls `compile` only on a miss.
 * `compile` writes the nodes in the order of `gradeNodeOrder`, so that a variable is declared
 * before a later node reads it, and leaves grade nodes to `gradeText`. Parameter values stay out
 * of the text as `@` references, so moving a control needs no new shader.
 */
import { markMessage, t } from '../../../packages/app-core/i18n/translator';
import type { EffectDef, EffectInstance } from '../model/effects';
import type { ParamDef } from '../model/params';
import { numberParam } from '../model/params';
import { videoEffectDef } from './define';
import type { GradeParam } from './gradeParams';
import { GRADE_PARAMS, nodeParamKey } from './gradeParams';
import type { GradeNode, NodeGraph } from './nodeGraph';
import { gradeNodeOrder, graphOf } from './nodeGraph';

/**
 * Keyed by the graph's JSON, so equal graphs share one definition object even across instances.
 */
const compiled = new Map<string, EffectDef>();
const KEPT_GRAPHS = 64;

/** The effect that draws the instance's graph. One graph gives one definition, so that its shader is written once. */
export function nodeGradeDef(instance: Pick<EffectInstance, 'params'>): EffectDef {
  const graph = graphOf(instance);
  const text = JSON.stringify(graph);
  let definition = compiled.get(text);
  if (!definition) {
    definition = compile(graph);
    // A Map lists its keys in insertion order, so the first is the oldest. A hit doesn't move an
    // entry, so age decides what goes, not use.
    const [oldest] = compiled.keys();
    // Evicting before the insert keeps the cache at 64 entries or fewer.
    if (compiled.size >= KEPT_GRAPHS && oldest !== undefined) compiled.delete(oldest);
    compiled.set(text, definition);
  }
  return definition;
}

/**
 * Ids come from `nodeParamKey`, as do the `@` names in `gradeText`; both must use it for the
 * references to resolve.
 */
const nodeParams = (node: GradeNode): ParamDef[] => GRADE_PARAMS.map((param) =>
  numberParam(nodeParamKey(node.id, param.id), `${node.name}: ${param.name}`, param.default, param.min, param.max, { step: param.step }));

function compile(graph: NodeGraph): EffectDef {
  const order = gradeNodeOrder(graph);
  const drawn = new Set(order.map((node) => node.id));
  // An input that isn't drawn has no variable to name, so the source pixel takes its place.
  const colorOf = (id?: string) => (id !== undefined && drawn.has(id) ? `color_${id}` : 'c.rgb');
  const write = (node: GradeNode) => {
    const color = `color_${node.id}`;
    const key = `key_${node.id}`;
    const [first] = node.inputs;
    if (node.kind === 'grade' && node.enabled) return gradeText(node.id, colorOf(first));
    // A disabled node still declares both variables, because later nodes may name them. Its colour
    // is passed through, and a grade's key of 0 hides it in a layer node.
    const lines = [`vec3 ${color} = ${colorOf(first)};`, `float ${key} = ${node.kind === 'grade' ? '0.0' : '1.0'};`];
    if (node.enabled && node.kind === 'parallel') {
      // The corrections of all branches, measured against what the first one was given, add up.
      const base = colorOf(order.find((other) => other.id === first)?.inputs[0]);
      // With base `b` and inputs `p` and `q`, the text reads `b + (p - b) + (q - b)`.
      const corrections = node.inputs.map((input) => `(${colorOf(input)} - ${base})`);
      lines[0] = `vec3 ${color} = ${[base, ...corrections].join(' + ')};`;
    }
    if (node.enabled && node.kind === 'layer') {
      for (const input of node.inputs.slice(1)) {
        // Each line overwrites the colour, so later inputs end up on top. Undrawn ones are
        // skipped, as they have no key.
        if (drawn.has(input)) lines.push(`${color} = mix(${color}, color_${input}, key_${input});`);
      }
    }
    return lines.join('\n');
  };
  // Disabled grade nodes keep their parameters here, though their text doesn't read them.
  return videoEffectDef({
    id: 'node-grade',
    name: t('Color Nodes'),
    category: markMessage('Color Correction'),
    params: order.filter((node) => node.kind === 'grade').flatMap(nodeParams),
    glsl: `${order.map(write).join('\n')}\nreturn vec4(clamp(${colorOf(graph.output)}, 0.0, 1.0), c.a);`,
  });
}

/** GLSL that declares a node's colour and its key, the strength of the correction here. `evaluate` has its twin. */
function gradeText(id: string, input: string): string {
  // Node ids become part of GLSL names here and in `color_` and `key_`, so they may hold only
  // characters valid in an identifier.
  const param = (name: GradeParam) => `@${nodeParamKey(id, name)}`;
  const rgb = (name: 'lift' | 'gamma' | 'gain') =>
    `vec3(${param(`${name}R`)}, ${param(`${name}G`)}, ${param(`${name}B`)})`;
  // Colour and key are declared outside the braces so that later nodes can see them; working names
  // such as `y` and `pivot` stay inside, so several nodes can repeat them.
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
