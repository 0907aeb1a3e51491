import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { shiftTrack, sortClips, trimTo } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { NO_LIMIT } from './gaps';
import { headHandle, tailHandle } from './handles';
import { linkedClipsOf } from './links';
import type { PlacedClip } from './lookup';
import { clipEnd, clipNeighbours, placedClip, syncLockedTracks } from './lookup';
import { trackEdit } from './plainTracks';
import { rippleTracks } from './ripple';
import { keepTransitions } from './transitionUpkeep';

export type TrimSide = 'in' | 'out';

/** Normal moves one edge, ripple all that follows too, rolling the neighbour's touching edge with it. */
export type TrimKind = 'normal' | 'ripple' | 'rolling';

export interface TrimEdge {
  clipId: string;
  /** The head or the tail. */
  side: TrimSide;
}

export interface TrimRequest extends TrimEdge {
  /** Frames; positive moves the edge later. */
  delta: number;
  kind: TrimKind;
  /** Absent or true: a ripple moves the other sync-locked tracks too. */
  rippleSyncLocked?: boolean;
}

/** The neighbour that touches the clip on one side: the one whose edge rolls along. */
export function touchingNeighbour(track: Track, clip: Clip, side: TrimSide): Clip | undefined {
  const { prev, next } = clipNeighbours(track, clip);
  if (side === 'in') return prev && clipEnd(prev) === clip.start ? prev : undefined;
  return next?.start === clipEnd(clip) ? next : undefined;
}

/** The part of `delta` that handles and neighbours allow. */
export function trimLimit(track: Track, clip: Clip, side: TrimSide, delta: number, kind: TrimKind): number {
  const { prev, next } = clipNeighbours(track, clip);
  const rolled = touchingNeighbour(track, clip, side);
  if (kind === 'rolling' && !rolled) return 0;
  const lower: number[] = [-NO_LIMIT];
  const upper: number[] = [NO_LIMIT];
  if (side === 'in') {
    upper.push(clip.duration - 1);
    lower.push(-headHandle(clip));
    if (kind !== 'ripple') lower.push(-clip.start);
    if (kind === 'normal') lower.push((prev ? clipEnd(prev) : 0) - clip.start);
    if (kind === 'rolling') {
      upper.push(tailHandle(rolled!));
      lower.push(1 - rolled!.duration);
    }
  } else {
    upper.push(tailHandle(clip));
    lower.push(1 - clip.duration);
    if (kind === 'normal' && next) upper.push(next.start - clipEnd(clip));
    if (kind === 'rolling') {
      upper.push(rolled!.duration - 1);
      lower.push(-headHandle(rolled!), -rolled!.start);
    }
  }
  // Adding 0 turns a negative zero into 0.
  return Math.round(Math.max(...lower, Math.min(...upper, delta))) + 0;
}

export const moveHead = (clip: Clip, delta: number): void => trimTo(clip, clip.start + delta, clipEnd(clip));
export const moveTail = (clip: Clip, delta: number): void => trimTo(clip, clip.start, clipEnd(clip) + delta);

interface Edge extends PlacedClip {
  side: TrimSide;
}

const frameOf = ({ clip, side }: Edge): number => (side === 'in' ? clip.start : clipEnd(clip));

/** Trims one edge and leaves what follows in place. Answers how far it went. */
function trimInPlace({ clip, track, side }: Edge, delta: number, kind: TrimKind): number {
  const moved = trimLimit(track, clip, side, delta, kind);
  if (moved === 0) return 0;
  const rolled = kind === 'rolling' ? touchingNeighbour(track, clip, side) : undefined;
  keepTransitions([track], () => {
    if (side === 'in') {
      moveHead(clip, moved);
      if (rolled) moveTail(rolled, moved);
    } else {
      moveTail(clip, moved);
      if (rolled) moveHead(rolled, moved);
    }
    sortClips(track);
  });
  return moved;
}

/** How far what follows an edge moves when the edge moves by `delta`, and the reverse. */
const downstream = ({ side }: Edge, delta: number): number => (side === 'out' ? delta : -delta);

/**
 * Trims edges of different tracks by one common amount, so that what follows moves by the same on all of them and,
 * once, on the other tracks given. Answers how far the first edge went.
 */
function trimWithRipple(edges: readonly Edge[], delta: number, followers: readonly Track[]): number {
  let shift = downstream(edges[0]!, delta);
  for (const edge of edges) {
    shift = downstream(edge, trimLimit(edge.track, edge.clip, edge.side, downstream(edge, shift), 'ripple'));
  }
  const from = Math.min(...edges.map(frameOf));
  keepTransitions([...followers, ...edges.map(({ track }) => track)], () => {
    shift = rippleTracks(followers.map((track) => ({ track, frame: from })), shift);
    if (shift === 0) return;
    for (const { clip, track, side } of edges) {
      shiftTrack(track, clipEnd(clip), shift);
      if (side === 'out') {
        moveTail(clip, shift);
      } else {
        const { start } = clip;
        moveHead(clip, -shift);
        clip.start = start;
      }
    }
  });
  return downstream(edges[0]!, shift);
}

/** The edges whose clips are there and not locked. */
function findEdges(sequence: Sequence, edges: readonly TrimEdge[]): Edge[] {
  return edges.flatMap(({ clipId, side }) => {
    const placed = placedClip(sequence, clipId);
    return placed && !placed.track.locked ? { ...placed, side } : [];
  });
}

/** Edges that ripple as one: at the same frame or of linked clips, one to a track. The latest come first. */
function rippleGroups(edges: readonly Edge[]): Edge[][] {
  const groups: Edge[][] = [];
  for (const edge of [...edges].sort((a, b) => frameOf(b) - frameOf(a))) {
    const { linkId } = edge.clip;
    const group = groups.find((others) =>
      others.every((other) => other.track.id !== edge.track.id)
      && others.some((other) => frameOf(other) === frameOf(edge) || (linkId && other.clip.linkId === linkId)));
    if (group) group.push(edge);
    else groups.push([edge]);
  }
  return groups;
}

const trimLabels = (): Record<TrimKind, string> =>
  ({ normal: t('Trim'), ripple: t('Ripple Trim'), rolling: t('Rolling Trim') });

/** Trims one edge. To keep linked clips in step, pass their edges together to {@link asymmetricalTrim}. */
export const trimClip = trackEdit(({ sequence }: EditContext, request: TrimRequest): EditResult => {
  const { delta, kind, rippleSyncLocked = true } = request;
  const [edge] = findEdges(sequence, [request]);
  if (!edge) return editResult(t('Trim'));
  const others = rippleSyncLocked ? syncLockedTracks(sequence).filter((track) => track.id !== edge.track.id) : [];
  const moved = kind === 'ripple' ? trimWithRipple([edge], delta, others) : trimInPlace(edge, delta, kind);
  return editResult(moved === 0 ? t('Trim') : trimLabels()[kind]);
});

/** The clip's edge and the same edge of the clips linked to it. */
export function linkedEdges(sequence: Sequence, { clipId, side }: TrimEdge): TrimEdge[] {
  const placed = placedClip(sequence, clipId);
  return placed ? linkedClipsOf(sequence, placed.clip).map((clip) => ({ clipId: clip.id, side })) : [];
}

/**
 * Trims several edges by the same amount. A ripple moves what follows each of them once: on the tracks of edges that
 * belong together and on the other sync-locked tracks.
 */
export const asymmetricalTrim = trackEdit((
  { sequence }: EditContext,
  edges: readonly TrimEdge[],
  delta: number,
  kind: TrimKind = 'rolling',
): EditResult => {
  const found = findEdges(sequence, edges);
  if (kind === 'ripple') {
    for (const group of rippleGroups(found)) {
      const own = new Set(group.map(({ track }) => track.id));
      trimWithRipple(group, delta, syncLockedTracks(sequence).filter((track) => !own.has(track.id)));
    }
  } else {
    for (const edge of found) trimInPlace(edge, delta, kind);
  }
  return editResult(t('Asymmetrical Trim'));
});
