import { t } from '../../../packages/app-core/i18n/translator';
import { switchCameraAngle } from '../../model/timeline/multicamAngles';
import { MULTICAM_COMMANDS } from '../core/commands/catalogue/catalogue';
import { focusedClip } from '../core/commands/subjects';
import type { Commands } from '../core/registry/commands';
import { mutate } from '../core/store/edits';

/** Cuts to another camera at the playhead. `angle` counts from 0. */
function selectCamera(angle: number): void {
  const clip = focusedClip();
  if (!clip?.multicam) return;
  mutate(t('Camera Switch'), (project, sequence) => (
    sequence ? switchCameraAngle({ project, sequence }, clip.id, sequence.playhead, angle) : false
  ));
}

export default Object.fromEntries(MULTICAM_COMMANDS.map(({ id }, angle) => [id, { run: () => selectCamera(angle) }])) satisfies Commands;
