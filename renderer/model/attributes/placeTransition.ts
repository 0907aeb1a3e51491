import { t } from '../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { Sequence } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { cutAtCamera } from '../reshaping/cameraCuts';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { editPointsOf, nearestEditPoint } from '../timeline/editPoints';
import { nearestTo, placedClip, targetedAudioTracks, targetedVideoTracks, trackById } from '../timeline/lookup';
import type { TransitionDefaults, TransitionRequest } from '../timeline/transitions';
import { applyTransition, usualLength, usualTransition } from '../timeline/transitions';

/** Places a transition at an edit point. Where that is a change of the camera, the clip is cut first. */
export function joinAtEditPoint(sequence: Sequence, request: TransitionRequest): Transition | undefined {
  const track = trackById(sequence, request.trackId);
  if (track) cutAtCamera(sequence, track, request.cutAt);
  return applyTransition(sequence, request);
}

/** At each targeted track's edit point nearest the playhead, whether clips meet there or not. */
export function applyDefaultTransitionAtPlayhead(
  sequence: Sequence,
  kind: 'video' | 'audio',
  defaults: TransitionDefaults,
  fps: number,
): Transition[] {
  const tracks = kind === 'video' ? targetedVideoTracks(sequence) : targetedAudioTracks(sequence);
  return tracks.flatMap((track) => {
    const cut = nearestEditPoint(track, sequence.playhead);
    return cut === undefined ? [] : joinAtEditPoint(sequence, usualTransition(track, cut, defaults, fps)) ?? [];
  });
}

/**
 * Puts a transition, as long as the usual one of its kind, on the edit point of each clip that is nearest to the playhead. Without clips
 * it goes to the one nearest to the playhead on every targeted track.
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
      // Of two equally near ones the later.
      const cutAt = nearestTo(playhead, editPointsOf(clip).reverse())!;
      return joinAtEditPoint(sequence, { effectId, trackId: track.id, cutAt, durationFrames: usualLength(usual, kind, fps) }) ?? [];
    });
  const result = editResult(t('Apply {name}', { name }));
  if (placed.length) return result;
  const isLocked = clipIds.flatMap((id) => placedClip(sequence, id)?.track ?? []).some((track) => track.kind === kind && track.locked);
  return { ...result, warnings: [isLocked ? t('This track is locked. Unlock it first.') : t('No edit point to apply that transition to.')] };
}
