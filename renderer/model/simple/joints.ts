import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { sortTransitions } from '../timeline/cutting';
import { allTracks, clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { roomForTransition, transitionStart } from '../timeline/transitions';

/** Which clips a transition joins. One at a lone edge has a single clip. */
interface Joint {
  outgoing?: string;
  incoming?: string;
}

/** The joints of a sequence by the transitions' ids. */
export type Joints = ReadonlyMap<string, Joint>;

/** Notes what every transition joins, before an edit moves clips. */
export function jointsOf(sequence: Sequence): Joints {
  const joints = new Map<string, Joint>();
  for (const track of allTracks(sequence)) {
    const transitions = forReading(track.transitions);
    if (!transitions.length) continue;
    const clips = forReading(track.clips);
    const ending = new Map(clips.map((clip) => [clipEnd(clip), clip.id]));
    const starting = new Map(clips.map((clip) => [clip.start, clip.id]));
    const ids = new Set(clips.map((clip) => clip.id));
    for (const { id, cutAt, side, movriOut } of transitions) {
      // The cut tells more than the stored clip, which another editor may have split.
      const outgoing = ending.get(cutAt) ?? (movriOut && ids.has(movriOut) ? movriOut : undefined);
      joints.set(id, side === 'incoming' ? { incoming: starting.get(cutAt) } : { outgoing });
    }
  }
  return joints;
}

/** Centred ones stay within half of the shorter clip on either side, so that those at its two cuts don't meet. */
function roomAt(transition: Transition, outgoing?: Clip, incoming?: Clip): number {
  if (!outgoing || !incoming || transition.alignment !== 'center-at-cut') {
    return roomForTransition({ outgoing, incoming }, transition.alignment);
  }
  return Math.max(2, Math.min(outgoing.duration, incoming.duration));
}

/** Where a transition lies at its cut, shortened to fit. */
function placeAt(transition: Transition, cutAt: number, outgoing?: Clip, incoming?: Clip): Partial<Transition> {
  const { alignment } = transition;
  const duration = Math.min(transition.duration, roomAt(transition, outgoing, incoming));
  const before = (transition.cutAt - transition.start) / transition.duration;
  const place = { start: Math.max(0, transitionStart(cutAt, duration, alignment, before)), duration, cutAt };
  return outgoing && transition.movriOut ? { ...place, movriOut: outgoing.id } : place;
}

/**
 * Puts the track's transitions back to the end of the clip before their cut. One whose clip is gone, or meets no other
 * clip any more, goes.
 */
export function restoreJoints(track: Track, joints: Joints): void {
  const transitions = forReading(track.transitions);
  if (!transitions.length) return;
  const clips = forReading(track.clips);
  const byId = new Map(clips.map((clip) => [clip.id, clip]));
  const byStart = new Map(clips.map((clip) => [clip.start, clip]));
  const atCuts = new Map<number, string>();
  for (const [at, transition] of transitions.entries()) {
    const joint = joints.get(transition.id) ?? {};
    const outgoing = byId.get(joint.outgoing ?? '');
    const incoming = outgoing ? byStart.get(clipEnd(outgoing)) : byId.get(joint.incoming ?? '');
    const cutAt = outgoing ? clipEnd(outgoing) : incoming?.start;
    if (cutAt === undefined || (transition.side === 'both' && !incoming)) continue;
    atCuts.set(cutAt, transition.id);
    const place = placeAt(transition, cutAt, outgoing, incoming);
    const moved = (Object.keys(place) as (keyof Transition)[]).some((key) => place[key] !== transition[key]);
    if (moved) Object.assign(track.transitions[at]!, place);
  }
  const kept = new Set(atCuts.values());
  if (kept.size < transitions.length) track.transitions = track.transitions.filter(({ id }) => kept.has(id));
  sortTransitions(track);
}
