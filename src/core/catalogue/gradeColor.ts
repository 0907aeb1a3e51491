/*
 * Computes on the CPU what the node graph's shader draws for a single colour. `evaluate` walks the
 * nodes in the order of `gradeNodeOrder` and stores each one's colour and key, so that later nodes
 * can read them. `gradeColor` corrects the input and then limits the correction by `qualifier` and
 * `windowAt`. The formulas and constants repeat those in `gradeText` and `compile`, so a change on
 * one side needs the same change on the other.
 */
import { clamp01, fraction, mix, rgbToHsl, smoothstep } from '../color/shaderMath';
import { LUMA_COEFFICIENTS } from '../color/workingSpace';
import type { EffectInstance } from '../model/effects';
import { evalNumberParam } from '../model/keyframes';
import type { GradeParam } from './gradeParams';
import { GRADE_PARAMS, nodeParamKey } from './gradeParams';
import { gradeNodeOrder, graphOf } from './nodeGraph';

/**
 * Between nodes a channel may lie outside 0 to 1; `evaluate` clamps only what it returns.
 */
type Rgb = readonly [number, number, number];

/** A node's colour and key. */
interface Graded {
  /**
   * Already mixed with the node's input by `key`, so a following node can use it directly.
   */
  color: Rgb;
  /**
   * From 0 to 1. Layer nodes use it as the opacity of this colour over those below.
   */
  key: number;
}

const map = (color: Rgb, change: (value: number, channel: 0 | 1 | 2) => number): Rgb =>
  [change(color[0], 0), change(color[1], 1), change(color[2], 2)];
const luma = (color: Rgb) => LUMA_COEFFICIENTS.rec709.reduce((sum, weight, k) => sum + weight * (color[k] ?? 0), 0);

type Place = readonly [u: number, v: number];
type Read = (param: GradeParam) => number;

/** One node's correction of one colour: the twin of the shader's text for a grade node. */
function gradeColor(input: Rgb, uv: Place, aspect: number, param: Read): Graded {
  const channels = ['R', 'G', 'B'] as const;
  const exposed = map(input, (value) => value * 2 ** param('exposure'));
  const toned = map(exposed, (value, k) => {
    // Lift raises dark values and leaves 1 in place: a lift of 0.1 turns 0 into 0.1. Gain
    // multiplies afterwards, so it scales the lift too.
    const lifted = (value + param(`lift${channels[k]}`) * (1 - value)) * param(`gain${channels[k]}`);
    // A negative base with a fractional exponent would give NaN, hence the floor at 0. A gamma of
    // 2 turns 0.25 into 0.5.
    return Math.max(0, lifted) ** (1 / Math.max(0.01, param(`gamma${channels[k]}`)));
  });
  const pivot = param('pivot') / 100;
  const warmth = param('temperature') / 250;
  const tint = param('tint') / 500;
  // A temperature of 50 gives a warmth of 0.2 and factors of 1.2, 1 and 0.8.
  const balance: Rgb = [1 + warmth + tint, 1 - 2 * tint, 1 - warmth + tint];
  // Contrast turns around the pivot before the balance scales the result; at -100 every channel
  // lands on the pivot.
  const balanced = map(toned, (value, k) => ((value - pivot) * (1 + param('contrast') / 100) + pivot) * balance[k]);
  const grey = luma(balanced);
  const corrected = map(balanced, (value) => mix(grey, value, param('saturation') / 100));

  // The key is measured on the input, so correcting a colour doesn't move it out of its own
  // selection.
  const key = clamp01(param('mix') / 100 * qualifier(input, param) * windowAt(uv, aspect, param));
  return { key, color: map(input, (value, k) => mix(value, corrected[k], key)) };
}

function qualifier(input: Rgb, param: Read): number {
  if (param('qOn') <= 0.5) return 1;
  // Clamped for the hue and saturation only; the luma limits below use the raw input, as the
  // shader does.
  const [hue, saturation] = rgbToHsl(...map(input, clamp01));
  const soft = Math.max(0.001, param('qSoft') / 100);
  const above = (limit: number, value: number) => smoothstep(limit - soft / 2, limit + soft / 2 + 0.0001, value);
  // The shorter way round the hue circle, in degrees: hues of 350 and 10 are 20 apart, not 340.
  const apart = Math.abs(fraction(hue - param('qHue') / 360 + 0.5) - 0.5) * 360;
  const width = param('qWidth') / 2;
  // A width of 360 gives a half width of 180, the largest possible distance, so every hue passes.
  let key = 1 - smoothstep(width, width + 60 * soft + 0.001, apart);
  // Limits at the end of their range are skipped. The soft edge is centred on the limit, so a
  // minimum of 0 would otherwise halve the key of a grey.
  if (param('qSatMin') > 0) key *= above(param('qSatMin') / 100, saturation);
  if (param('qLumMin') > 0) key *= above(param('qLumMin') / 100, luma(input));
  if (param('qLumMax') < 100) key *= 1 - above(param('qLumMax') / 100, luma(input));
  return key;
}

function windowAt([u, v]: Place, aspect: number, param: Read): number {
  if (param('wShape') <= 0.5) return 1;
  // Scaled to units of the frame's height, so that the rotation below doesn't skew the window.
  const dx = (u - param('wX')) * aspect;
  const dy = v - param('wY');
  const angle = param('wAngle') * Math.PI / 180;
  const x = Math.cos(angle) * dx - Math.sin(angle) * dy;
  const y = Math.sin(angle) * dx + Math.cos(angle) * dy;
  const soft = Math.max(0.001, param('wSoft') / 100);
  // With a softness of 20 the ellipse is full up to 0.8 of its radius and gone at 1.05. The
  // gradient is 0.5 on the line through the centre and ignores `wRx`.
  const window = param('wShape') < 1.5
    ? 1 - smoothstep(1 - soft, 1 + 0.25 * soft, Math.hypot(x / (param('wRx') * aspect), y / param('wRy')))
    : smoothstep(-soft * param('wRy'), soft * param('wRy'), -y);
  return param('wInvert') > 0.5 ? 1 - window : window;
}

/**
 * The instance's grade of one colour, as the shader computes it in Rec.709. `uv` is the place in the frame, `aspect`
 * its width over its height, `time` counts frames from the clip's start.
 */
export function evaluate(
  instance: Pick<EffectInstance, 'params'>, rgb: Rgb, uv: Place, aspect = 16 / 9, time = 0,
): Rgb {
  const graph = graphOf(instance);
  const order = gradeNodeOrder(graph);
  const results = new Map<string, Graded>();
  // An absent input, or one without a result, falls back to the source colour.
  const colorOf = (id?: string) => (id === undefined ? rgb : results.get(id)?.color ?? rgb);
  const defaults = new Map(GRADE_PARAMS.map((param) => [param.id as GradeParam, param.default as number]));

  for (const node of order) {
    const [first, ...others] = node.inputs;
    const input = colorOf(first);
    // What a disabled node passes on: its first input, with key 0 for a grade so that a layer node
    // doesn't paint it.
    let result: Graded = { color: input, key: node.kind === 'grade' ? 0 : 1 };
    if (node.enabled && node.kind === 'grade') {
      result = gradeColor(input, uv, aspect, (name) =>
        evalNumberParam(instance.params[nodeParamKey(node.id, name)], time, defaults.get(name)));
    } else if (node.enabled && node.kind === 'parallel') {
      const base = colorOf(order.find((other) => other.id === first)?.inputs[0]);
      // Adds up each branch's change from the shared base: from 0.4, branches of 0.5 and 0.6 give
      // 0.7.
      result.color = map(base, (value, k) => node.inputs.reduce((sum, id) => sum + colorOf(id)[k] - value, value));
    } else if (node.enabled) {
      // The first input is the bottom; later ones are laid over it in turn, each by its own key.
      for (const id of others) {
        const layer = results.get(id);
        if (layer) result.color = map(result.color, (value, k) => mix(value, layer.color[k], layer.key));
      }
    }
    results.set(node.id, result);
  }
  return map(colorOf(graph.output), clamp01);
}
