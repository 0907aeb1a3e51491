import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { isStill } from '../../model/media/media';
import { frames } from '../../model/simple/clips';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { getTitle } from '../../model/simple/titles/simpleTitle';
import { transitionAtCut } from '../../model/simple/transitions';
import { clipEnd, findClip } from '../../model/timeline/lookup';
import { seek } from '../player/transport';
import { simpleStore } from '../store/simpleStore';

/** The frame at which a clip is there: most titles and stickers begin invisible. */
export function arrivalOf(project: Project, clip: Clip): number {
  const { animIn, animInSec } = getTitle(project, clip) ?? { animIn: 'none', animInSec: 0 };
  const coming = animIn === 'none' ? 0 : frames(seqOf(project), animInSec);
  return clip.start + Math.min(coming, Math.floor(clip.duration / 2));
}

/** Where a title, a sticker or a photo begins, and where the playhead went to show it. */
let shownLast = { opening: 0, from: 0, to: 0 };

/** Lets what begins at a frame be seen where it is clear. */
export function showAdded(from: number, to: number): void {
  shownLast = { opening: simpleStore.opening, from, to };
  simpleStore.set({ playhead: to });
}

/**
 * Where something is added: at the playhead, or together with the title or photo that this merely went on to show. From the film's last picture,
 * beyond which the playhead can't go, the film goes on.
 */
export function frameToAddAt(): number {
  const { playhead, project } = simpleStore.get();
  const { opening, from, to } = shownLast;
  if (opening === simpleStore.opening && playhead === to) return from;
  return project && playhead === filmLength(seqOf(project)) - 1 ? playhead + 1 : playhead;
}

/** What somebody changes has to be seen: brings the playhead to where a title has come in, or into a picture, whose middle is clear of transitions. */
export function showClip(id: string): void {
  const { project, playhead } = simpleStore.get();
  const clip = project ? findClip(seqOf(project), id) : undefined;
  if (!project || !clip || (playhead > clip.start && playhead < clipEnd(clip))) return;
  const isTitle = getTitle(project, clip) !== null;
  const frame = isTitle ? arrivalOf(project, clip) : clip.start + Math.floor(clip.duration / 2);
  if (frame === playhead || (!isTitle && playhead === clip.start)) return;
  seek(frame);
  // A photo is the same everywhere: what is written on it next belongs to the whole of it.
  if (isTitle || isStill(project.items[clip.itemId ?? ''])) showAdded(clip.start, frame);
}

/**
 * What somebody changes has to be seen: brings the playhead into the transition at a cut, unless it is there already. At the cut, that is
 * halfway.
 */
export function showTransition(cut: number): void {
  const { project, playhead } = simpleStore.get();
  const transition = project ? transitionAtCut(seqOf(project), cut) : null;
  if (transition && (playhead < transition.start || playhead >= transition.start + transition.duration)) seek(cut);
}
