import { t } from '../../../packages/app-core/i18n/translator';
import { grouped } from '../../../src/core/model/grouped';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { shiftTrack } from '../cutting/cutting';
import type { Edge, TrimEdge, TrimKind } from '../cutting/edges';
import { facingEdge, findEdges, frameOf, isSameEdge, moveEdge, trimInPlace, trimLimit, withTouching } from '../cutting/edges';
import { moveAlong } from '../inStep/captionsInStep';
import { carriedGroups } from '../inStep/carried';
import { linkedEdges, outermost, partBelowNext } from '../inStep/linkedEdges';
import { filmMovesFrom } from '../inStep/overFilm';
import type { RippleFrom } from '../inStep/ripple';
import { blockingTrack, followingEnds, inTheWay, movingFrom, rippleEdit, rippleLimit, soundLeftBehind, withLinked, withSyncLocked } from '../inStep/ripple';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import type { FrameRange } from '../timeline/gaps';
import { closingFrom } from '../timeline/gaps';
import { placedClip, syncLockedTracks } from '../timeline/lookup';
import { shotsOf } from '../timeline/shots';
import { keepTransitions } from '../timeline/transitionUpkeep';

export interface TrimRequest extends TrimEdge {
  /** Frames; positive moves the edge later. */
  delta: number;
  kind: TrimKind;
  /** Absent or true: a ripple moves the other sync-locked tracks too. */
  rippleSyncLocked?: boolean;
}

/** How far what follows an edge moves when the edge moves by `delta`, and the reverse. */
const downstream = ({ side }: Edge, delta: number): number => (side === 'out' ? delta : -delta);

/** Whether a hole closes where clips lose their heads: with its head cut off, a clip moves like those after it, and is where it was. */
const closesBehindHead = (edges: readonly Edge[], shift: number): boolean => shift < 0 && edges.every(({ side }) => side === 'in');

/** The clips behind trimmed edges, which move by `shift`. */
function followingEdges(sequence: Sequence, edges: readonly Edge[], shift: number, followers: readonly Track[]): RippleFrom[] {
  if (edges.every(({ side }) => side === 'out')) return followingEnds(sequence, edges, shift, followers);
  const starts = edges.map((edge) => ({ track: edge.track, frame: frameOf(edge), fixed: true }));
  const following: RippleFrom[] = withSyncLocked(sequence, starts, followers);
  if (!closesBehindHead(edges, shift)) return following;
  return following.map(({ track, frame, fixed }) => (
    fixed ? { track, frame, fixed } : { track, frame: closingFrom(track, [frame, frame - shift]) }
  ));
}

/** How far a trim went. */
interface Trimmed {
  /** Frames of the first edge. */
  moved: number;
  /** The track whose clips let what follows go no further. */
  blockedBy?: Track;
}

/**
 * Trims edges of different tracks by one common amount, so that what follows moves by the same on all of them and,
 * once, on the other tracks given.
 */
function trimWithRipple(sequence: Sequence, edges: readonly Edge[], delta: number, followers: readonly Track[]): Trimmed {
  let shift = downstream(edges[0]!, delta);
  for (const edge of edges) {
    shift = downstream(edge, trimLimit(edge.track, edge.clip, edge.side, downstream(edge, shift), 'ripple'));
  }
  const own = new Set(edges.map(({ track }) => track));
  const following = followingEdges(sequence, edges, shift, followers);
  const moving = withLinked(sequence, following);
  if (!moving) return { moved: 0, blockedBy: soundLeftBehind(sequence, following) ?? edges[0]!.track };
  const others = moving.filter(({ track }) => !own.has(track));
  const blockedBy = blockingTrack(sequence, others, shift);
  shift = moving.length ? rippleLimit(sequence, others, shift) : 0;
  if (shift === 0) return { moved: 0, blockedBy };
  const first = Math.min(...edges.map(frameOf));
  const range: FrameRange = edges[0]!.side === 'out' ? [first + Math.min(-1, shift), first] : [first, closesBehindHead(edges, shift) ? first - shift : first];
  const next = filmMovesFrom(sequence, { range, tracks: [...own] }, movingFrom(moving));
  const trim = () => { for (const edge of edges) moveEdge(sequence, edge.clip, edge.side, downstream(edge, shift)); };
  keepTransitions(moving.map(({ track }) => track), () => {
    if (shift < 0) trim();
    for (const { track, frame } of moving) shiftTrack(track, frame, shift);
    if (shift > 0) trim();
  });
  if (followers.length > 0) moveAlong(sequence, next, shift);
  return { moved: downstream(edges[0]!, shift), blockedBy };
}

/**
 * Edges that are trimmed as one, one to a track: those of linked clips and, as a ripple, those at the same frame. A ripple
 * begins with the latest. Where a cut rolls, both its sides are one.
 */
export function edgeGroups(sequence: Sequence, edges: readonly Edge[], kind: TrimKind): Edge[][] {
  const groups: Edge[][] = [];
  const isRipple = kind === 'ripple';
  const shotOf = shotsOf(sequence);
  const areFacing = (edge: Edge, other: Edge) => kind === 'rolling' && isSameEdge(facingEdge(edge), other);
  const isOneEnd = (edge: Edge, other: Edge) => isRipple && frameOf(other) === frameOf(edge);
  for (const edge of edges) {
    const group = groups.find((others) =>
      (kind === 'rolling' || others.every((other) => other.track.id !== edge.track.id))
      && others.some((other) => isOneEnd(edge, other) || shotOf(other.clip) === shotOf(edge.clip) || areFacing(edge, other)));
    if (group) group.push(edge);
    else groups.push([edge]);
  }
  const latest = (group: readonly Edge[]) => Math.max(...group.map(frameOf));
  return isRipple ? groups.sort((a, b) => latest(b) - latest(a)) : groups;
}

/** Trims edges by one common amount. A ripple moves the clips behind them, also on other tracks. */
function trimTogether(
  sequence: Sequence,
  edges: readonly Edge[],
  delta: number,
  kind: TrimKind,
  followers: readonly Track[] = syncLockedTracks(sequence),
): Trimmed {
  if (kind === 'ripple') return trimWithRipple(sequence, edges, delta, followers);
  return { moved: trimInPlace(sequence, kind === 'rolling' ? withTouching(edges) : edges, delta) };
}

/**
 * Edges without those inside a sound that is in several pieces, where its picture is chosen, too, be it on a locked track. Who selects a shot
 * has selected them all, and a hole would open at each.
 */
function endsOfShots(sequence: Sequence, edges: readonly TrimEdge[]): Edge[] {
  const shotOf = shotsOf(sequence);
  const placed = edges.flatMap(({ clipId, side }) => [placedClip(sequence, clipId)].flatMap((found) => (found ? { ...found, side } : [])));
  const shots = (['in', 'out'] as const).flatMap((side) => [...grouped(placed.filter((edge) => edge.side === side), ({ clip }) => shotOf(clip)).values()]);
  const ends = new Set(shots.flatMap((shot) => (shot.some(({ track }) => track.kind === 'video') ? outermost(shot) : shot)));
  return placed.filter((edge) => ends.has(edge) && !edge.track.locked);
}

/** Trims edges, those that belong together by one common amount. `labelOf` names the step by whether any moved. */
function trimEdges(
  sequence: Sequence, edges: readonly Edge[], delta: number, kind: TrimKind, labelOf: (hasMoved: boolean) => string, followers?: readonly Track[],
): EditResult {
  const groups = edgeGroups(sequence, edges, kind);
  const carried = kind === 'ripple' ? carriedGroups(sequence, groups) : new Set();
  const trim = (group: Edge[]) => trimTogether(sequence, group, delta, carried.has(group) ? 'normal' : kind, followers);
  // What lies over the film gets longer once there is room for it.
  const isLonger = groups.some(([first]) => downstream(first!, delta) > 0);
  const inOrder = groups.toSorted((a, b) => (Number(carried.has(a)) - Number(carried.has(b))) * (isLonger ? 1 : -1));
  const trimmed = inOrder.map(trim);
  const result = editResult(labelOf(trimmed.some(({ moved }) => moved !== 0)));
  const blockedBy = trimmed.find((one) => one.blockedBy)?.blockedBy;
  if (blockedBy) result.warnings = [inTheWay(blockedBy)];
  return result;
}

function trimAsTool(sequence: Sequence, edges: readonly TrimEdge[], { delta, kind, rippleSyncLocked }: TrimRequest): EditResult {
  const labels: Record<TrimKind, string> = { normal: t('Trim'), ripple: t('Ripple Trim'), rolling: t('Rolling Trim') };
  return trimEdges(sequence, findEdges(sequence, edges), delta, kind, (hasMoved) => labels[hasMoved ? kind : 'normal'], rippleSyncLocked === false ? [] : undefined);
}

/** Trims one edge and leaves the clips linked to it as they are. */
export const trimClip = rippleEdit(({ sequence }: EditContext, request: TrimRequest): EditResult =>
  trimAsTool(sequence, [request], request));

/** Trims an edge, and by the same amount those of the clips linked to it. */
export const trimLinkedClips = rippleEdit(({ sequence }: EditContext, request: TrimRequest): EditResult => {
  const isShorter = (request.side === 'in') === (request.delta > 0);
  if (request.kind === 'ripple' && isShorter) partBelowNext(sequence, [request]);
  return trimAsTool(sequence, linkedEdges(sequence, request, request.kind), request);
});

/** Trims several edges, those of linked clips by one common amount. What follows them moves once in a ripple. */
export const asymmetricalTrim = rippleEdit((
  { sequence }: EditContext,
  edges: readonly TrimEdge[],
  delta: number,
  kind: TrimKind = 'rolling',
): EditResult => trimEdges(sequence, endsOfShots(sequence, edges), delta, kind, () => t('Asymmetrical Trim')));
