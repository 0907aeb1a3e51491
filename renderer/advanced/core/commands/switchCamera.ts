import { t } from '../../../../packages/app-core/i18n/translator';
import { switchCameraAngle } from '../../../model/timeline/multicamAngles';
import { mutate } from '../store/edits';

/** Lets a multi-camera clip show another camera from the playhead on. `angle` counts from 0. */
export const switchCamera = (clipId: string, angle: number): boolean => mutate(t('Camera Switch'), (project, sequence) => (
  sequence ? switchCameraAngle({ project, sequence }, clipId, sequence.playhead, angle) : false
));
