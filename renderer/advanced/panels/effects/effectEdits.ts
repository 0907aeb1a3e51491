import { t } from '../../../../packages/app-core/i18n/translator';
import type { ParamValue } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { changeEffect } from '../../../model/attributes/changeEffect';
import { deleteEffects, effectName, fixedEffectOf, storedFixedEffect } from '../../../model/attributes/clipEffects';
import { writeParam } from '../../../model/attributes/writeParam';
import { speedKeyTime } from '../../../model/reshaping/timeRemapping';
import { TIME_REMAPPING } from '../../../model/time/speedRamp';
import type { EditContext } from '../../../model/timeline/edit';
import { findClip } from '../../../model/timeline/lookup';
import type { ProjectEdit } from '../../core/store/edits';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/** How edits find an effect. Its id repeats on the halves of a split clip. */
export interface EffectPlace {
  clipId: string;
  effectId: string;
  /** Absent for what every clip has: that may not be stored yet. */
  instanceId?: string;
}

export const storedEffect = (clip: Clip, { effectId, instanceId }: Omit<EffectPlace, 'clipId'>): EffectInstance | undefined =>
  (instanceId === undefined ? fixedEffectOf(clip, effectId) : clip.effects.find(({ id }) => id === instanceId));

/**
 * An edit of one effect. `time`: the playhead, as keyframes of the effect count it. What every clip has is stored with its first
 * edit, unless `isStored` asks for a stored one.
 */
export function effectEdit(
  place: EffectPlace, edit: (effect: EffectInstance, clip: Clip, time: number, context: EditContext) => unknown, isStored = false,
): ProjectEdit {
  const { clipId, effectId, instanceId } = place;
  const { playhead } = getState();
  return (project, sequence) => {
    const clip = sequence && findClip(sequence, clipId);
    if (!clip) return false;
    const effect = storedEffect(clip, place) ?? (instanceId === undefined && !isStored ? storedFixedEffect(clip, effectId) : undefined);
    if (!effect) return false;
    const passed = playhead - clip.start;
    const time = effectId === TIME_REMAPPING ? speedKeyTime(clip, passed) : passed;
    return changeEffect(project, sequence, clip, effect, () => edit(effect, clip, time, { project, sequence })) !== false;
  };
}

export const paramEdit = (place: EffectPlace, id: string) => (value: ParamValue): ProjectEdit =>
  effectEdit(place, (effect, _, time) => writeParam(effect, id, value, time));

/** Takes an effect that was added off its clip. */
export function removeEffect(clipId: string, effect: EffectInstance): void {
  const { id: instanceId, effectId } = effect;
  mutate(t('Remove {name}', { name: effectName(effect) }), effectEdit({ clipId, effectId, instanceId }, ({ id }, owner) => deleteEffects(owner, (other) => other.id === id)));
}
