/*
 * Builds one command for each entry of the catalogue's multicam list. An entry's place in that
 * list, counted from zero, is the angle its command switches to.
 */
import { MULTICAM_COMMANDS } from '../core/commands/catalogue/catalogue';
import { cameraClip } from '../core/commands/subjects';
import { switchCamera } from '../core/commands/switchCamera';
import type { Commands } from '../core/registry/commands';

function selectCamera(angle: number): void {
  const clip = cameraClip();
  if (clip) switchCamera(clip.id, angle);
}

export default Object.fromEntries(MULTICAM_COMMANDS.map(({ id }, angle) => [id, { run: () => selectCamera(angle) }])) satisfies Commands;
