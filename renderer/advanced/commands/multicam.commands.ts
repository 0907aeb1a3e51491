import { MULTICAM_COMMANDS } from '../core/commands/catalogue/catalogue';
import { focusedClip } from '../core/commands/subjects';
import { switchCamera } from '../core/commands/switchCamera';
import type { Commands } from '../core/registry/commands';

function selectCamera(angle: number): void {
  const clip = focusedClip();
  if (clip?.multicam) switchCamera(clip.id, angle);
}

export default Object.fromEntries(MULTICAM_COMMANDS.map(({ id }, angle) => [id, { run: () => selectCamera(angle) }])) satisfies Commands;
