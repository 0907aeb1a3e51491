import { videoEffectById } from '../../src/core/catalogue/effectRegistry';
import { CURVE_ROWS } from '../../src/core/color/curves';
import type { EffectInstance } from '../../src/core/model/effects';
import { evalParam } from '../../src/core/model/keyframes';

/**
 * What each section of a grade does by itself. While all of these stand at their defaults, the section changes nothing,
 * whatever its other settings say.
 */
const ACTING: Record<string, readonly string[]> = {
  basicEnabled: [
    'inputLUT', 'hdrEnabled', 'temperature', 'tint', 'exposure', 'contrast', 'highlights', 'shadows', 'whites',
    'blacks', 'saturation',
  ],
  creativeEnabled: [
    'look', 'fadedFilm', 'creativeSharpen', 'vibrance', 'creativeSaturation', 'shadowTint', 'highlightTint',
  ],
  wheelsEnabled: ['shadowsWheel', 'midtonesWheel', 'highlightsWheel', 'shadowsLuma', 'midtonesLuma', 'highlightsLuma'],
  hslEnabled: ['maskView', 'hslCorrection', 'hslTemperature', 'hslTint', 'hslContrast', 'hslSharpen', 'hslSaturation'],
  vignetteEnabled: ['vignetteAmount'],
};

/** Tells which settings of a grade stand at their defaults at a time. */
export function gradeDefaultsAt({ params }: Pick<EffectInstance, 'params'>, time: number): (id: string) => boolean {
  const definitions = videoEffectById('ruzudod')?.params ?? [];
  return (id) => {
    const standard = definitions.find((param) => param.id === id)?.default;
    const value = evalParam(params[id], time) ?? standard;
    return Array.isArray(value) && Array.isArray(standard)
      ? value.every((part, index) => part === standard[index])
      : value === standard;
  };
}

/** The switches of a grade's sections that may as well be off: most grades use one or two of the six. */
export function idleGradeSections(grade: Pick<EffectInstance, 'params'>, time: number): Set<string> {
  const isAtDefault = gradeDefaultsAt(grade, time);
  const idle = new Set(Object.keys(ACTING).filter((section) => ACTING[section]?.every(isAtDefault)));
  // Neutral curves still keep colours in range, which shows only between two other sections at work.
  const later = ['creativeEnabled', 'wheelsEnabled', 'hslEnabled', 'vignetteEnabled'];
  const isLastAtWork = later.every((section) => idle.has(section));
  if (CURVE_ROWS.every(isAtDefault) && (isLastAtWork || idle.has('basicEnabled'))) idle.add('curvesEnabled');
  return idle;
}
