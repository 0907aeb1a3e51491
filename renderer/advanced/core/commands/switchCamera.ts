import { t } from '../../../../packages/app-core/i18n/translator';
import { momentOf } from '../../../model/time/moment';
import { shownClip } from '../../../model/time/shownClip';
import { findClip } from '../../../model/timeline/lookup';
import { switchCameraAngle } from '../../../model/timeline/multicamAngles';
import { activeSequence, mutate } from '../store/edits';
import { setStatus, toast } from '../store/notices';
import { getState } from '../store/store';

/** Whether a multi-camera clip is black at the playhead, as the camera that it shows wasn't running. */
function isWithoutPicture(clipId: string): boolean {
  const sequence = activeSequence();
  const clip = sequence && findClip(sequence, clipId);
  return !!clip && !shownClip(getState().project, sequence, clip, momentOf(sequence.playhead));
}

/** Lets a multi-camera clip show another camera from the playhead on, and tells where it can't, as on a locked track. `angle` counts from 0. */
export function switchCamera(clipId: string, angle: number): void {
  const isStep = mutate(t('Camera Switch'), (project, sequence) => (
    sequence ? switchCameraAngle({ project, sequence }, clipId, sequence.playhead, angle) : false
  ));
  if (!isStep) setStatus(t('Nothing was changed.'));
  else if (isWithoutPicture(clipId)) toast('warning', t('Camera {n} has no picture here: the film is black.', { n: angle + 1 }));
}
