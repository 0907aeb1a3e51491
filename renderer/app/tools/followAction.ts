import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { openMediaUrl } from '../../bridge/files';
import { smoothPan } from '../../media/analysis/followAction';
import { measure } from '../../media/analysis/measure';
import { findEffect, NAMES, newEffect, ownMotion, paramNumber, placeEffect } from '../../model/simple/effects';
import { setClipFit } from '../../model/simple/fit';
import { seqOf } from '../../model/simple/lanes';
import { commitResult, shownSize, shownTimes, smallSize, toolClip } from './toolClip';

const ANALYSIS_WIDTH = 240;
/** Every second frame is looked at. */
const STEP = 2;
const CENTRES_PER_SECOND = 15;
/** How much wider than the frame a picture must be to have room for a pan. */
const LEAST_ROOM = 1.05;

export const isFollowingAction = (clip: Clip): boolean => findEffect(clip, 'motion', NAMES.follow) !== undefined;

/** How much wider the clip's picture is than the frame it fills: 1 for the same shape, 0 where the size isn't known. */
function widthInFrame(project: Project, sequence: Sequence, clip: Clip): number {
  const size = shownSize(project, sequence, clip);
  const { frameWidth, frameHeight } = sequence.settings;
  return size ? size.width / size.height / (frameWidth / frameHeight) : 0;
}

/** Whether a clip is wide enough for its frame to move over it. */
export const canFollowAction = (project: Project, clip: Clip): boolean =>
  widthInFrame(project, seqOf(project), clip) > LEAST_ROOM;

/**
 * Fills the frame with a wide clip and moves it so that what happens stays in sight. False when nothing was changed; fails
 * when the file can't be read or the clip was changed meanwhile.
 */
export async function followAction(
  clipId: string, report?: (share: number) => void, isStopped?: () => boolean,
): Promise<boolean> {
  const found = toolClip(clipId);
  if (!found || !canFollowAction(found.project, found.clip)) return false;
  const times = shownTimes(found, STEP);
  const size = shownSize(found.project, found.sequence, found.clip);
  if (times.length < 2 || !size) return false;
  const pictures = { url: await openMediaUrl(found.path), times, ...smallSize(size, ANALYSIS_WIDTH) };
  const centres = await measure('action', pictures, { report, isStopped });
  if (!centres || centres.length < 2) return false;

  return commitResult(found, t('Follow the action'), (clip) => {
    setClipFit(clip, 'fill');
    const motion = ownMotion(clip) ?? placeEffect(clip, newEffect('motion'));
    const width = widthInFrame(found.project, found.sequence, found.clip) * paramNumber(motion, 'scale', 100) / 100;
    const isMirrored = findEffect(clip, 'horizontal-flip') !== undefined;
    const keyframes = smoothPan(centres, Math.min(1, 1 / width), CENTRES_PER_SECOND).map((middle, i) => {
      const way = (0.5 - middle) * width;
      return { time: i * STEP, value: [0.5 + (isMirrored ? -way : way), 0.5], interpolation: 'linear' as const };
    });
    motion.params.position = { value: [0.5, 0.5], animated: true, keyframes };
    motion.name = NAMES.follow;
  });
}
