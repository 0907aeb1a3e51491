import type { Project } from '../../../src/core/model/project';
import { isSame } from '../effects/effects';
import { applyEdit } from '../store/edit';
import { allTracks } from '../timeline/lookup';
import { fitFades, getFades, isFaded, presentFades } from './fades';
import { seqOf } from './lanes';
import { animateTitles } from './titles/animateText';

/**
 * The project after an edit of the advanced editor. What the simple one lets come and go at the ends of clips, titles and fades, does
 * so still where the edit made them longer or shorter: the rest of a longer clip would stay black or silent. What was changed by hand
 * stays, as does what a cut left.
 */
export function refitClips(before: Project, after: Project): Project {
  const [was, is] = [before, after].map(({ sequences, activeSequenceId }) => sequences[activeSequenceId ?? '']);
  if (!is || (was?.videoTracks === is.videoTracks && was.audioTracks === is.audioTracks)) return after;
  const faded = allTracks(is).some(({ clips }) => clips.some(isFaded));
  const lengths = new Map(faded && was ? allTracks(was).flatMap(({ clips }) => clips.map(({ id, duration }) => [id, duration])) : []);
  return applyEdit(after, (draft) => {
    animateTitles(draft, after);
    allTracks(is).forEach(({ clips }, lane) => clips.forEach((clip, at) => {
      if (!isFaded(clip) || (lengths.get(clip.id) ?? clip.duration) === clip.duration) return;
      if (isSame(presentFades(is, clip), getFades(clip))) fitFades(is, clip, () => allTracks(seqOf(draft))[lane]!.clips[at]!);
    }));
  }) ?? after;
}
