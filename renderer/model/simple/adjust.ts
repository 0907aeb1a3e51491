import type { Clip } from '../../../src/core/model/clip';
import { findEffect, isUntouched, paramNumber, removeEffect, setParams } from '../effects/effects';
import { effect, NAMES } from '../effects/placeEffect';

/** All 0 for an untouched picture; -100 to 100, the vignette from 0. */
export interface AdjustSliders {
  brightness: number;
  exposure: number;
  contrast: number;
  saturation: number;
  warmth: number;
  tint: number;
  highlights: number;
  shadows: number;
  vignette: number;
}

export const NO_ADJUST: Readonly<AdjustSliders> = {
  brightness: 0, exposure: 0, contrast: 0, saturation: 0, warmth: 0, tint: 0, highlights: 0, shadows: 0, vignette: 0,
};

/** The grade's parameters that a slider moves; the first is read back. A parameter is `factor` × the slider + `base`. */
const PARAMS: Record<keyof AdjustSliders, { ids: [string, ...string[]]; factor?: number; base?: number }> = {
  brightness: { ids: ['whites', 'blacks'], factor: 0.6 },
  exposure: { ids: ['exposure'], factor: 1 / 50 },
  contrast: { ids: ['contrast'] },
  saturation: { ids: ['saturation'], base: 100 },
  warmth: { ids: ['temperature'] },
  tint: { ids: ['tint'] },
  highlights: { ids: ['highlights'] },
  shadows: { ids: ['shadows'] },
  vignette: { ids: ['vignetteAmount'], factor: -1 / 33.3 },
};

const SLIDERS = Object.keys(PARAMS) as (keyof AdjustSliders)[];

export function getAdjust(clip: Clip): AdjustSliders {
  const grade = findEffect(clip, 'ruzudod', NAMES.adjust);
  return Object.fromEntries(SLIDERS.map((slider) => {
    const { ids: [id], factor = 1, base = 0 } = PARAMS[slider];
    const value = (paramNumber(grade, id, base) - base) / factor;
    // What was stored as a fraction comes back as the whole number that was set. Adding 0 turns a negative zero into 0.
    return [slider, (factor === 1 ? value : Math.round(value)) + 0];
  })) as unknown as AdjustSliders;
}

/** Moves the named sliders. */
export function setAdjust(clip: Clip, part: Partial<AdjustSliders>): void {
  const moved = SLIDERS.filter((slider) => part[slider] !== undefined);
  const changes = moved.some((slider) => part[slider] !== 0) || findEffect(clip, 'ruzudod', NAMES.adjust);
  if (!changes) return;
  const grade = effect(clip, 'ruzudod', NAMES.adjust);
  for (const slider of moved) {
    const { ids, factor = 1, base = 0 } = PARAMS[slider];
    setParams(grade, Object.fromEntries(ids.map((id) => [id, base + part[slider]! * factor + 0])));
  }
  if (isUntouched(grade)) removeEffect(clip, 'ruzudod', NAMES.adjust);
}
