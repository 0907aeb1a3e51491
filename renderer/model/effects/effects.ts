import { effectById } from '../../../src/core/catalogue/effectRegistry';
import type { AnimatedParam, ParamValue, StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectDef, EffectInstance, Mask } from '../../../src/core/model/effects';
import { createEffectInstance } from '../../../src/core/model/effects';
import { evalNumberParam, evalParam, isAnimatedParam, keysOf } from '../../../src/core/model/keyframes';
import { isSame } from '../store/isSame';

export function effectDefinition(id: string): EffectDef {
  const definition = effectById(id);
  if (!definition) throw new Error(`no effect ${id}`);
  return definition;
}

/** An effect as its definition has it, but for the parameters that are given. */
export function newEffect(id: string, name?: string, params: Record<string, StoredParam> = {}): EffectInstance {
  const instance = createEffectInstance(effectDefinition(id), name === undefined ? {} : { name });
  setParams(instance, params);
  return instance;
}

const TEXT_EFFECTS: ReadonlySet<string> = new Set(['timecode', 'clip-name', 'simple-text']);

/** Whether an effect writes a line of text over what it acts on. */
export const isTextEffect = ({ effectId }: EffectInstance): boolean => TEXT_EFFECTS.has(effectId);

/** The masks that have a shape. That of a removed background is a film of its own. */
export const drawnMasks = ({ masks = [] }: EffectInstance): Mask[] => masks.filter(({ kind }) => kind !== 'matte');

/** A mask with the effect that it limits. */
export function findMask(clip: Clip, effectId: string, maskId: string): { effect: EffectInstance; mask: Mask } | undefined {
  const effect = clip.effects.find(({ id }) => id === effectId);
  const mask = effect?.masks?.find(({ id }) => id === maskId);
  return effect && mask && { effect, mask };
}

const GRADES: ReadonlySet<string> = new Set(['ruzudod', 'node-grade']);

/** Whether an effect grades the colours. */
export const gradesColours = ({ effectId }: EffectInstance): boolean => GRADES.has(effectId);

/** Whether an effect comes from how somebody described a sound in the advanced editor: it bears its id. People's own have other names. */
export const isDescription = ({ name, effectId, fixed }: EffectInstance): boolean => name === effectId && !fixed;

/** The first effect of a kind; with a name only one that bears it. */
export const findEffect = (clip: Clip, id: string, name?: string): EffectInstance | undefined =>
  clip.effects.find((effect) => effect.effectId === id && (name === undefined || effect.name === name));

/** Removes all effects of a kind; with a name only those that bear it. */
export function removeEffect(clip: Clip, id: string, name?: string): void {
  dropEffects(clip, (other) => other.effectId === id && (name === undefined || other.name === name));
}

export function dropEffects(clip: Clip, test: (effect: EffectInstance) => boolean): void {
  if (clip.effects.some(test)) clip.effects = clip.effects.filter((other) => !test(other));
}

/** A number parameter at the clip's first frame. */
export const paramNumber = (instance: EffectInstance | undefined, param: string, fallback: number): number =>
  (instance ? evalNumberParam(instance.params[param], 0, fallback) : fallback);

/** Whether settings left nothing in an effect that it wouldn't have by itself. */
export const isUntouched = ({ effectId, fixed, masks, params }: EffectInstance): boolean =>
  !fixed && !masks?.length && effectDefinition(effectId).params.every(({ id, default: value }) => {
    const stored = params[id];
    return stored === undefined || (!(isAnimatedParam(stored) && stored.animated) && isSame(evalParam(stored), value));
  });

/** Notes that the simple editor keeps with its own effects, such as `movriCrop`. */
const isNote = (id: string): boolean => id.startsWith('movri');

/** Writes the parameters that differ. A name that the effect's definition lacks is a mistake of ours, and fails. */
export function setParams(instance: EffectInstance, params: Record<string, StoredParam>): void {
  const known = effectDefinition(instance.effectId).params;
  for (const [id, value] of Object.entries(params)) {
    if (!isNote(id) && !known.some((param) => param.id === id)) throw new Error(`${instance.effectId} has no parameter "${id}"`);
    if (!isSame(instance.params[id], value)) instance.params[id] = value;
  }
}

/** All values that a parameter has in the course of its clip. */
export function valuesOf(param: StoredParam): ParamValue[] {
  const keys = keysOf(param);
  return keys.length > 0 ? keys.map(({ value }) => value) : [evalParam(param)];
}

/** A parameter with its value changed, and each of those that it runs through. */
export const changedParam = (param: StoredParam, change: (value: ParamValue) => ParamValue): StoredParam =>
  (isAnimatedParam(param)
    ? { ...param, value: change(param.value), keyframes: (param.keyframes ?? []).map((key) => ({ ...key, value: change(key.value) })) }
    : change(param));

/** A parameter that runs straight from value to value. Times are frames from the clip's start. */
export function animated<V extends ParamValue>(...steps: [time: number, value: V][]): AnimatedParam<V> {
  return {
    value: steps[0]![1],
    animated: true,
    keyframes: steps.map(([time, value]) => ({ time, value, interpolation: 'linear' })),
  };
}
