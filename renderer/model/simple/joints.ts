import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { sortTransitions } from '../timeline/cutting';
import { allTracks } from '../timeline/lookup';
import { roomForTransition, shareBeforeCut, transitionStart } from '../timeline/transitions';
import { cutsOf } from '../timeline/transitionUpkeep';
import type { Place } from './places';
import { placeEnd } from './places';

/** The clip by which a transition finds its cut: the one before it or, where a lone clip comes in, that one. */
interface Joint {
  outgoing?: string;
  incoming?: string;
  /** It has a single clip, beside a gap. */
  isLone: boolean;
}

/** The joints of a sequence by the transitions' ids. */
export type Joints = ReadonlyMap<string, Joint>;

/** Notes what every transition joins, before an edit moves clips. Takes the sequence as it reads. */
export function jointsOf(sequence: Sequence): Joints {
  const joints = new Map<string, Joint>();
  for (const track of allTracks(sequence)) {
    const { transitions } = track;
    if (!transitions.length) continue;
    const clipsAt = cutsOf(track);
    for (const { id, cutAt, side, movriOut } of transitions) {
      // The cut tells more than what is stored: the other editor may have split the clip, or taken one of the two out.
      const { outgoing, incoming } = clipsAt(cutAt);
      if (incoming && !outgoing) joints.set(id, { incoming: incoming.id, isLone: true });
      else joints.set(id, { outgoing: outgoing?.id ?? movriOut, isLone: outgoing ? !incoming : side !== 'both' });
    }
  }
  return joints;
}

/** Lets what joined a clip to the next one join another one to that, which has come between them. */
export function handOn(joints: Joints, from: string, to: string): void {
  for (const joint of joints.values()) if (joint.outgoing === from) joint.outgoing = to;
}

/** Centred ones stay within half of the shorter clip on either side, so that those at its two cuts don't meet. */
function roomAtJoint(transition: Transition, outgoing?: Clip, incoming?: Clip): number {
  if (!outgoing || !incoming || transition.alignment !== 'center-at-cut') {
    return roomForTransition({ outgoing, incoming }, transition.alignment);
  }
  return Math.max(2, Math.min(outgoing.duration, incoming.duration));
}

/** Where a joint is now, and what it joins there. */
interface Cut {
  cutAt: number;
  outgoing?: Clip;
  incoming?: Clip;
}

/** Finds the cut of a joint, unless its clip is gone, or meets no other any more. `indexes` says where each clip is among the places. */
function cutOf({ outgoing: left = '', incoming: right = '', isLone }: Joint, places: readonly Place[], indexes: ReadonlyMap<string, number>): Cut | undefined {
  const at = indexes.get(left) ?? -1;
  const outgoing = places[at];
  const next = places[outgoing ? at + 1 : indexes.get(right) ?? -1];
  const cutAt = outgoing ? placeEnd(outgoing) : next?.start;
  const incoming = next?.start === cutAt ? next : undefined;
  return cutAt === undefined || (!isLone && !incoming) ? undefined : { cutAt, outgoing: outgoing?.clip, incoming: incoming?.clip };
}

/** The transition at a cut, as long as it was made. Where short clips leave it less, that length is noted for when they get longer. */
function fitted({ movriShortened, ...transition }: Transition, { cutAt, outgoing, incoming }: Cut): Transition {
  const full = movriShortened?.to === transition.duration ? movriShortened.from : transition.duration;
  const duration = Math.min(full, roomAtJoint(transition, outgoing, incoming));
  const start = outgoing && incoming
    ? Math.max(0, transitionStart(cutAt, duration, transition.alignment, shareBeforeCut(transition)))
    : cutAt - (outgoing ? duration : 0);
  return {
    ...transition, start, cutAt, duration,
    ...duration < full && { movriShortened: { from: full, to: duration } },
    ...transition.movriOut && outgoing && { movriOut: outgoing.id },
  };
}

/**
 * Puts a track's transitions back to the end of the clip before their cut, as long as they fit. One whose clip is gone, or
 * meets no other clip any more, goes. `now` are the transitions as they read, `places` where the track's clips are.
 * Answers whether anything changed.
 */
export function restoreJoints(track: Track, now: readonly Transition[], places: readonly Place[], joints: Joints): boolean {
  const indexes = new Map(places.map(({ clip }, i) => [clip.id, i]));
  const kept = new Map<number, string>();
  let moved = false;
  for (const [at, transition] of now.entries()) {
    const cut = cutOf(joints.get(transition.id) ?? { isLone: false }, places, indexes);
    if (!cut) continue;
    kept.set(cut.cutAt, transition.id);
    const there = fitted(transition, cut);
    if ((['start', 'duration', 'cutAt', 'movriOut'] as const).every((key) => there[key] === transition[key])) continue;
    track.transitions[at] = there;
    moved = true;
  }
  const isComplete = kept.size === now.length;
  if (!isComplete) {
    const ids = new Set(kept.values());
    track.transitions = track.transitions.filter(({ id }) => ids.has(id));
  }
  if (moved) sortTransitions(track);
  return moved || !isComplete;
}
