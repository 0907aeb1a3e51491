import { freeze } from 'immer';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { openMediaUrl } from '../../bridge/files';
import { measure } from '../../media/analysis/measure';
import { shownSize, shownTimes, smallSize } from '../../media/analysis/shownPictures';
import { defaultStabiliseOptions } from '../../media/analysis/stabilise';
import { steadyingParams } from '../../media/analysis/steadyingParams';
import { findEffect, newEffect, removeEffect } from '../../model/effects/effects';
import { placeEffect } from '../../model/effects/placeEffect';
import { commitOnClip } from '../editing/clipSteps';
import { simpleStore } from '../store/simpleStore';
import { commitResult, toolClip } from './toolClip';

const STABILISER = 'warp-stabilizer';
const ANALYSIS_WIDTH = 320;

export const isStabilised = (clip: Clip): boolean => findEffect(clip, STABILISER) !== undefined;

/**
 * Measures how the camera shook in a clip and steadies it. `strength` from 0 to 100. False when nothing was changed;
 * fails when the file can't be read or the clip was changed meanwhile.
 */
export async function stabiliseClip(
  clipId: string, strength = 50, report?: (share: number) => void, isStopped?: () => boolean,
): Promise<boolean> {
  const found = toolClip(clipId);
  const size = found && shownSize(found.project, found.sequence, found.clip);
  if (!size) return false;
  const tooShort = () => {
    simpleStore.toast('error', t('This clip is too short to stabilise.'));
    return false;
  };
  if (found.clip.duration < 2) return tooShort();
  const analysis = await measure('shake', {
    url: await openMediaUrl(found.path),
    times: shownTimes(found),
    ...smallSize(size, ANALYSIS_WIDTH),
    options: { ...defaultStabiliseOptions, smoothness: strength },
  }, { report, isStopped });
  if (!analysis) return false;
  if (analysis.corrections.length < 2) return tooShort();
  // Thousands of keyframes go into the film as they are.
  const effect = freeze(newEffect(STABILISER, undefined, { smoothness: strength, ...steadyingParams(analysis) }), true);
  const isDone = commitResult(found, t('Stabilise'), (clip) => {
    removeEffect(clip, STABILISER);
    placeEffect(clip, effect);
  });
  const px = Math.round(analysis.maxShift * size.width / ANALYSIS_WIDTH);
  if (isDone) simpleStore.toast('info', t('Stabilised: the largest shake was {px} px.', { px }));
  return isDone;
}

export function removeStabilising(clipId: string): void {
  commitOnClip(clipId, t('Remove stabilising'), (clip) => removeEffect(clip, STABILISER));
}
