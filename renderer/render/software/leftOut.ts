import { videoEffectById } from '../../../src/core/catalogue/effectRegistry';
import { RUZUDOD_EFFECT } from '../../../src/core/catalogue/effects/ruzudod';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { sidesOf } from '../../model/frameGraph/sides';
import { gradeDefaultsAt, idleGradeSections } from '../idleGrade';
import { settingsAt } from './measures';
import { effectPasses, isDrawnInSoftware, unsupportedSoftwareEffects } from './softwareEffects';
import { isSoftwareTransition } from './transitions/renderTransition';

/** Sections of a grade that the processor doesn't draw, by their switches. */
const MISSING_SECTIONS = ['creativeEnabled', 'hslEnabled'];
/** Settings that the processor doesn't draw of a grade's other sections, by the switches of these. */
const MISSING_SETTINGS: Readonly<Record<string, readonly string[]>> = {
  basicEnabled: ['inputLUT', 'hdrEnabled'],
  curvesEnabled: ['hueVsSat', 'hueVsHue', 'hueVsLuma', 'lumaVsSat', 'satVsSat'],
};

/** The ids of a grade's settings that would change the picture, and don't. */
function missingInGrade(grade: EffectInstance, time: number): string[] {
  const isOn = settingsAt(RUZUDOD_EFFECT, grade.params, time).number;
  const idle = idleGradeSections(grade, time);
  const isAtDefault = gradeDefaultsAt(grade, time);
  return [
    ...MISSING_SECTIONS.filter((section) => isOn(section) && !idle.has(section)),
    ...Object.entries(MISSING_SETTINGS).flatMap(([section, ids]) => (isOn(section) ? ids.filter((id) => !isAtDefault(id)) : [])),
  ];
}

const namesOf = (settings: readonly string[]): string[] => RUZUDOD_EFFECT.params.filter(({ id }) => settings.includes(id)).map(({ name }) => name);

/** What the processor doesn't do of a grade, for people. */
export const leftOutOfGrade = (grade: EffectInstance, time: number): string[] => namesOf(missingInGrade(grade, time));

/** The transitions that a graph shows, those of sequences inside it, too. */
const transitionsIn = (graph: FrameGraph): string[] => graph.layers.flatMap((layer) => [
  ...layer.transition ? [layer.transition.instance.effectId] : [],
  ...sidesOf(layer).flatMap(({ source }) => (source.nested ? transitionsIn(source.nested) : [])),
]);

/** What a picture drawn by the processor lacks, for people: the names of effects, transitions and parts of a grade. */
export function leftOutInSoftware(graph: FrameGraph): string[] {
  const transitions = new Set(transitionsIn(graph).filter((id) => !isSoftwareTransition(id)));
  const names = [
    ...unsupportedSoftwareEffects(graph).map((id) => videoEffectById(id)?.name ?? id),
    ...Array.from(transitions, (id) => getTransition(id)?.name ?? id),
  ];
  const parts = namesOf(effectPasses(graph).flatMap(({ effects, clipTime }) => effects
    .filter((effect) => effect.effectId === RUZUDOD_EFFECT.id && isDrawnInSoftware(effect))
    .flatMap((grade) => missingInGrade(grade, clipTime))));
  return parts.length > 0 ? [...names, `${RUZUDOD_EFFECT.name} (${parts.join(', ')})`] : names;
}
