import type { EffectInstance } from '../../src/core/model/effects';
import type { AdjustmentPass } from '../../src/core/model/frameGraph';
import { actsOnSource } from '../model/effects/stages';

/** The effects whose result one looks back at: those before it. Motion blur follows what the transform itself moves. */
export function effectsBefore(effects: readonly EffectInstance[], effect: EffectInstance): EffectInstance[] {
  const index = effects.findIndex(({ id }) => id === effect.id);
  const before = effects.filter((other, at) => at < index || (at > index && actsOnSource(other)));
  const params = { ...effect.params, useCompositionShutterAngle: false, shutterAngle: 0 };
  return effect.effectId === 'transform' ? [...before, { ...effect, params }] : before;
}

/** The adjustments whose result an effect of one of them looks back at: those before it, and in its own the effects before it. */
export function adjustmentsBefore(adjustments: readonly AdjustmentPass[], effect: EffectInstance): AdjustmentPass[] {
  const index = adjustments.findIndex(({ effects }) => effects.some(({ id }) => id === effect.id));
  const last = adjustments[index];
  return last ? [...adjustments.slice(0, index), { ...last, blending: undefined, effects: effectsBefore(last.effects, effect) }] : [...adjustments];
}
