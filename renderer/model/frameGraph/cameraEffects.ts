import type { Clip, FrameScaling } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { heldEffect } from '../effects/heldEffect';
import { momentOf, shownFrame } from '../time/moment';
import type { ShownClip } from '../time/shownClip';
import { shownClip } from '../time/shownClip';
import { belongsToCamera } from '../timeline/multicamAngles';
import { enabledEffects, shownEffects } from './effects';

const isMoving = ({ params, masks = [] }: EffectInstance): boolean =>
  Object.values(params).some(isAnimatedParam) || masks.some(({ keyframes }) => keyframes !== undefined);

/** What a multi-camera clip shows at a frame of the cameras' sequence. Nothing for any other clip. */
function cameraAt(project: Project, sequence: Sequence, clip: Clip, frame: number): ShownClip | undefined {
  const shown = clip.multicam && shownClip(project, sequence, clip, momentOf(frame));
  return shown?.clip === clip ? undefined : shown;
}

/** How a clip's picture lies in the frame: as the camera that it shows does among the others, unless it has a way of its own. */
export const scalingAt = (project: Project, sequence: Sequence, clip: Clip, frame: number): FrameScaling | undefined =>
  clip.frameScaling ?? cameraAt(project, sequence, clip, frame)?.clip.frameScaling;

/** What the camera that a clip shows at a frame got in the sequence of the cameras, such as a grade or a closer view, as it is at that moment. */
export function cameraEffects(project: Project, sequence: Sequence, clip: Clip, frame: number): EffectInstance[] {
  const shown = cameraAt(project, sequence, clip, frame);
  if (!shown) return [];
  const time = shownFrame(shown.moment) - shown.clip.start;
  const own = enabledEffects(shownEffects(shown.clip)).filter(belongsToCamera);
  return own.map((effect) => (isMoving(effect) ? heldEffect(effect, time) : effect));
}
