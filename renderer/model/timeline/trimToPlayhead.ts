import { t } from '../../../packages/app-core/i18n/translator';
import { sortClips, takeClip } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { linkedClipsOf, linkPartners } from './links';
import { clipAt, editedTracks, findClip, nearestEditPoint, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { clipsAtCut } from './transitions';
import { reconcileTransitions } from './transitionUpkeep';
import { edgeGroups, findEdges, frameOf, touchingNeighbour, trimClip, trimLimit, trimTogether } from './trim';

/** Moves each track's nearest edit point to the playhead, on the named or the targeted tracks. */
export const extendEditToPlayhead = trackEdit((context: EditContext, trackIds?: readonly string[]): EditResult => {
  const { playhead } = context.sequence;
  for (const track of editedTracks(context.sequence, trackIds)) {
    const point = nearestEditPoint(track, playhead);
    if (point === undefined || point === playhead) continue;
    const { outgoing, incoming } = clipsAtCut(track, point);
    const delta = playhead - point;
    if (outgoing) trimClip(context, { clipId: outgoing.id, side: 'out', delta, kind: incoming ? 'rolling' : 'normal' });
    else if (incoming) trimClip(context, { clipId: incoming.id, side: 'in', delta, kind: 'normal' });
  }
  return editResult(t('Extend Selected Edit to Playhead'));
});

/**
 * Ripple trims the clips under the playhead to it, on the named or the targeted tracks. Linked clips lose as much as the
 * first of them: one that has no more goes. Other tracks follow only with what is linked to the clips that move.
 */
export const trimEditToPlayhead = trackEdit((
  context: EditContext,
  which: 'next' | 'previous',
  trackIds?: readonly string[],
): EditResult => {
  const { sequence } = context;
  const result = editResult(which === 'next' ? t('Trim Next Edit to Playhead') : t('Trim Previous Edit to Playhead'));
  const side = which === 'next' ? 'out' : 'in';
  const clips = editedTracks(sequence, trackIds).flatMap((track) => clipAt(track, sequence.playhead) ?? []);
  const ids = new Set([...clips, ...clips.flatMap((clip) => linkedClipsOf(sequence, clip))].map((clip) => clip.id));
  const edges = findEdges(sequence, [...ids].map((clipId) => ({ clipId, side })));
  const trims = edgeGroups(edges, 'ripple').flatMap((group) => {
    const first = edges.find((edge) => group.includes(edge) && clips.includes(edge.clip));
    return first ? { group, delta: trimLimit(first.track, first.clip, side, sequence.playhead - frameOf(first), 'ripple') } : [];
  });
  for (const { group, delta } of trims) {
    const gone = group.filter(({ clip }) => clip.duration <= Math.abs(delta));
    for (const { clip, track } of gone) takeClip(track, clip.id);
    const moved = trimTogether(sequence, group.filter((edge) => !gone.includes(edge)), delta, 'ripple', []);
    if (moved !== 0) result.removed.push(...gone.map(({ clip }) => clip));
    for (const { clip, track } of gone) {
      if (moved === 0) track.clips.push(clip);
      sortClips(track);
      reconcileTransitions(track);
    }
  }
  return result;
});

/** Lets the clip's linked partners begin earlier or end later than it does. Touching neighbours give the frames. */
export const makeSplitEdit = trackEdit((
  context: EditContext,
  clipId: string,
  cut: 'j-cut' | 'l-cut',
  offset: number,
): EditResult => {
  const { sequence } = context;
  const clip = findClip(sequence, clipId);
  if (!clip) return editResult(t('Split Edit'));
  const [side, delta] = cut === 'j-cut' ? ['in', -offset] as const : ['out', offset] as const;
  for (const { id } of linkPartners(sequence, clip).filter((partner) => partner.id !== clipId)) {
    const { clip: partner, track } = placedClip(sequence, id)!;
    const kind = touchingNeighbour(track, partner, side) ? 'rolling' : 'normal';
    trimClip(context, { clipId: id, side, delta, kind });
  }
  return editResult(cut === 'j-cut' ? t('J Cut') : t('L Cut'));
});
