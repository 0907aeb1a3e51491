import type { Clip, FrameScaling } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { EffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { drawnMasks } from '../effects/effects';
import { heldEffect } from '../effects/heldEffect';
import { actsOnSource, windowNodes } from '../effects/stages';
import { isSame } from '../store/isSame';
import { momentOf, shownFrame } from '../time/moment';
import type { ShownClip } from '../time/shownClip';
import { shownClip } from '../time/shownClip';
import { belongsToCamera } from '../timeline/multicamAngles';
import { enabledEffects, shownEffects } from './effects';
import { fullFrame } from './frameShape';
import { clipFrameSource } from './frameSource';
import { sourcePlacement } from './layout';
import { moveMasks, passage } from './movedMasks';
import type { FrameShape } from './placement';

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

/** Lets the masks of what a camera got lie over the same parts of its picture in the film, whose frame may be another one than that of the cameras. */
function inFilm(project: Project, sequence: Sequence, clip: Clip, frame: number, shown: ShownClip, effects: EffectInstance[]): EffectInstance[] {
  const [from, to] = [shown.sequence, sequence].map(({ settings }) => fullFrame(settings)) as [FrameShape, FrameShape];
  const scaling = clip.frameScaling ?? shown.clip.frameScaling;
  const isMasked = (effect: EffectInstance) => !actsOnSource(effect) && drawnMasks(effect).length + windowNodes(effect).length > 0;
  if ((scaling === shown.clip.frameScaling && isSame(from, to)) || !effects.some(isMasked)) return effects;
  const there = clipFrameSource(project, shown.sequence, shown.clip, shownFrame(shown.moment));
  const here = clipFrameSource(project, sequence, clip, frame);
  if (!there || !here) return effects;
  return effects.map((effect, i) => {
    if (!isMasked(effect)) return effect;
    const side = { clipId: clip.id, effects, clipTime: 0, opacity: 1 };
    const later = effects.slice(i);
    const bring = passage(
      sourcePlacement({ ...side, source: there, placement: shown.clip.frameScaling }, from, later), sourcePlacement({ ...side, source: here, placement: scaling }, to, later),
    );
    const moved = deepCopy(effect);
    moveMasks(moved, { bring, times: [], bringAt: () => bring }, from, to);
    return moved;
  });
}

/** What the camera that a clip shows at a frame got in the sequence of the cameras, such as a grade or a closer view, as it is at that moment. */
export function cameraEffects(project: Project, sequence: Sequence, clip: Clip, frame: number): EffectInstance[] {
  const shown = cameraAt(project, sequence, clip, frame);
  if (!shown) return [];
  const time = shownFrame(shown.moment) - shown.clip.start;
  const own = enabledEffects(shownEffects(shown.clip)).filter(belongsToCamera);
  return inFilm(project, sequence, clip, frame, shown, own.map((effect) => (isMoving(effect) ? heldEffect(effect, time) : effect)));
}
