import { t } from '../../../packages/app-core/i18n/translator';
import { setSourceStart, sourceStart } from '../time/clipSpeed';
import { sortClips } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { NO_LIMIT } from './gaps';
import { headHandle, inHandleFrames, outHandleFrames, tailHandle } from './handles';
import { clipEnd, clipNeighbours, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { keepTransitions } from './transitionUpkeep';
import { moveHead, moveTail, touchingNeighbour } from './trim';

/** Shows another part of the source in the same place. */
export function slipClip({ sequence }: EditContext, clipId: string, delta: number): EditResult {
  const placed = placedClip(sequence, clipId);
  if (placed && !placed.track.locked) {
    const { clip } = placed;
    const slipped = Math.round(Math.max(-inHandleFrames(clip), Math.min(outHandleFrames(clip), delta)));
    setSourceStart(clip, sourceStart(clip) + slipped * clip.speed.rate);
  }
  return editResult(t('Slip'));
}

/** Moves the clip between its neighbours; those that touch it give or take the frames. */
export const slideClip = trackEdit(({ sequence }: EditContext, clipId: string, delta: number): EditResult => {
  const placed = placedClip(sequence, clipId);
  if (!placed || placed.track.locked) return editResult(t('Slide'));
  const { clip, track } = placed;
  const { prev, next } = clipNeighbours(track, clip);
  const before = touchingNeighbour(track, clip, 'in');
  const after = touchingNeighbour(track, clip, 'out');

  const lower = [-clip.start];
  const upper = [NO_LIMIT];
  if (before) {
    lower.push(1 - before.duration);
    upper.push(tailHandle(before));
  } else if (prev) {
    lower.push(clipEnd(prev) - clip.start);
  }
  if (after) {
    lower.push(-headHandle(after));
    upper.push(after.duration - 1);
  } else if (next) {
    upper.push(next.start - clipEnd(clip));
  }
  const moved = Math.round(Math.max(...lower, Math.min(...upper, delta)));
  if (moved !== 0) {
    keepTransitions([track], () => {
      clip.start += moved;
      if (before) moveTail(before, moved);
      if (after) moveHead(after, moved);
      sortClips(track);
    });
  }
  return editResult(t('Slide'));
});
