import { freeze } from 'immer';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Sequence } from '../../../../src/core/model/sequence';
import { evalParam, isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { Film } from '../../../audio/soundMixer';
import { openMediaUrl } from '../../../bridge/files';
import { measure } from '../../../media/analysis/measure';
import { shownTimes, smallSize } from '../../../media/analysis/shownPictures';
import type { StabiliseOptions } from '../../../media/analysis/stabilise';
import { defaultStabiliseOptions } from '../../../media/analysis/stabilise';
import { steadyingParams } from '../../../media/analysis/steadyingParams';
import { changeEffect } from '../../../model/attributes/changeEffect';
import { findEffect } from '../../../model/effects/effects';
import { showsTheSame } from '../../../model/effects/measured';
import { withClipsBetween, withOnlyShown } from '../../../model/housekeeping/usedItems';
import { findClip, shownTracks } from '../../../model/timeline/lookup';
import { activeOf, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { analyse } from './analysis';
import { filmOf } from './follow';

const STABILISER = 'warp-stabilizer';
const WIDTH = 240;

export type StabilizerState = 'none' | 'needs-analysis' | 'analysed';

export function stabilizerState(clip: Clip): StabilizerState {
  const effect = findEffect(clip, STABILISER);
  const offset = effect?.params.offsetX;
  if (!effect) return 'none';
  return isAnimatedParam(offset) && (offset.keyframes?.length ?? 0) > 1 ? 'analysed' : 'needs-analysis';
}

/** Clips of a film whose camera goes on shaking, though they have a stabiliser: nobody has had them analysed. */
export function shakingClips({ project, sequence }: Film, from: number, to: number): Clip[] {
  const shown = withOnlyShown(project, withClipsBetween(project, sequence, from, to));
  return Object.values(shown.sequences).flatMap(shownTracks).flatMap(({ clips }) => clips)
    .filter((clip) => clip.enabled && findEffect(clip, STABILISER)?.enabled && stabilizerState(clip) === 'needs-analysis');
}

/** What a person chose; the usual where a parameter is missing or damaged. */
export function stabilizerSettings({ params }: EffectInstance): StabiliseOptions {
  const chosen = Object.entries(defaultStabiliseOptions).map(([id, usual]) => {
    const value = evalParam(params[id]);
    return [id, typeof value === typeof usual ? value : usual];
  });
  return Object.fromEntries(chosen) as StabiliseOptions;
}

/** Measures how the camera shook in a clip and steadies it by the clip's first stabiliser. */
export async function analyseWarpStabilizer(clipId: string): Promise<void> {
  const project = currentProject();
  const sequence = activeOf(project);
  const clip = sequence && findClip(sequence, clipId);
  const effect = clip && findEffect(clip, STABILISER);
  if (!sequence || !clip || !effect) return;
  // Each camera shakes in its own way: it is steadied where its own clip lies.
  const film = clip.multicam ? undefined : filmOf({ project, sequence, clip }, 0);
  if (!film) {
    toast('warning', t('Warp Stabilizer needs a clip backed by a video file.'));
    return;
  }
  const begins = t('Warp Stabilizer: analysing…');
  const find = (now: Sequence) => {
    const owner = findClip(now, clipId);
    return owner && findEffect(owner, STABILISER);
  };
  await analyse(clipId, { begins, progress: () => begins, failed: t('Warp Stabilizer stopped.') }, find, async (keep, watch) => {
    const times = shownTimes(film);
    const found = times.length < 2 ? undefined : await measure('shake', {
      url: await openMediaUrl(film.path), times, ...smallSize(film.size, WIDTH), options: stabilizerSettings(effect),
    }, watch);
    if (watch.isStopped?.()) return undefined;
    if (!found || found.corrections.length < 2) return t('Warp Stabilizer: not enough frames to analyse');
    // Thousands of keyframes go into the film as they are.
    const params = freeze(steadyingParams(found), true);
    const isKept = keep(t('Warp Stabilizer'), (project, now) => {
      const owner = now && findClip(now, clipId);
      const stabiliser = owner && findEffect(owner, STABILISER);
      if (!now || !stabiliser || !showsTheSame(owner, clip)) return false;
      return changeEffect(project, now, owner, stabiliser, () => Object.assign(stabiliser.params, params));
    });
    return isKept ? t('Warp Stabilizer: {frames} frames, largest correction {maxShift} px, crop {value}%', {
      frames: found.corrections.length, maxShift: fixed(found.maxShift * film.size.width / WIDTH, 1), value: fixed((found.autoScale - 1) * 100, 1),
    }) : undefined;
  });
}
