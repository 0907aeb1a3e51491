import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { fadeKeyframes, fitFades, getFades, isFaded, presentFades } from '../effects/fades';
import { applyEdit } from '../store/edit';
import { isSame } from '../store/isSame';
import { SLACK } from '../time/moment';
import { allTracks } from '../timeline/lookup';
import { followSpeech } from './ducking';
import { followLengths } from './kenBurns';
import { seqOf } from './lanes';
import { animateTitles } from './titles/animateText';
import { separateHalves } from './titles/shareTitle';

/** Whether an edit stretched a clip with all that moves in it, as another speed does. */
function isStretched(was: Clip, is: Clip): boolean {
  const [before, after] = [fadeKeyframes(was), fadeKeyframes(is)];
  return before.length === after.length && before.every(({ time }, i) => Math.abs(after[i]!.time - time * is.duration / was.duration) < SLACK);
}

/**
 * The project after an edit of the advanced editor. What the simple one lets come and go at the ends of clips, titles and fades, does
 * so still where the edit made them longer or shorter: the rest of a longer clip would stay black or silent. What was changed by hand
 * stays, as does what a cut left. Slow moves last as long as their pictures. Songs go down where someone talks now. Pieces of a title
 * have words of their own.
 */
export function refitClips(before: Project, after: Project): Project {
  const [was, is] = [before, after].map(({ sequences, activeSequenceId }) => sequences[activeSequenceId ?? '']);
  if (!is || (was?.videoTracks === is.videoTracks && was.audioTracks === is.audioTracks)) return after;
  const [tracksBefore, tracks] = [was ? allTracks(was) : [], allTracks(is)];
  // Only of tracks that the edit touched: films have thousands of clips.
  const faded = new Map<string, Clip>();
  for (const track of tracksBefore) {
    if (!tracks.includes(track)) for (const clip of track.clips) if (isFaded(clip)) faded.set(clip.id, clip);
  }
  return applyEdit(after, (draft) => { separateHalves(draft, is); }, (draft) => {
    animateTitles(draft);
    if (was) {
      followSpeech(seqOf(draft), was, is);
      followLengths(seqOf(draft), was, is);
    }
    if (faded.size === 0) return;
    tracks.forEach((track, lane) => tracksBefore.includes(track) || track.clips.forEach((clip, at) => {
      const earlier = faded.get(clip.id);
      if (!earlier || !isFaded(clip) || earlier.duration === clip.duration) return;
      const fitted = isStretched(earlier, clip) ? earlier : clip;
      if (isSame(presentFades(is, fitted), getFades(fitted))) fitFades(is, clip, () => allTracks(seqOf(draft))[lane]!.clips[at]!);
    }));
  }) ?? after;
}
