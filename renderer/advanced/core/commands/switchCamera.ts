import { t } from '../../../../packages/app-core/i18n/translator';
import { switchCameraAngle } from '../../../model/timeline/multicamAngles';
import { mutate } from '../store/edits';
import { setStatus } from '../store/notices';

/** Lets a multi-camera clip show another camera from the playhead on, and tells where it can't, as on a locked track. `angle` counts from 0. */
export function switchCamera(clipId: string, angle: number): void {
  const isStep = mutate(t('Camera Switch'), (project, sequence) => (
    sequence ? switchCameraAngle({ project, sequence }, clipId, sequence.playhead, angle) : false
  ));
  if (!isStep) setStatus(t('Nothing was changed.'));
}
