import { t } from '../../../packages/app-core/i18n/translator';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { linkPartners } from './links';
import { clipAt, clipEnd, editedTracks, findClip, nearestEditPoint, placedClip } from './lookup';
import { trackEdit } from './plainTracks';
import { clipsAtCut } from './transitions';
import { touchingNeighbour, trimClip } from './trim';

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

/** Ripple trims the clip under the playhead to it, on each named or targeted track alone. */
export const trimEditToPlayhead = trackEdit((
  context: EditContext,
  which: 'next' | 'previous',
  trackIds?: readonly string[],
): EditResult => {
  const { playhead } = context.sequence;
  for (const track of editedTracks(context.sequence, trackIds)) {
    const clip = clipAt(track, playhead);
    if (!clip) continue;
    const [side, delta] = which === 'previous'
      ? ['in', playhead - clip.start] as const
      : ['out', playhead - clipEnd(clip)] as const;
    trimClip(context, { clipId: clip.id, side, delta, kind: 'ripple', rippleSyncLocked: false });
  }
  return editResult(which === 'next' ? t('Trim Next Edit to Playhead') : t('Trim Previous Edit to Playhead'));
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
