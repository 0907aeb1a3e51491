import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { keepFades } from '../simple/fades';
import { resizeClip } from '../simple/pieces';
import { filmMovesFrom, moveAlong } from './captionsInStep';
import { carriedGroups } from './carried';
import { shiftTrack, sortClips } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { closingWithShot } from './gaps';
import { headHandle, tailHandle } from './handles';
import { linkedClipsOf, linkPartners } from './links';
import type { PlacedClip } from './lookup';
import { clipEnd, clipNeighbours, openClips, openTracks, overlap, placedClip, syncLockedTracks } from './lookup';
import { trackEdit } from './plainTracks';
import { forReading } from './reading';
import type { RippleFrom } from './ripple';
import { blockingTrack, followingEnds, movingFrom, rippleLimit, withLinked, withSyncLocked } from './ripple';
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

export interface Edge extends PlacedClip {
  side: TrimSide;
}

export const otherSide = (side: TrimSide): TrimSide => (side === 'in' ? 'out' : 'in');

export const frameOf = ({ clip, side }: Edge): number => (side === 'in' ? clip.start : clipEnd(clip));

/** The edge before or behind this one on its track, touching or not. */
function facingEdge({ clip, track, side }: Edge): Edge | undefined {
  const neighbour = clipNeighbours(track, clip)[side === 'in' ? 'prev' : 'next'];
  return neighbour && { clip: neighbour, track, side: otherSide(side) };
}

/** The edge that touches this one: it rolls along. */
export function touchingEdge(edge: Edge): Edge | undefined {
  const facing = facingEdge(edge);
  return facing && frameOf(facing) === frameOf(edge) ? facing : undefined;
}

/** How many frames something can go at least and at most; positive is later. */
export type Way = readonly [least: number, most: number];

/** The part of `delta` that all of them allow, in whole frames. */
export const within = (delta: number, ways: readonly Way[]): number =>
  // Adding 0 turns a negative zero into 0.
  Math.round(Math.max(...ways.map(([least]) => least), Math.min(...ways.map(([, most]) => most), delta))) + 0;

/** How far an edge can go by its clip's source, of which a frame stays. */
const edgeWay = (clip: Clip, side: TrimSide): Way =>
  (side === 'in' ? [-headHandle(clip), clip.duration - 1] : [1 - clip.duration, tailHandle(clip)]);

/** How far it can go before it meets a neighbour. */
function freeWay(track: Track, clip: Clip, side: TrimSide): Way {
  const { prev, next } = clipNeighbours(track, clip);
  return side === 'in' ? [(prev ? clipEnd(prev) : 0) - clip.start, Infinity] : [-Infinity, next ? next.start - clipEnd(clip) : Infinity];
}

const isSame = (edge: Edge | undefined, other: Edge): boolean => edge?.clip.id === other.clip.id && edge.side === other.side;

const newTo = (known: readonly Edge[], edges: readonly Edge[]): Edge[] => edges.filter((edge) => !known.some((other) => isSame(other, edge)));

/** The edges of a rolling trim: each takes along the one that touches it. None where no clips touch. */
function withTouching(edges: readonly Edge[]): Edge[] {
  const touching = edges.flatMap((edge) => touchingEdge(edge) ?? []);
  return touching.length ? [...edges, ...newTo(edges, touching)] : [];
}

/** Whether both ends of the edge's clip are among them: it goes along as a whole, and shows what it showed. */
const goesWhole = (edges: readonly Edge[], { clip, side }: Edge): boolean => edges.some((other) => other.clip.id === clip.id && other.side !== side);

/** The part of `delta` by which edges can move as one, as far as their sources and what stays allow. */
function commonWay(edges: readonly Edge[], delta: number): number {
  const isFree = (edge: Edge) => edges.some((other) => isSame(facingEdge(edge), other));
  const waysOf = (edge: Edge): Way[] => {
    const { clip, track, side } = edge;
    return [...goesWhole(edges, edge) ? [] : [edgeWay(clip, side)], ...isFree(edge) ? [] : [freeWay(track, clip, side)]];
  };
  return edges.length ? within(delta, edges.flatMap(waysOf)) : 0;
}

/** The part of `delta` by which edges can be trimmed together. */
export function commonTrim(edges: readonly Edge[], delta: number, kind: TrimKind): number {
  if (kind === 'ripple') return within(delta, edges.map(({ clip, side }) => edgeWay(clip, side)));
  return commonWay(kind === 'rolling' ? withTouching(edges) : edges, delta);
}

/** The part of `delta` that handles and neighbours allow. */
export const trimLimit = (track: Track, clip: Clip, side: TrimSide, delta: number, kind: TrimKind): number =>
  commonTrim([{ track, clip, side }], delta, kind);

/** Lets a clip begin or end elsewhere. What was animated or measured on its pictures stays with them; fades stay at its ends. */
export function moveEdge(sequence: Sequence, clip: Clip, side: TrimSide, delta: number): void {
  const [start, end] = [clip.start, clipEnd(clip)];
  keepFades(sequence, clip, () => clip);
  clip.effects = deepCopy(clip.effects);
  if (side === 'in') resizeClip(sequence, clip, start + delta, end);
  else resizeClip(sequence, clip, start, end + delta);
}

/** Moves edges by one common amount and leaves what follows in place. Answers how far they went. */
export function trimInPlace(sequence: Sequence, edges: readonly Edge[], delta: number): number {
  const moved = commonWay(edges, delta);
  if (moved === 0) return 0;
  const tracks = [...new Set(edges.map(({ track }) => track))];
  keepTransitions(tracks, () => {
    for (const edge of edges) {
      if (!goesWhole(edges, edge)) moveEdge(sequence, edge.clip, edge.side, moved);
      else if (edge.side === 'in') edge.clip.start += moved;
    }
    for (const track of tracks) sortClips(track);
  });
  return moved;
}

/** How far what follows an edge moves when the edge moves by `delta`, and the reverse. */
const downstream = ({ side }: Edge, delta: number): number => (side === 'out' ? delta : -delta);

/** Whether a hole closes where clips lose their heads: with its head cut off, a clip moves like those after it, and is where it was. */
const closesBehindHead = (edges: readonly Edge[], shift: number): boolean => shift < 0 && edges.every(({ side }) => side === 'in');

/** What follows edges that are trimmed, so that it moves by `shift`. */
function followingEdges(sequence: Sequence, edges: readonly Edge[], shift: number, followers: readonly Track[]): RippleFrom[] {
  if (edges.every(({ side }) => side === 'out')) return followingEnds(sequence, edges, shift, followers);
  const starts = edges.map((edge) => ({ track: edge.track, frame: frameOf(edge), fixed: true }));
  const following: RippleFrom[] = withSyncLocked(sequence, starts, followers);
  if (!closesBehindHead(edges, shift)) return following;
  return following.map(({ track, frame, fixed }) => (
    fixed ? { track, frame, fixed } : { track, frame: closingWithShot(track, [frame, frame - shift]) }
  ));
}

/**
 * Whether a picture and a sound are of one recording and in step. Where only the picture was cut, as by a cutaway, its later piece has
 * a link of its own, and the sound runs on below.
 */
const areOneTake = (one: Clip, other: Clip): boolean =>
  Boolean(one.itemId && one.linkId && other.linkId) && one.itemId === other.itemId && one.speed.rate === other.speed.rate
  && one.speed.reverse === other.speed.reverse && one.inPoint - other.inPoint === Math.round((one.start - other.start) * one.speed.rate);

/** Whether the sound runs on below this piece of its picture, which has a link of its own since that was cut. */
export const runsBelow = (sequence: Sequence, sound: Clip, picture: Clip): boolean =>
  overlap(picture, sound) && areOneTake(picture, sound) && linkPartners(sequence, picture).length === 1;

/** The track with a sound that would stay where a later piece of its picture moves. */
function soundLeftBehind(sequence: Sequence, moving: readonly RippleFrom[]): Track | undefined {
  const first = Math.min(...moving.map(({ frame }) => frame));
  const of = (kind: Track['kind']) => moving.filter(({ track }) => track.kind === kind);
  const staysBelow = (sound: Clip) => of('video').some(({ track, frame }) => (
    forReading(track.clips).some((picture) => picture.start >= frame && runsBelow(sequence, sound, picture))));
  return of('audio').find(({ track, frame }) => (
    forReading(track.clips).some((sound) => sound.start < frame && clipEnd(sound) > first && staysBelow(sound))))?.track;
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
  const moving = withLinked(sequence, followingEdges(sequence, edges, shift, followers)) ?? [];
  const leftBehind = soundLeftBehind(sequence, moving);
  if (leftBehind) return { moved: 0, blockedBy: leftBehind };
  const others = moving.filter(({ track }) => !own.has(track));
  const blockedBy = blockingTrack(others, shift);
  shift = moving.length ? rippleLimit(others, shift) : 0;
  if (shift === 0) return { moved: 0, blockedBy };
  const first = Math.min(...edges.map(frameOf)) - (closesBehindHead(edges, shift) ? shift : 0);
  const next = filmMovesFrom(sequence, [...own], [first + Math.min(edges[0]!.side === 'out' ? -1 : 0, shift), first], movingFrom(moving));
  const trim = () => { for (const edge of edges) moveEdge(sequence, edge.clip, edge.side, downstream(edge, shift)); };
  keepTransitions(moving.map(({ track }) => track), () => {
    if (shift < 0) trim();
    for (const { track, frame } of moving) shiftTrack(track, frame, shift);
    if (shift > 0) trim();
  });
  if (followers.length > 0) moveAlong(sequence, next, shift);
  return { moved: downstream(edges[0]!, shift), blockedBy };
}

/** The edges whose clips are there and not locked. */
export const findEdges = (sequence: Sequence, edges: readonly TrimEdge[]): Edge[] =>
  edges.flatMap(({ clipId, side }) => openClips(sequence, [clipId]).map((placed) => ({ ...placed, side })));

/**
 * Edges that are trimmed as one, one to a track: those of linked clips and, as a ripple, those at the same frame. A ripple
 * begins with the latest. Where a cut rolls, both its sides are one.
 */
export function edgeGroups(edges: readonly Edge[], kind: TrimKind): Edge[][] {
  const groups: Edge[][] = [];
  const isRipple = kind === 'ripple';
  const areFacing = (edge: Edge, other: Edge) => kind === 'rolling' && isSame(facingEdge(edge), other);
  for (const edge of isRipple ? [...edges].sort((a, b) => frameOf(b) - frameOf(a)) : edges) {
    const { linkId } = edge.clip;
    const group = groups.find((others) =>
      (kind === 'rolling' || others.every((other) => other.track.id !== edge.track.id))
      && others.some((other) => (isRipple && frameOf(other) === frameOf(edge)) || (linkId && other.clip.linkId === linkId) || areFacing(edge, other)));
    if (group) group.push(edge);
    else groups.push([edge]);
  }
  return groups;
}

/** Trims edges by one common amount, with a ripple also what follows on other tracks. */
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
  const next = picture && facingEdge(picture)?.clip;
  const heard = next && sound && soundBeyond(sequence, sound);
  return !heard || !overlap(heard, next) || linkPartners(sequence, next).some(({ id }) => id === heard.id);
}

/** The same edges of the other kind that lie at the same frame, of pictures and sounds that are one take with the edge's clip. */
const takeEndsAt = (sequence: Sequence, edge: Edge): Edge[] =>
  openTracks(sequence).filter(({ kind }) => kind !== edge.track.kind).flatMap((track) => {
    const at = forReading(track.clips).findIndex((clip) => frameOf({ ...edge, clip }) === frameOf(edge) && areOneTake(edge.clip, clip));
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
    const linked = findEdges(sequence, [...ids].map((id) => ({ clipId: id, side: edge.side })))
      .filter((other) => kind === 'ripple' || areOneCut(sequence, edge, other));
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

/** Trims edges, those that belong together by one common amount. `labelOf` names the step by whether any moved. */
function trimEdges(
  sequence: Sequence, edges: readonly TrimEdge[], delta: number, kind: TrimKind, labelOf: (hasMoved: boolean) => string, followers?: readonly Track[],
): EditResult {
  const groups = edgeGroups(findEdges(sequence, edges), kind);
  const carried = kind === 'ripple' ? carriedGroups(sequence, groups) : new Set();
  const trim = (group: Edge[]) => trimTogether(sequence, group, delta, carried.has(group) ? 'normal' : kind, followers);
  // What lies over the film gets longer once there is room for it.
  const isLonger = groups.some(([first]) => downstream(first!, delta) > 0);
  const inOrder = groups.toSorted((a, b) => (Number(carried.has(a)) - Number(carried.has(b))) * (isLonger ? 1 : -1));
  const trimmed = inOrder.map(trim);
  const result = editResult(labelOf(trimmed.some(({ moved }) => moved !== 0)));
  const blockedBy = trimmed.find((one) => one.blockedBy)?.blockedBy;
  if (blockedBy) result.warnings = [t('Clips on {name} are in the way. Make room there, or trim with the Selection Tool.', { name: blockedBy.name })];
  return result;
}

function trimAsTool(sequence: Sequence, edges: readonly TrimEdge[], { delta, kind, rippleSyncLocked }: TrimRequest): EditResult {
  const labels: Record<TrimKind, string> = { normal: t('Trim'), ripple: t('Ripple Trim'), rolling: t('Rolling Trim') };
  return trimEdges(sequence, edges, delta, kind, (hasMoved) => labels[hasMoved ? kind : 'normal'], rippleSyncLocked === false ? [] : undefined);
}

/** Trims one edge and leaves the clips linked to it as they are. */
export const trimClip = trackEdit(({ sequence }: EditContext, request: TrimRequest): EditResult =>
  trimAsTool(sequence, [request], request));

/** Trims an edge, and by the same amount those of the clips linked to it. */
export const trimLinkedClips = trackEdit(({ sequence }: EditContext, request: TrimRequest): EditResult =>
  trimAsTool(sequence, linkedEdges(sequence, request, request.kind), request));

/** Trims several edges, those of linked clips by one common amount. What follows them moves once in a ripple. */
export const asymmetricalTrim = trackEdit((
  { sequence }: EditContext,
  edges: readonly TrimEdge[],
  delta: number,
  kind: TrimKind = 'rolling',
): EditResult => trimEdges(sequence, edges, delta, kind, () => t('Asymmetrical Trim')));
