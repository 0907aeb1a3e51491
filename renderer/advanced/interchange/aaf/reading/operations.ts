import { t } from '../../../../../packages/app-core/i18n/translator';
import { gainToDb } from '../../../../audio/kernels/levels';
import type { AafDefinitionKey } from '../objects/aafDefinitions';
import { aafDefinitions } from '../objects/aafDefinitions';
import { aafModel } from '../objects/aafModel';
import type { AafObject } from '../objects/aafObject';
import type { AafContent } from './aafContent';
import { isA } from './aafContent';
import { bytesOf, indirectOf, numberOf, objectOf, textOf } from './values';

/** Segments inside each other; deeper ones are not looked through. */
const DEEPEST = 16;
/** dB of a clip that is silent. */
const SILENCE = -96;
/** Of speeds. */
const PRECISION = 1e9;
/** By this name other programs map frames. */
const SPEED_MAP = 'PARAM_SPEED_OFFSET_MAP_U';
const SPEEDS: readonly string[] = [aafDefinitions.VideoSpeedControl.auid, aafDefinitions.AudioSpeedControl.auid];

/** Something in a track: a clip, a gap or a transition, without the effects around it. */
export interface Part {
  /** Absent where an effect has nothing under it. */
  inner: AafObject | undefined;
  /** Frames of the slot. */
  length: number;
  /** Negative backwards. */
  speed: number;
  gainDb: number;
  enabled: boolean;
}

/** Whether a component only takes time, or shows what lies below. */
export const isGap = (component: AafObject | undefined): boolean => component === undefined
  || ['Filler', 'ScopeReference'].some((cls) => isA(component, cls)) || (isA(component, 'SourceClip') && !bytesOf(component, 'SourceID')?.some(Boolean));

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

const isOnlyGaps = (segment: AafObject): boolean => isGap(segment) || (isA(segment, 'Sequence') && segment.objs('Components').every(isGap));

/** What lies in a segment one after the other. Effects may lie around a clip or a whole track; what can't be brought in of them is noted. */
export function partsOf(content: AafContent, segment: AafObject, note: (text: string) => void, depth = 0): Part[] {
  const part: Part = { inner: segment, length: numberOf(segment, 'Length') ?? 0, speed: 1, gainDb: 0, enabled: true };
  const partsIn = (inner: AafObject | undefined) => (inner && depth < DEEPEST ? partsOf(content, inner, note, depth + 1) : [{ ...part, inner: undefined }]);
  const isOf = (cls: string) => aafModel.isA(segment.cls, cls);
  if (isOf('Sequence')) return segment.objs('Components').flatMap(partsIn);
  if (isOf('Selector')) {
    const [selected, [other]] = [objectOf(segment, 'Selected'), segment.objs('Alternates')];
    // A clip that is off is a choice that fell on nothing.
    const isOff = selected && other && isGap(selected);
    return isOff ? partsIn(other).map((one) => ({ ...one, enabled: false })) : partsIn(selected);
  }
  if (!isOf('OperationGroup')) return [part];
  const { speed, gainDb } = effectOf(content, segment, note);
  // Where a picture is laid over others, the gap through which these are seen comes first.
  const inputs = segment.objs('InputSegments');
  const parts = partsIn(inputs.find((input) => !isOnlyGaps(input)) ?? inputs[0]);
  if (speed === 1 && parts.length > 1) return parts.map((one) => ({ ...one, gainDb: one.gainDb + gainDb }));
  // What plays at another speed is one clip, and shorter or longer than on the track.
  const clip = parts.find(({ inner }) => !isGap(inner)) ?? { ...part, inner: undefined };
  return [{ ...clip, length: part.length, gainDb: clip.gainDb + gainDb, speed: clip.speed === 1 ? speed : clip.speed }];
}

/** What an effect does to the clips under it. */
function effectOf(content: AafContent, group: AafObject, note: (text: string) => void): Pick<Part, 'speed' | 'gainDb'> {
  const { name, auid } = content.definitionOf(group, 'Operation');
  if (auid === aafDefinitions.MonoAudioGain.auid || /gain/i.test(name)) {
    const gain = steadyValue(parameterOf(group, 'Amplitude'));
    noteMoving(group.objs('Parameters'), name, note);
    return { speed: 1, gainDb: gain === undefined ? 0 : gain > 0 ? gainToDb(gain) : SILENCE };
  }
  if (SPEEDS.includes(auid) || /speed|motion/i.test(name)) return { speed: speedOf(content, group, name, note), gainDb: 0 };
  note(t('Effect {name} was left out', { name: name || auid }));
  return { speed: 1, gainDb: 0 };
}

/**
 * The ratio tells how much longer a clip is than its media, in whole frames. A map from the frames of the film to those of the media, which
 * some programs put beside it, is exact.
 */
function speedOf(content: AafContent, group: AafObject, name: string, note: (text: string) => void): number {
  const parameters = group.objs('Parameters');
  const map = parameters.find((parameter) => content.nameOf(textOf(parameter, 'Definition')) === SPEED_MAP);
  const points = (map?.objs('PointList') ?? []).map((point) => [numberOf(point, 'Time'), indirectOf(point)].map(Number) as [number, number]);
  noteMoving(parameters.filter((parameter) => parameter !== map || points.length > 2), name, note);
  const [[begin, first], [end, last]] = [points[0] ?? [0, 0], points.at(-1) ?? [0, 0]];
  const ratio = steadyValue(parameterOf(group, 'SpeedRatio')) || 1;
  // A still picture has a flat map, and the ratio of its one frame.
  const speed = (last - first) / (end - begin) || 1 / ratio;
  return Math.round(speed * PRECISION) / PRECISION || 1;
}

/** A gain or speed that changes over time comes in as it is on the whole. */
function noteMoving(parameters: readonly AafObject[], name: string, note: (text: string) => void): void {
  const moves = parameters.some((parameter) => isA(parameter, 'VaryingValue') && steadyValue(parameter) === undefined);
  if (moves) note(t('Keyframes of {name} were left out', { name }));
}

/** What a transition shows, when it is no dissolve. */
export function foreignTransition(content: AafContent, transition: AafObject): string | undefined {
  const { name } = content.definitionOf(objectOf(transition, 'OperationGroup'), 'Operation');
  return name && !/dissolve/i.test(name) ? name : undefined;
}
