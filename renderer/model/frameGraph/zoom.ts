import type { EffectInstance } from '../../../src/core/model/effects';
import { evalBoolParam, evalNumberParam } from '../../../src/core/model/keyframes';
import { valuesOf } from '../effects/effects';
import { SCALES } from './layout';

/** The largest value that a number has anywhere in its clip. */
function largest({ params }: EffectInstance, id: string, fallback: number): number {
  return Math.max(...valuesOf(params[id] ?? fallback).map((value) => evalNumberParam(value, 0, fallback)));
}

type Reading = (effect: EffectInstance, id: string, fallback: number) => number;

/** How many times larger than in a plain clip the picture is shown: at most, or as `read` finds the settings. */
export function zoomOf(effects: readonly EffectInstance[], read: Reading = largest): number {
  return effects.reduce((zoom, effect) => {
    const height = SCALES[effect.effectId];
    if (height) {
      const width = evalBoolParam(effect.params.uniformScale, 0, true) ? 0 : read(effect, 'scaleWidth', 100);
      return zoom * Math.max(0.1, read(effect, height, 100) / 100, width / 100);
    }
    if (effect.effectId !== 'crop') return zoom;
    const kept = (one: string, other: string) => Math.max(0.05, 1 - (read(effect, one, 0) + read(effect, other, 0)) / 100);
    return zoom / Math.min(kept('left', 'right'), kept('top', 'bottom'));
  }, 1);
}
