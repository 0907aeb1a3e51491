import { blendCurves } from '../color/curves';
import type { AnimatedParam, Interpolation, Keyframe, ParamValue, StoredParam } from './animation';
import { countUpTo } from './bisect';

/** The shaped share, 0 to 1, of a segment that eases. Other kinds leave it as it is. */
export function easeValue(kind: Interpolation, share: number): number {
  switch (kind) {
    case 'ease-in': return share ** 2;
    case 'ease-out': return 1 - (1 - share) ** 2;
    case 'ease-in-out': return share < 0.5 ? 2 * share ** 2 : 1 - 2 * (1 - share) ** 2;
    default: return share;
  }
}

/**
 * The share of the way covered at a share of the time by what speeds up evenly from a standstill, runs on, and slows
 * down again. `easeIn` and `easeOut` are shares of the time, shortened together when they don't fit.
 */
export function travelledShare(share: number, easeIn: number, easeOut: number): number {
  const fit = 1 / Math.max(1, easeIn + easeOut);
  const [a, b] = [easeIn * fit, easeOut * fit];
  const speed = 1 / (1 - a / 2 - b / 2);
  if (share < a) return (speed * share ** 2) / (2 * a);
  if (share <= 1 - b) return speed * (share - a / 2);
  return 1 - (speed * (1 - share) ** 2) / (2 * b);
}

/** Height at `x` of the curve from (0, 0) to (1, 1) with control points (x1, y1) and (x2, y2), x1 and x2 in 0..1. */
export function cubicBezierValue(x1: number, y1: number, x2: number, y2: number, x: number): number {
  // Halving finds the place on the curve even where it is too flat for Newton's method. 30 steps: to a billionth.
  let [from, to] = [0, 1];
  for (let step = 0; step < 30; step++) {
    const middle = (from + to) / 2;
    if (curveCoordinate(x1, x2, middle) < x) from = middle;
    else to = middle;
  }
  return curveCoordinate(y1, y2, (from + to) / 2);
}

/** One coordinate, 0 to 1, of a cubic curve at its parameter `p`, given those of its control points. */
function curveCoordinate(first: number, second: number, p: number): number {
  const q = 1 - p;
  return 3 * q * q * p * first + 3 * q * p * p * second + p ** 3;
}

const byTime = (a: Keyframe, b: Keyframe): number => a.time - b.time;

/** Lists known to be in order, or their ordered copies. Only frozen lists: others may change after the look. */
const ordered = new WeakMap<readonly Keyframe[], readonly Keyframe[]>();

/** The keyframes by time. Stored lists may be out of order and are never reordered by a reader. */
function inOrder<V extends ParamValue>(keyframes: readonly Keyframe<V>[]): readonly Keyframe<V>[] {
  const known = ordered.get(keyframes);
  if (known) return known as readonly Keyframe<V>[];
  const sorted = keyframes.every((key, i) => i === 0 || keyframes[i - 1]!.time <= key.time);
  const result = sorted ? keyframes : [...keyframes].sort(byTime);
  if (Object.isFrozen(keyframes)) ordered.set(keyframes, result);
  return result;
}

/** A keyframe of something that takes `factor` times as long, with its curve. */
export function stretchedKey<V extends ParamValue>({ inHandle, outHandle, ...key }: Keyframe<V>, factor: number): Keyframe<V> {
  const stretched = ([time, value]: [number, number]): [number, number] => [time * factor, value];
  return { ...key, time: key.time * factor, ...inHandle && { inHandle: stretched(inHandle) }, ...outHandle && { outHandle: stretched(outHandle) } };
}

/** The eased share of the segment from `a` to `b` that has passed, `share` being the time's own. */
function segmentShare(a: Keyframe, b: Keyframe, share: number): number {
  if (a.interpolation !== 'bezier' && b.interpolation !== 'bezier') {
    return easeValue(a.interpolation === 'linear' ? b.interpolation : a.interpolation, share);
  }
  const span = b.time - a.time;
  const x1 = Math.min(1, Math.max(0, (a.outHandle?.[0] ?? span / 3) / span));
  const x2 = Math.min(1, Math.max(0, 1 + (b.inHandle?.[0] ?? -span / 3) / span));
  return cubicBezierValue(x1, x1, x2, x2, share);
}

const COLOR = /^#[0-9a-f]{6}$/i;

function blendColors(a: string, b: string, share: number): string {
  const channels = [1, 3, 5].map((at) => {
    const [from, to] = [a, b].map((color) => Number.parseInt(color.slice(at, at + 2), 16)) as [number, number];
    return Math.round(from + (to - from) * share).toString(16).padStart(2, '0');
  });
  return `#${channels.join('')}`;
}

/** Only curves are lists of pairs that grow longer or shorter. */
const areCurves = (a: number[], b: number[]): boolean =>
  a.length !== b.length && [a, b].every(({ length }) => length >= 4 && length % 2 === 0);

/** Numbers, lists and colours pass over into each other; other texts and booleans hold the first value. */
function blendValues(a: ParamValue, b: ParamValue, share: number): ParamValue {
  if (typeof a === 'string' && typeof b === 'string' && COLOR.test(a) && COLOR.test(b)) return blendColors(a, b, share);
  const target = typeof b === 'number' ? [b] : b;
  if (!Array.isArray(target)) return a;
  if (Array.isArray(a) && areCurves(a, target)) return blendCurves(a, target, share);
  const blend = (from: number, k: number) => from + ((target[k] ?? from) - from) * share;
  if (Array.isArray(a)) return a.map(blend);
  return typeof a === 'number' ? blend(a, 0) : a;
}

/** The keyframes between which a time lies; beyond the ends only the first or the last one. */
export function keysAround<V extends ParamValue>(keyframes: readonly Keyframe<V>[], time: number): readonly Keyframe<V>[] {
  const keys = inOrder(keyframes);
  const at = countUpTo(keys, time, (key) => key.time);
  return keys.slice(Math.max(0, at - 1), at + 1);
}

/** The value at a time; nothing for an empty list. The first and the last keyframe hold beyond the ends. */
export function interpolateKeyframes<V extends ParamValue>(
  keyframes: readonly Keyframe<V>[],
  time: number,
): V | undefined {
  const [a, b] = keysAround(keyframes, time);
  if (!a || !b || time <= a.time || a.interpolation === 'hold') return a?.value;
  return blendValues(a.value, b.value, segmentShare(a, b, (time - a.time) / (b.time - a.time))) as V;
}

/** As few of the keyframes as lead past all others at no more than `slack`, if none eases or holds. */
export function thinned<Key extends Keyframe>(keyframes: readonly Key[], slack: number): Key[] {
  let [start] = keyframes;
  if (!start || keyframes.some(({ interpolation }) => interpolation !== 'linear')) return [...keyframes];
  const kept = [start];
  const axes = [start.value].flat().map((_, axis) => axis);
  /** For each number, the slopes from the start that pass all keyframes since then. */
  let [least, most]: [number[], number[]] = [[], []];
  const numberAt = ({ value }: Key, axis: number) => Number(Array.isArray(value) ? value[axis] : value);
  for (const [at, key] of keyframes.entries()) {
    if (at === 0) continue;
    const slopeTo = (axis: number, beside = 0) => (numberAt(key, axis) + beside - numberAt(start!, axis)) / (key.time - start!.time);
    if (axes.some((axis) => slopeTo(axis) < least[axis]! || slopeTo(axis) > most[axis]!)) {
      start = keyframes[at - 1]!;
      kept.push(start);
      [least, most] = [[], []];
    }
    for (const axis of axes) {
      least[axis] = Math.max(least[axis] ?? -Infinity, slopeTo(axis, -slack));
      most[axis] = Math.min(most[axis] ?? Infinity, slopeTo(axis, slack));
    }
  }
  return keyframes.length > 1 ? [...kept, keyframes.at(-1)!] : kept;
}

export function isAnimatedParam(param: StoredParam | undefined): param is AnimatedParam {
  return typeof param === 'object' && param !== null && !Array.isArray(param) && 'value' in param;
}

/** The keyframes that a parameter follows; none where it stands still. */
export const keysOf = (param: StoredParam | undefined): readonly Keyframe[] =>
  // Old files may lack the list.
  (isAnimatedParam(param) && param.animated && param.keyframes) || [];

/** A stored parameter's value, `time` being frames from the clip's start. The typed readers below suit most callers. */
export function evalParam(param: StoredParam, time?: number): ParamValue;
export function evalParam(param: StoredParam | undefined, time?: number): ParamValue | undefined;
export function evalParam(param: StoredParam | undefined, time = 0): ParamValue | undefined {
  return isAnimatedParam(param) ? interpolateKeyframes(keysOf(param), time) ?? param.value : param;
}

/** Of a list the first element. */
export function evalNumberParam(param: StoredParam | undefined, time = 0, fallback = 0): number {
  const value = evalParam(param, time);
  const number = Array.isArray(value) ? value[0] : value;
  return typeof number === 'number' ? number : fallback;
}

export function evalPointParam(param: StoredParam | undefined, time = 0, fallback: number[] = [0, 0]): number[] {
  const value = evalParam(param, time);
  if (Array.isArray(value)) return value;
  return typeof value === 'number' ? [value] : fallback;
}

export function evalBoolParam(param: StoredParam | undefined, time = 0, fallback = false): boolean {
  const value = evalParam(param, time);
  return value === undefined ? fallback : Boolean(value);
}

export function evalStringParam(param: StoredParam | undefined, time = 0, fallback = ''): string {
  const value = evalParam(param, time);
  return typeof value === 'string' ? value : fallback;
}

/** Animates the parameter. A keyframe at exactly that time is replaced and keeps its handles. */
export function setKeyframe<V extends ParamValue>(
  param: AnimatedParam<V>,
  time: number,
  value: V,
  interpolation: Interpolation = 'linear',
): AnimatedParam<V> {
  param.animated = true;
  param.keyframes ??= [];
  const existing = param.keyframes.find((key) => key.time === time);
  if (existing) {
    Object.assign(existing, { value, interpolation });
  } else {
    param.keyframes.push({ time, value, interpolation });
    param.keyframes.sort(byTime);
  }
  return param;
}

/** Without keyframes the parameter falls back to its still value. */
export function removeKeyframe<V extends ParamValue>(param: AnimatedParam<V>, time: number): AnimatedParam<V> {
  param.keyframes = (param.keyframes ?? []).filter((key) => key.time !== time);
  if (param.keyframes.length === 0) param.animated = false;
  return param;
}

/** The nearest keyframe strictly after or before the time. */
export function adjacentKeyframe<V extends ParamValue>(
  param: AnimatedParam<V>,
  time: number,
  direction: 'next' | 'previous',
): Keyframe<V> | undefined {
  const keys = inOrder(param.keyframes ?? []);
  return direction === 'next' ? keys.find((key) => key.time > time) : keys.findLast((key) => key.time < time);
}
