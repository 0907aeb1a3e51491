import { t } from '../../../packages/app-core/i18n/translator';
import { effectDefinition, newEffect } from '../effects/effects';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { placedClip } from '../timeline/lookup';

/** Puts an effect on those of the clips that are of its kind, after the effects that they have. */
export function applyEffect({ sequence }: EditContext, effectId: string, clipIds: readonly string[]): EditResult {
  const { name, kind } = effectDefinition(effectId);
  const result = editResult(t('Apply {name}', { name }));
  const takers = [...new Set(clipIds)].flatMap((id) => placedClip(sequence, id) ?? []).filter(({ track }) => track.kind === kind);
  for (const { clip } of takers) clip.effects.push(newEffect(effectId));
  return takers.length ? result : { ...result, warnings: [t('{name} applies to {kind} clips.', { name, kind: kind === 'audio' ? t('audio') : t('video') })] };
}
