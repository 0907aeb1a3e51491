import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { followSource } from '../effects/measured';
import { setSourceStart, sourceStart } from '../time/clipSpeed';
import { sortClips } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { NO_LIMIT } from './gaps';
import { headHandle, inHandleFrames, outHandleFrames, tailHandle } from './handles';
import { linkedGroup } from './links';
import { clipEnd, clipNeighbours } from './lookup';
import { trackEdit } from './plainTracks';
import { keepTransitions } from './transitionUpkeep';
import { moveHead, moveTail, touchingNeighbour } from './trim';

/** The part of `delta` within the limits, in whole frames. */
const within = (delta: number, lower: readonly number[], upper: readonly number[]): number =>
  Math.round(Math.max(...lower, Math.min(...upper, delta)));

/** Shows another part of the source in the same place, and lets linked clips do the same by one common amount. */
export const slipClip = trackEdit(({ sequence }: EditContext, clipId: string, delta: number): EditResult => {
  const clips = linkedGroup(sequence, clipId).map(({ clip }) => clip);
  // A held picture goes along with its sound, and never further than its source.
  const running = clips.map((clip): Clip => ({ ...clip, frameHold: undefined }));
  const slipped = within(delta, running.map((clip) => -inHandleFrames(clip)), running.map(outHandleFrames));
  for (const clip of slipped === 0 ? [] : clips) {
    const before = { ...clip };
    setSourceStart(clip, sourceStart(clip) + slipped * clip.speed.rate);
    followSource(clip, before);
  }
  return editResult(t('Slip'));
});

/**
 * Moves the clip between its neighbours, and linked clips between theirs by one common amount. Neighbours that touch them
 * give or take the frames.
 */
export const slideClip = trackEdit(({ sequence }: EditContext, clipId: string, delta: number): EditResult => {
  const group = linkedGroup(sequence, clipId);
  const slides = new Set(group.map(({ clip }) => clip));
  const lower: number[] = [-NO_LIMIT];
  const upper: number[] = [NO_LIMIT];
  const heads: Clip[] = [];
  const tails: Clip[] = [];
  for (const { clip, track } of group) {
    const { prev, next } = clipNeighbours(track, clip);
    lower.push(-clip.start);
    if (prev && !slides.has(prev)) {
      if (touchingNeighbour(track, clip, 'in')) {
        tails.push(prev);
        lower.push(1 - prev.duration);
        upper.push(tailHandle(prev));
      } else {
        lower.push(clipEnd(prev) - clip.start);
      }
    }
    if (next && !slides.has(next)) {
      if (touchingNeighbour(track, clip, 'out')) {
        heads.push(next);
        lower.push(-headHandle(next));
        upper.push(next.duration - 1);
      } else {
        upper.push(next.start - clipEnd(clip));
      }
    }
  }
  const moved = within(delta, lower, upper);
  if (moved !== 0) {
    const tracks = group.map(({ track }) => track);
    keepTransitions(tracks, () => {
      for (const clip of slides) clip.start += moved;
      for (const clip of tails) moveTail(clip, moved);
      for (const clip of heads) moveHead(clip, moved);
      for (const track of tracks) sortClips(track);
    });
  }
  return editResult(t('Slide'));
});
