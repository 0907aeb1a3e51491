import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { splitClipAt } from './cutting';
import type { Edge, TrimEdge, TrimKind } from './edges';
import { facingEdge, findEdges, frameOf, isSame, newTo, otherSide, touchingEdge } from './edges';
import { linkedClipsOf, linkPartners } from './links';
import type { PlacedClip } from './lookup';
import { clipEnd, openClips, openTracks, overlap, placedClip } from './lookup';
import { forReading } from './reading';
import { isSoundOf, relinkPieces, takeOf } from './takes';

/** The other shot's sound that begins nearest to where one ends, or ends nearest to where one begins, on any track. */
function soundBeyond({ audioTracks }: Sequence, edge: Edge): Clip | undefined {
  const distance = (clip: Clip) => Math.abs(frameOf({ ...edge, clip, side: otherSide(edge.side) }) - frameOf(edge));
  return forReading(audioTracks).flatMap(({ clips }) => clips).filter(({ linkId }) => linkId && linkId !== edge.clip.linkId)
    .reduce<Clip | undefined>((nearest, clip) => (nearest && distance(nearest) <= distance(clip) ? nearest : clip), undefined);
}

/**
 * Whether edges of linked clips make one cut: no clip of their tracks lies between them, and the sound there changes to that of the next
 * picture. A sound may run on, or change to another, below a cutaway.
 */
export function areOneCut(sequence: Sequence, edge: Edge, other: Edge): boolean {
  const [from, to] = [frameOf(edge), frameOf(other)].sort((a, b) => a - b);
  if (from === to) return true;
  if ([edge, other].some(({ track }) => forReading(track.clips).some((clip) => clip.start >= from! && clipEnd(clip) <= to!))) return false;
  const [picture, sound] = (['video', 'audio'] as const).map((kind) => [edge, other].find(({ track }) => track.kind === kind));
  // Where a cutaway was deleted, the picture is free to fill the hole. Its sound was never parted, and ends at the next one.
  if (picture && sound && !touchingEdge(picture) && touchingEdge(sound)) return false;
  const next = picture && facingEdge(picture)?.clip;
  const heard = next && sound && soundBeyond(sequence, sound);
  return !heard || !overlap(heard, next) || linkPartners(sequence, next).some(({ id }) => id === heard.id);
}

/** Whether edges are those of a picture and its sound, linked or not. */
export const areOfOneTake = (sequence: Sequence, { clip, track }: PlacedClip, other: PlacedClip): boolean =>
  track.kind !== other.track.kind && (track.kind === 'audio' ? isSoundOf(sequence, clip, other.clip) : isSoundOf(sequence, other.clip, clip));

/** Those of edges on the same side at which a shot's sounds begin or end: each may be in several pieces. */
export const outermost = (edges: readonly Edge[]): Edge[] => edges.filter((edge) => edge.track.kind === 'video' || !edges.some(({ track, clip }) =>
  track.id === edge.track.id && (edge.side === 'in' ? clip.start < edge.clip.start : clip.start > edge.clip.start)));

/** The same edges that lie at the same frame, of the picture's sounds or the sound's pictures. */
const takeEndsAt = (sequence: Sequence, edge: Edge): Edge[] =>
  openTracks(sequence).flatMap((track) => {
    const at = forReading(track.clips).findIndex((clip) => frameOf({ ...edge, clip }) === frameOf(edge) && areOfOneTake(sequence, edge, { clip, track }));
    return at < 0 ? [] : { track, clip: track.clips[at]!, side: edge.side };
  });

/**
 * The clip's edge and the same edge of the clips linked to it; of a cut that rolls also those on its other side. Only a ripple, which has
 * to keep all in step, takes along edges that belong to other cuts.
 */
export function linkedEdges(sequence: Sequence, { clipId, side }: TrimEdge, kind: TrimKind = 'ripple'): TrimEdge[] {
  const placed = placedClip(sequence, clipId);
  if (!placed) return [];
  /** The edge itself first. */
  const edgesWith = (edge: Edge) => {
    const ids = new Set([edge.clip, ...linkedClipsOf(sequence, edge.clip)].map(({ id }) => id));
    const ends = outermost(findEdges(sequence, [...ids].map((id) => ({ clipId: id, side: edge.side }))));
    const linked = ends.some((other) => isSame(edge, other)) ? ends.filter((other) => kind === 'ripple' || areOneCut(sequence, edge, other)) : [edge];
    const here = sequence.linkedSelection ? takeEndsAt(sequence, edge) : [];
    return [...linked.filter((other) => !here.some(({ track }) => track.id === other.track.id)), ...here];
  };
  const found = edgesWith({ ...placed, side });
  for (const edge of kind === 'rolling' ? found : []) {
    const touching = touchingEdge(edge);
    // They are read in their turn: behind room tone between two sounds lies the other one.
    if (touching) found.push(...newTo(found, edgesWith(touching)));
  }
  return found.map((edge) => ({ clipId: edge.clip.id, side: edge.side }));
}

/**
 * Before shots lose frames at an edge, with what is said there: cuts sounds that run on below the next one, such as a cutaway. What is heard
 * with that stays with it.
 */
export const partBelowNext = (sequence: Sequence, edges: readonly TrimEdge[]): void => relinkPieces(sequence, () => {
  for (const edge of findEdges(sequence, edges)) {
    if (edge.track.kind !== 'video') continue;
    const take = openClips(sequence, takeOf(sequence, edge.clip.id).map(({ id }) => id));
    const isNext = ({ track, clip: { start } }: PlacedClip) => track.kind === 'video' && (edge.side === 'in' ? start < edge.clip.start : start > edge.clip.start);
    if (!touchingEdge(edge) && !take.some(isNext)) continue;
    for (const { track, clip } of take) {
      if (track.kind === 'audio' && !areOneCut(sequence, edge, { track, clip, side: edge.side })) splitClipAt(track, clip, frameOf(edge));
    }
  }
});
