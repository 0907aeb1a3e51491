import { translateValue } from '../../../packages/app-core/i18n/translator';
import { audioEffectById, effectDefinitionFor } from '../../../src/core/catalogue/effectRegistry';
import type { AnimatedParam, ParamValue } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectDef, EffectInstance } from '../../../src/core/model/effects';
import { evalParam, isAnimatedParam, removeKeyframe } from '../../../src/core/model/keyframes';
import type { ParamDef } from '../../../src/core/model/params';
import { defaultParamValues } from '../../../src/core/model/params';
import { dropEffects, findEffect, newEffect } from '../effects/effects';
import { ownVolume } from '../effects/fades';
import { NAMES, ownMotion, placeEffect } from '../effects/placeEffect';
import { paramAt } from '../effects/soundLevel';
import { clearTimeRemap, keepSpeedBefore, speedAt } from '../reshaping/timeRemapping';
import { setDucking } from '../simple/ducking';
import { TIME_REMAPPING } from '../time/speedRamp';
import { keyTimeAt, writeParam } from './writeParam';

/** What every clip has by itself, in the order in which it is shown, by the kind of clip. */
const FIXED_EFFECTS = { video: ['motion', 'opacity', 'time-remapping'], audio: ['volume', 'channel-volume', 'panner'] } as const;
const ALL_FIXED: ReadonlySet<string> = new Set(Object.values(FIXED_EFFECTS).flat());

/** Films from the simple editor may have several motions and volumes: one of them is the clip's own. */
export function fixedEffectOf(clip: Clip, effectId: string): EffectInstance | undefined {
  if (effectId === 'motion') return ownMotion(clip);
  return effectId === 'volume' ? ownVolume(clip) : findEffect(clip, effectId);
}

export interface ClipEffects {
  /** With nothing where the clip has none stored: it is as the definition has it. */
  fixed: { effectId: string; stored?: EffectInstance }[];
  added: EffectInstance[];
}

/** A clip's effects as a person thinks of them. */
export function clipEffects(clip: Clip): ClipEffects {
  const fixed = FIXED_EFFECTS[clip.kind ?? 'video'].map((effectId) => ({ effectId, stored: fixedEffectOf(clip, effectId) }));
  const isFurther = ({ effectId }: EffectInstance) => !ALL_FIXED.has(effectId) || effectId === 'motion' || effectId === 'volume';
  return { fixed, added: clip.effects.filter((effect) => isFurther(effect) && !fixed.some(({ stored }) => stored === effect)) };
}

/** The definition of a picture's or a sound's effect, with the parameters that this instance has. */
export const definitionOf = (effect: Pick<EffectInstance, 'effectId' | 'params'>): EffectDef | undefined =>
  effectDefinitionFor(effect) ?? audioEffectById(effect.effectId);

/** An added effect as lists show it: by the name that it was given, else by that of its kind. */
export function effectName(effect: Pick<EffectInstance, 'effectId' | 'name' | 'params'>): string {
  const { effectId, name } = effect;
  // Effects that were made from a sound's description are named by their id.
  return name && name !== effectId ? translateValue(name) : definitionOf(effect)?.name ?? effectId;
}

/** The clip's own effect of that kind, stored when it is missing. */
export const storedFixedEffect = (clip: Clip, effectId: string): EffectInstance =>
  fixedEffectOf(clip, effectId) ?? placeEffect(clip, { ...newEffect(effectId), fixed: true });

/** Takes effects off a clip. A song that no longer goes down for speech, or a picture that left its corner, stays so in the simple editor, too. */
export function deleteEffects(clip: Clip, test: (effect: EffectInstance) => boolean): void {
  const lowering = findEffect(clip, 'volume', NAMES.ducking);
  if (lowering && test(lowering)) setDucking(clip, false);
  const placement = findEffect(clip, 'motion', NAMES.pip);
  if (placement && test(placement)) delete clip.movriPip;
  dropEffects(clip, test);
}

/** Levels that are set from now on are the person's own, and not taken back with those that made room for speech. */
function becomeOwn({ params }: EffectInstance): void {
  delete params.movriDucked;
}

/** All values as the definition has them, without keyframes. What else an effect keeps, such as a graph of nodes, stays. */
export function resetEffect(clip: Clip, effect: EffectInstance): void {
  if (effect.effectId === TIME_REMAPPING) clearTimeRemap(clip);
  Object.assign(effect.params, defaultParamValues(definitionOf(effect) ?? { params: [] }));
  becomeOwn(effect);
}

/** A copy of the value that counts at a time. */
const valueAt = (clip: Clip, effect: EffectInstance, id: string, time: number): ParamValue =>
  (effect.effectId === TIME_REMAPPING ? speedAt(clip, time) : deepCopy(paramAt(effect.effectId, id, effect.params[id], time)!));

/**
 * Animates a parameter from a keyframe of its value on, at a time in frames from the clip's start. Turned off, it goes back to
 * the value from before.
 */
export function toggleAnimation(clip: Clip, effect: EffectInstance, { id, default: usual }: ParamDef, time: number): void {
  const stored = effect.params[id];
  if (isAnimatedParam(stored) && stored.animated) {
    if (effect.effectId === TIME_REMAPPING) clearTimeRemap(clip);
    Object.assign(stored, { animated: false, keyframes: [] });
    becomeOwn(effect);
    return;
  }
  const value = evalParam(stored) ?? usual;
  effect.params[id] = { value: deepCopy(value), animated: true, keyframes: [] };
  if (effect.effectId === TIME_REMAPPING) keepSpeedBefore(clip);
  writeParam(effect, id, valueAt(clip, effect, id, time), Math.max(0, time));
}

/**
 * Takes a keyframe away, and with the last one that is seen those that cuts left outside the clip: they would still rule its
 * value, and nobody could find them.
 */
export function removeSeenKeyframe({ duration }: Pick<Clip, 'duration'>, param: AnimatedParam, time: number): void {
  removeKeyframe(param, time);
  if (!param.keyframes.some((key) => key.time >= 0 && key.time <= duration)) Object.assign(param, { animated: false, keyframes: [] });
}

/** Takes the keyframe at a time away, or sets one that keeps the value there. False for a parameter without animation. */
export function toggleKeyframe(clip: Clip, effect: EffectInstance, id: string, time: number): boolean {
  const stored = effect.params[id];
  if (!isAnimatedParam(stored) || !stored.animated) return false;
  const at = keyTimeAt(effect, stored, time);
  if (!stored.keyframes?.some((key) => key.time === at)) writeParam(effect, id, valueAt(clip, effect, id, time), time);
  else if (effect.effectId !== TIME_REMAPPING) removeSeenKeyframe(clip, stored, at);
  else if (stored.keyframes.length > 1) removeKeyframe(stored, at);
  else clearTimeRemap(clip);
  return true;
}
