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
  const [tracksBefore, tracks] = [was ? allTracks(was) : [], allTracks(is)];
  // Only of tracks that the edit touched: films have thousands of clips.
  const lengths = new Map<string, number>();
  for (const track of tracksBefore) {
    if (!tracks.includes(track)) for (const clip of track.clips) if (isFaded(clip)) lengths.set(clip.id, clip.duration);
  }
  return applyEdit(after, (draft) => {
    animateTitles(draft, after);
    if (lengths.size === 0) return;
    tracks.forEach((track, lane) => tracksBefore.includes(track) || track.clips.forEach((clip, at) => {
      if (!isFaded(clip) || (lengths.get(clip.id) ?? clip.duration) === clip.duration) return;
      if (isSame(presentFades(is, clip), getFades(clip))) fitFades(is, clip, () => allTracks(seqOf(draft))[lane]!.clips[at]!);
    }));
  }) ?? after;
}
