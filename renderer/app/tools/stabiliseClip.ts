import { freeze } from 'immer';
import { t } from '../../../packages/app-core/i18n/translator';
import type { AnimatedParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { openMediaUrl } from '../../bridge/files';
import { measure } from '../../media/analysis/measure';
import type { FrameCorrection, ShakeAnalysis } from '../../media/analysis/stabilise';
import { correctionAt, defaultStabiliseOptions } from '../../media/analysis/stabilise';
import { findEffect, newEffect, removeEffect } from '../../model/effects/effects';
import { clipById } from '../../model/simple/clips';
import { placeEffect } from '../../model/simple/effects';
import { seqOf } from '../../model/simple/lanes';
import { simpleStore } from '../store/simpleStore';
import { commitResult, shownSize, shownTimes, smallSize, toolClip } from './toolClip';

const STABILISER = 'warp-stabilizer';
const ANALYSIS_WIDTH = 320;

export const isStabilised = (clip: Clip): boolean => findEffect(clip, STABILISER) !== undefined;

/** A parameter with a keyframe at every frame of the clip. */
function keyed(
  corrections: readonly FrameCorrection[], still: number, digits: number, read: (at: FrameCorrection) => number,
): AnimatedParam<number> {
  const keyframes = corrections.map((correction, time) =>
    ({ time, value: Number(read(correction).toFixed(digits)), interpolation: 'linear' as const }));
  return { value: still, animated: true, keyframes };
}

function stabiliser(analysis: ShakeAnalysis, strength: number) {
  const corrections = analysis.corrections.map((_, frame) => correctionAt(analysis, frame));
  return newEffect(STABILISER, undefined, {
    smoothness: strength,
    offsetX: keyed(corrections, 0, 5, ({ offsetX }) => offsetX),
    offsetY: keyed(corrections, 0, 5, ({ offsetY }) => offsetY),
    correctionRotation: keyed(corrections, 0, 4, ({ rotation }) => rotation * 180 / Math.PI),
    correctionScale: keyed(corrections, 100, 3, ({ scale }) => scale * 100),
  });
}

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
  const effect = freeze(stabiliser(analysis, strength), true);
  const isDone = commitResult(found, t('Stabilise'), (clip) => {
    removeEffect(clip, STABILISER);
    placeEffect(clip, effect);
  });
  const px = Math.round(analysis.maxShift * size.width / ANALYSIS_WIDTH);
  if (isDone) simpleStore.toast('info', t('Stabilised: the largest shake was {px} px.', { px }));
  return isDone;
}

export function removeStabilising(clipId: string): void {
  simpleStore.commit(t('Remove stabilising'), (project) => {
    const clip = clipById(seqOf(project), clipId);
    if (!clip) return false;
    removeEffect(clip, STABILISER);
    return true;
  });
}
