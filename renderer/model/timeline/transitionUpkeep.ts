import type { Clip } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { clipEnd } from './lookup';
import { forReading } from './reading';
import type { CutClips } from './transitions';
import { roomForTransition, settleTransitions, startInside } from './transitions';

/** Answers the clips at any cut of the track, looked up once. Only for reading. */
export function cutsOf(track: Track): (frame: number) => CutClips {
  const ending = new Map<number, Clip>();
  const starting = new Map<number, Clip>();
  for (const clip of forReading(track.clips)) {
    if (!ending.has(clipEnd(clip))) ending.set(clipEnd(clip), clip);
    if (!starting.has(clip.start)) starting.set(clip.start, clip);
  }
  return (frame) => ({ outgoing: ending.get(frame), incoming: starting.get(frame) });
}

/** The ids of the clips that a transition joins. */
export interface Joint {
  outgoing?: string;
  incoming?: string;
}

/** By the transitions' ids. */
export type Joints = Map<string, Joint>;

/** Notes what the transitions of a track join, before an edit moves clips. */
export function jointsOf(track: Track): Joints {
  const clipsAt = cutsOf(track);
  return new Map(forReading(track.transitions).map(({ id, cutAt, movriOut }) => {
    const { outgoing, incoming } = clipsAt(cutAt);
    // Where neither is there any more, the transition may still name the first.
    return [id, { outgoing: outgoing?.id ?? (incoming ? undefined : movriOut), incoming: incoming?.id }];
  }));
}

/** Takes transitions along whose clips moved their cut. It stays where one of the clips, or a piece of one, stayed. `known`: the clips before. */
function followCuts(track: Track, joints: Joints, known: ReadonlySet<string>): void {
  const clips = new Map(forReading(track.clips).map((clip) => [clip.id, clip]));
  const clipsAt = cutsOf(track);
  for (const transition of track.transitions) {
    const { outgoing = '', incoming = '' } = joints.get(transition.id) ?? {};
    const edges = [clips.get(incoming)?.start, clips.has(outgoing) ? clipEnd(clips.get(outgoing)!) : undefined]
      .filter((edge) => edge !== undefined);
    const cut = edges[0];
    const piece = clipsAt(transition.cutAt).outgoing;
    if (cut === undefined || edges.includes(transition.cutAt) || (piece && !known.has(piece.id))) continue;
    transition.start += cut - transition.cutAt;
    transition.cutAt = cut;
  }
}

/**
 * Runs an edit that moves clips or their edges on the tracks. The transitions there go along with their cuts, and are
 * fitted to their clips afterwards.
 */
export function keepTransitions<T>(tracks: readonly Track[], edit: () => T): T {
  const joined = tracks.filter((track) => track.transitions.length > 0);
  const before = joined.map((track) => ({ joints: jointsOf(track), known: new Set(forReading(track.clips).map(({ id }) => id)) }));
  const result = edit();
  for (const [i, track] of joined.entries()) followCuts(track, before[i]!.joints, before[i]!.known);
  for (const track of tracks) reconcileTransitions(track);
  return result;
}

/** Whether another transition of the same cut lies over it, as once the clip between two of them has gone: only the first is seen. */
const isHidden = ({ cutAt, start, duration }: Transition, others: readonly Transition[]): boolean =>
  others.some((other) => other.cutAt === cutAt && other.start < start + duration && start < other.start + other.duration);

/**
 * Drops the transitions whose cut is gone or has another one, and keeps the others touching their cut and inside their
 * clips: shortened to the room there, and moved only as far as needed.
 */
export function reconcileTransitions(track: Track): void {
  if (!track.transitions.length) return;
  const clipsAt = cutsOf(track);
  const kept: Transition[] = [];
  for (const transition of track.transitions) {
    const { cutAt, alignment } = transition;
    const clips = clipsAt(cutAt);
    const duration = Math.min(transition.duration, roomForTransition(clips, alignment));
    if (duration <= 0) continue;
    const start = startInside(clips, cutAt, duration, transition.start);
    if (duration !== transition.duration || start !== transition.start) Object.assign(transition, { duration, start });
    if (!isHidden(transition, kept)) kept.push(transition);
  }
  if (kept.length < track.transitions.length) track.transitions = kept;
  settleTransitions(track);
}
