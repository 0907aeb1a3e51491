import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { heldEffect } from '../effects/heldEffect';
import { momentOf, shownFrame } from '../time/moment';
import { shownClip } from '../time/shownClip';
import { enabledEffects, shownEffects } from './effects';

const isMoving = ({ params, masks = [] }: EffectInstance): boolean =>
  Object.values(params).some(isAnimatedParam) || masks.some(({ keyframes }) => keyframes !== undefined);

/** What the camera that a clip shows at a frame got in the sequence of the cameras, such as a grade, as it is at that moment. */
export function cameraEffects(project: Project, sequence: Sequence, clip: Clip, frame: number): EffectInstance[] {
  const shown = clip.multicam && shownClip(project, sequence, clip, momentOf(frame));
  if (!shown || shown.clip === clip) return [];
  const time = shownFrame(shown.moment) - shown.clip.start;
  const own = enabledEffects(shownEffects(shown.clip)).filter(({ fixed }) => !fixed);
  return own.map((effect) => (isMoving(effect) ? heldEffect(effect, time) : effect));
}
