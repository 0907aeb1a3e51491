import { seqOf } from '../../model/simple/lanes';
import { transitionAtCut } from '../../model/simple/transitions';
import { clipEnd, findClip } from '../../model/timeline/lookup';
import { seek } from '../player/transport';
import { simpleStore } from '../store/simpleStore';

/** What somebody changes has to be seen: brings the playhead into a clip. Its middle is clear of transitions. */
export function showClip(id: string): void {
  const { project, playhead } = simpleStore.get();
  const clip = project ? findClip(seqOf(project), id) : undefined;
  if (clip && (playhead < clip.start || playhead >= clipEnd(clip))) seek(clip.start + Math.floor(clip.duration / 2));
}

/** The same for the transition at a cut, which is halfway there. */
export function showTransition(cut: number): void {
  const { project, playhead } = simpleStore.get();
  const transition = project ? transitionAtCut(seqOf(project), cut) : null;
  if (transition && (playhead < transition.start || playhead >= transition.start + transition.duration)) seek(cut);
}
