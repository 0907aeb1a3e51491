import { t } from '../../../packages/app-core/i18n/translator';
import { effectDefinition, newEffect } from '../effects/effects';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { placedClip } from '../timeline/lookup';
import { addEffects } from './addEffects';

/** Puts an effect on those of the clips that are of its kind and not locked. */
export function applyEffect({ sequence }: EditContext, effectId: string, clipIds: readonly string[]): EditResult {
  const { name, kind } = effectDefinition(effectId);
  const result = editResult(t('Apply {name}', { name }));
  const ofKind = [...new Set(clipIds)].flatMap((id) => placedClip(sequence, id) ?? []).filter(({ track }) => track.kind === kind);
  const takers = ofKind.filter(({ track }) => !track.locked);
  for (const { clip } of takers) addEffects(clip, [newEffect(effectId)]);
  if (takers.length > 0) return result;
  const reason = ofKind.length > 0
    ? t('This track is locked. Unlock it first.')
    : t('{name} applies to {kind} clips.', { name, kind: kind === 'audio' ? t('audio') : t('video') });
  return { ...result, warnings: [reason] };
}
