import { t } from '../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { clipEnd, placedClip } from '../timeline/lookup';
import type { TransitionDefaults } from '../timeline/transitions';
import { applyDefaultTransitionAtPlayhead, applyTransition, usualLength } from '../timeline/transitions';

/**
 * Puts a transition, as long as the usual one of its kind, on the end of each clip that is nearer to the playhead. Without clips
 * it goes to the edit point nearest to the playhead on every targeted track.
 */
export function placeTransition(
  { sequence }: EditContext, effectId: string, clipIds: readonly string[], usual: TransitionDefaults,
): EditResult {
  const definition = getTransition(effectId);
  if (!definition) throw new Error(`no transition ${effectId}`);
  const { kind, name } = definition;
  const { settings: { timebase }, playhead } = sequence;
  const fps = timebase.num / timebase.den;
  const placed = clipIds.length === 0
    ? applyDefaultTransitionAtPlayhead(sequence, kind, { ...usual, [kind === 'video' ? 'videoEffectId' : 'audioEffectId']: effectId }, fps)
    : clipIds.flatMap((id) => {
      const { clip, track } = placedClip(sequence, id) ?? {};
      if (!clip || track?.kind !== kind) return [];
      const cutAt = Math.abs(playhead - clip.start) < Math.abs(playhead - clipEnd(clip)) ? clip.start : clipEnd(clip);
      return applyTransition(sequence, { effectId, trackId: track.id, cutAt, durationFrames: usualLength(usual, kind, fps) }) ?? [];
    });
  const result = editResult(t('Apply {name}', { name }));
  if (placed.length) return result;
  const isLocked = clipIds.flatMap((id) => placedClip(sequence, id)?.track ?? []).some((track) => track.kind === kind && track.locked);
  return { ...result, warnings: [isLocked ? t('This track is locked. Unlock it first.') : t('No edit point to apply that transition to.')] };
}
