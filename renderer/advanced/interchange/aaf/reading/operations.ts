import { t } from '../../../../../packages/app-core/i18n/translator';
import { gainToDb } from '../../../../audio/kernels/levels';
import type { AafDefinitionKey } from '../objects/aafDefinitions';
import { aafDefinitions } from '../objects/aafDefinitions';
import type { AafObject } from '../objects/aafObject';
import type { AafContent } from './aafContent';
import { isA } from './aafContent';
import { indirectOf, objectOf, textOf } from './values';

/** Effects around a clip; deeper ones are not looked through. */
const DEEPEST = 8;
/** dB of a clip that is silent. */
const SILENCE = -96;
const SPEEDS: readonly string[] = [aafDefinitions.VideoSpeedControl.auid, aafDefinitions.AudioSpeedControl.auid];

/** What is left when the effects around a segment are taken off, and what they did to it. */
export interface Unwrapped {
  inner: AafObject | undefined;
  /** Negative backwards. */
  speed: number;
  gainDb: number;
}

/** A parameter's value; undefined when it is missing or moves. */
function steadyValue(parameter: AafObject | undefined): number | undefined {
  const values = !parameter ? [] : isA(parameter, 'VaryingValue')
    ? parameter.objs('PointList').map((point) => indirectOf(point))
    : [indirectOf(parameter)];
  const [first] = values;
  return typeof first === 'number' && values.every((value) => value === first) ? first : undefined;
}

const parameterOf = (group: AafObject, key: AafDefinitionKey): AafObject | undefined =>
  group.objs('Parameters').find((parameter) => textOf(parameter, 'Definition') === aafDefinitions[key].auid);

/** Takes the effects off a segment. What can't be brought in is noted. */
export function unwrapped(content: AafContent, component: AafObject, note: (text: string) => void): Unwrapped {
  const result: Unwrapped = { inner: component, speed: 1, gainDb: 0 };
  for (let depth = 0; depth < DEEPEST && isA(result.inner, 'OperationGroup'); depth++) {
    const group = result.inner;
    const { name, auid } = content.definitionOf(group, 'Operation');
    if (auid === aafDefinitions.MonoAudioGain.auid || /gain/i.test(name)) {
      const gain = steadyValue(parameterOf(group, 'Amplitude'));
      if (gain !== undefined) result.gainDb += gain > 0 ? gainToDb(gain) : SILENCE;
      noteMoving(group, name, note);
    } else if (SPEEDS.includes(auid) || /speed|motion/i.test(name)) {
      result.speed = steadyValue(parameterOf(group, 'SpeedRatio')) || result.speed;
      noteMoving(group, name, note);
    } else {
      note(t('Effect {name} was left out', { name: name || auid }));
    }
    result.inner = group.objs('InputSegments')[0];
  }
  return result;
}

/** A gain or speed that changes over time comes in as it is on the whole. */
function noteMoving(group: AafObject, name: string, note: (text: string) => void): void {
  const moves = group.objs('Parameters').some((parameter) => isA(parameter, 'VaryingValue') && steadyValue(parameter) === undefined);
  if (moves) note(t('Keyframes of {name} were left out', { name }));
}

/** What a transition shows, when it is no dissolve. */
export function foreignTransition(content: AafContent, transition: AafObject): string | undefined {
  const { name } = content.definitionOf(objectOf(transition, 'OperationGroup'), 'Operation');
  return name && !/dissolve/i.test(name) ? name : undefined;
}
