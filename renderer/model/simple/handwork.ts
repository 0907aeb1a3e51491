import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { Project } from '../../../src/core/model/project';
import { effectDefinition, findEffect } from '../effects/effects';
import { keepFades } from '../effects/fades';
import { NAMES } from '../effects/placeEffect';
import { pictureFraming } from '../frameGraph/framing';
import { isSame } from '../store/isSame';
import { forReading } from '../timeline/reading';
import { isLowering, keepLowering } from './ducking';
import { placeOfMove, slowMoveOf } from './kenBurns';
import { mainTrack, musicTrack, seqOf } from './lanes';
import { advancedEdited } from './project';

/** Makes an effect that is derived here an ordinary one, which stays as it is. */
const makeOwn = (effect: EffectInstance): void => { effect.name = effectDefinition(effect.effectId).name; };

const loweringOf = (clip: Clip) => findEffect(clip, 'volume', NAMES.ducking);

/**
 * What somebody changed by hand in the advanced editor, of what is derived here (fades, slow moves, lowered music), is the clip's own
 * from then on: deriving it anew would take that work away.
 */
export function keepHandwork(project: Project): void {
  if (!advancedEdited(project)) return;
  const sequence = seqOf(project);
  const now = forReading(sequence);
  for (const kind of ['videoTracks', 'audioTracks'] as const) {
    for (const [i, track] of now[kind].entries()) {
      for (const [k, clip] of track.clips.entries()) {
        const changed = () => sequence[kind][i]!.clips[k]!;
        keepFades(now, clip, changed);
        if (clip.framed && !isSame(clip.framed.to ?? clip.framed.from, pictureFraming(project, clip))) delete changed().framed;
        const move = track === mainTrack(now) && slowMoveOf(clip);
        if (move && placeOfMove(move) === undefined) makeOwn(slowMoveOf(changed())!);
        const lowering = loweringOf(clip);
        if (lowering && (track !== musicTrack(now) || !isLowering(now, lowering))) keepLowering(changed());
      }
    }
  }
}
