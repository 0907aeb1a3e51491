import type { EffectInstance } from '../../../src/core/model/effects';
import { evalParam, interpolateKeyframes } from '../../../src/core/model/keyframes';

/** An effect as it is at one time, without movement. */
export function heldEffect(effect: EffectInstance, time: number): EffectInstance {
  const params = Object.fromEntries(Object.entries(effect.params).map(([id, stored]) => [id, evalParam(stored, time)]));
  const masks = effect.masks?.map((mask) => {
    const value = interpolateKeyframes(mask.keyframes?.offset ?? [], time);
    return value ? { ...mask, keyframes: { offset: [{ time: 0, value, interpolation: 'linear' as const }] } } : mask;
  });
  return { ...effect, params, ...masks && { masks } };
}
