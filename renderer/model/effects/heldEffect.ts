import type { EffectInstance, Mask } from '../../../src/core/model/effects';
import { evalParam, interpolateKeyframes } from '../../../src/core/model/keyframes';

/** An effect as it is at one time, without movement. `which` may leave out its parameters, or masks. */
export function heldEffect(effect: EffectInstance, time: number, which: (effect: EffectInstance, mask?: Mask) => boolean = () => true): EffectInstance {
  const params = which(effect)
    ? Object.fromEntries(Object.entries(effect.params).map(([id, stored]) => [id, evalParam(stored, time)]))
    : effect.params;
  const masks = effect.masks?.map((mask) => {
    const value = which(effect, mask) && interpolateKeyframes(mask.keyframes?.offset ?? [], time);
    return value ? { ...mask, keyframes: { offset: [{ time: 0, value, interpolation: 'linear' as const }] } } : mask;
  });
  return { ...effect, params, ...masks && { masks } };
}
