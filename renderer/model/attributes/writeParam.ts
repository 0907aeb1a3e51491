import { audioEffectById, effectDefinitionFor } from '../../../src/core/catalogue/effectRegistry';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { AnimatedParam, Keyframe, ParamValue, StoredParam } from '../../../src/core/model/animation';
import { staticParam } from '../../../src/core/model/animation';
import { adjacentKeyframe, isAnimatedParam, setKeyframe } from '../../../src/core/model/keyframes';
import type { ParamDef } from '../../../src/core/model/params';
import { TIME_REMAPPING } from '../time/speedRamp';

/** An effect or a transition, with its parameters. */
export interface WithParams {
  effectId: string;
  params: Record<string, StoredParam>;
}

const paramsOf = (owner: WithParams): readonly ParamDef[] | undefined =>
  (effectDefinitionFor(owner) ?? audioEffectById(owner.effectId) ?? getTransition(owner.effectId))?.params;

/**
 * Where the keyframe is stored that is seen at a frame from the clip's start: fades and other speeds leave some between two frames.
 * The frame itself where there is none. Speed keyframes count source frames, and are found before.
 */
export function keyTimeAt({ effectId }: Pick<WithParams, 'effectId'>, { keyframes = [] }: { keyframes?: readonly Keyframe[] }, time: number): number {
  if (effectId === TIME_REMAPPING || keyframes.some((key) => key.time === time)) return time;
  return keyframes.find((key) => Math.round(key.time) === time)?.time ?? time;
}

/**
 * The frame, from the clip's start, at which the nearest keyframe before or after one is seen. Cuts and fades leave some outside
 * the clip: they don't count.
 */
export function neighbourKeyTime(
  effect: Pick<WithParams, 'effectId'>, stored: AnimatedParam, time: number, direction: 'next' | 'previous', clipLength: number,
): number | undefined {
  const isInside = (key: { time: number }) => Math.round(key.time) >= 0 && Math.round(key.time) < clipLength;
  const keyframes = stored.keyframes?.filter(isInside) ?? [];
  const key = adjacentKeyframe({ ...stored, keyframes }, keyTimeAt(effect, stored, time), direction);
  return key && Math.round(key.time);
}

/**
 * Writes what a person set at a time, in frames from the clip's start: the keyframe there of an animated parameter, the
 * value of any other. A keyframe keeps its interpolation; a new one of texts and switches holds, as they don't blend.
 */
export function writeParam(owner: WithParams, id: string, value: ParamValue, time: number): void {
  const { params } = owner;
  const stored = params[id];
  if (stored === undefined) {
    const definition = paramsOf(owner)?.find((param) => param.id === id);
    if (!definition) throw new Error(`${owner.effectId} has no parameter "${id}"`);
    params[id] = definition.keyframable === false ? value : staticParam(value);
  } else if (!isAnimatedParam(stored)) {
    params[id] = value;
  } else if (stored.animated) {
    const at = keyTimeAt(owner, stored, time);
    const present = stored.keyframes?.find((key) => key.time === at)?.interpolation;
    setKeyframe(stored, at, value, present ?? (typeof value === 'string' || typeof value === 'boolean' ? 'hold' : 'linear'));
  } else {
    stored.value = value;
  }
}
