import { effectById } from '../../../src/core/catalogue/effectRegistry';
import type { AnimatedParam, ParamValue, StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectDef, EffectInstance } from '../../../src/core/model/effects';
import { createEffectInstance } from '../../../src/core/model/effects';
import { evalBoolParam, evalNumberParam, evalParam, isAnimatedParam } from '../../../src/core/model/keyframes';

/** The names by which the simple editor knows its own effects again. They are stored in projects. */
export const NAMES = {
  pip: 'Picture in picture',
  kenBurns: 'Ken Burns',
  follow: 'Follow the action',
  greenScreen: 'Green screen',
  adjust: 'Adjust',
  look: 'Look',
  ducking: 'Ducking',
  cleanup: 'Clean up',
  background: 'Remove background',
} as const;

export function effectDefinition(id: string): EffectDef {
  const definition = effectById(id);
  if (!definition) throw new Error(`no effect ${id}`);
  return definition;
}

/** The first effect of a kind; with a name only one that bears it. */
export const findEffect = (clip: Clip, id: string, name?: string): EffectInstance | undefined =>
  clip.effects.find((effect) => effect.effectId === id && (name === undefined || effect.name === name));

/** The motion that framing and following the action set: the first that serves nothing else. */
export const ownMotion = (clip: Clip): EffectInstance | undefined => clip.effects.find(isOwnMotion);

/** Whether a motion frames the picture, and isn't one of those that the simple editor lays on top. */
export const isOwnMotion = ({ effectId, name }: EffectInstance): boolean =>
  effectId === 'motion' && name !== NAMES.pip && name !== NAMES.kenBurns;

/** Where an effect belongs in a clip's chain: first what is measured on the source picture, then what frames it. */
function rankOf(effect: EffectInstance): number {
  const { effectId, name, masks, params } = effect;
  if (masks?.some(({ kind }) => kind === 'matte')) return 0;
  if (effectId === 'warp-stabilizer') return 1;
  if (effectId === 'crop' && evalBoolParam(params.movriCrop)) return 2;
  if (effectId === 'ultra-key' && name === NAMES.greenScreen) return 3;
  if (effectId.endsWith('-flip')) return 4;
  return isOwnMotion(effect) ? 5 : 6;
}

/**
 * Puts a new effect at its place in the chain: background matte, stabiliser, crop, green screen, flips, framing, then
 * all others in the order in which they came.
 */
export function placeEffect(clip: Clip, effect: EffectInstance): EffectInstance {
  const rank = rankOf(effect);
  const before = clip.effects.findIndex((other) => rankOf(other) > rank);
  const at = before < 0 ? clip.effects.length : before;
  clip.effects.splice(at, 0, effect);
  return clip.effects[at]!;
}

export const newEffect = (id: string, name?: string, params: Record<string, StoredParam> = {}): EffectInstance => {
  const instance = createEffectInstance(effectDefinition(id), name === undefined ? {} : { name });
  Object.assign(instance.params, params);
  return instance;
};

/** The clip's effect of that kind and name, made when missing. */
export const effect = (clip: Clip, id: string, name?: string): EffectInstance =>
  findEffect(clip, id, name) ?? placeEffect(clip, newEffect(id, name));

/** Removes all effects of a kind; with a name only those that bear it. */
export function removeEffect(clip: Clip, id: string, name?: string): void {
  removeEffects(clip, (other) => other.effectId === id && (name === undefined || other.name === name));
}

export function removeEffects(clip: Clip, test: (effect: EffectInstance) => boolean): void {
  if (clip.effects.some(test)) clip.effects = clip.effects.filter((other) => !test(other));
}

/** A number parameter at the clip's first frame. */
export const paramNumber = (instance: EffectInstance | undefined, param: string, fallback: number): number =>
  (instance ? evalNumberParam(instance.params[param], 0, fallback) : fallback);

/** Whether a setting of the simple editor left nothing in an effect that the effect wouldn't have by itself. */
export const isUntouched = ({ effectId, fixed, masks, params }: EffectInstance): boolean =>
  !fixed && !masks?.length && effectDefinition(effectId).params.every(({ id, default: value }) => {
    const stored = params[id];
    return stored === undefined || (!(isAnimatedParam(stored) && stored.animated) && isSame(evalParam(stored), value));
  });

/** Plain data with equal content, its fields in the same order. */
export const isSame = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Writes the parameters that differ. */
export function setParams(instance: EffectInstance, params: Record<string, StoredParam>): void {
  for (const [id, value] of Object.entries(params)) {
    if (!isSame(instance.params[id], value)) instance.params[id] = value;
  }
}

/** A parameter that runs straight from value to value. Times are frames from the clip's start. */
export function animated<V extends ParamValue>(...steps: [time: number, value: V][]): AnimatedParam<V> {
  return {
    value: steps[0]![1],
    animated: true,
    keyframes: steps.map(([time, value]) => ({ time, value, interpolation: 'linear' })),
  };
}
