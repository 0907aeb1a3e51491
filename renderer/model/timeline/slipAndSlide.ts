import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { followSource } from '../effects/measured';
import { setSourceStart, sourceStart } from '../time/clipSpeed';
import { sortClips } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { inHandleFrames, outHandleFrames } from './handles';
import { linkedGroup } from './links';
import { clipNeighbours } from './lookup';
import { trackEdit } from './plainTracks';
import { keepTransitions } from './transitionUpkeep';
import type { Edge, Way } from './trim';
import { edgeWay, freeWay, moveEdge, touchingEdge, within } from './trim';

/** Shows another part of the source in the same place, and lets linked clips do the same by one common amount. */
export const slipClip = trackEdit(({ sequence }: EditContext, clipId: string, delta: number): EditResult => {
  const clips = linkedGroup(sequence, clipId).map(({ clip }) => clip);
  // A held picture goes along with its sound, and never further than its source.
  const running = clips.map((clip): Clip => ({ ...clip, frameHold: undefined }));
  const slipped = within(delta, running.map((clip) => [-inHandleFrames(clip), outHandleFrames(clip)]));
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
  const ways: Way[] = [];
  /** Those of neighbours that touch. */
  const edges: Edge[] = [];
  for (const { clip, track } of group) {
    const { prev, next } = clipNeighbours(track, clip);
    for (const [side, neighbour] of [['in', prev], ['out', next]] as const) {
      if (neighbour && slides.has(neighbour)) continue;
      const touching = touchingEdge({ clip, track, side });
      if (touching) edges.push(touching);
      else ways.push(freeWay(track, clip, side));
    }
  }
  const moved = within(delta, [...ways, ...edges.map((edge) => edgeWay(edge.clip, edge.side))]);
  if (moved !== 0) {
    const tracks = group.map(({ track }) => track);
    keepTransitions(tracks, () => {
      for (const clip of slides) clip.start += moved;
      for (const { clip, side } of edges) moveEdge(sequence, clip, side, moved);
      for (const track of tracks) sortClips(track);
    });
  }
  return editResult(t('Slide'));
});
