import type { Clip } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { sortTransitions } from './cutting';
import { clipEnd } from './lookup';
import { forReading } from './reading';
import type { CutClips } from './transitions';
import { roomForTransition } from './transitions';

/** Answers the clips at any cut of the track, looked up once. Only for reading. */
function cutsOf(track: Track): (frame: number) => CutClips {
  const ending = new Map<number, Clip>();
  const starting = new Map<number, Clip>();
  for (const clip of forReading(track.clips)) {
    if (!ending.has(clipEnd(clip))) ending.set(clipEnd(clip), clip);
    if (!starting.has(clip.start)) starting.set(clip.start, clip);
  }
  return (frame) => ({ outgoing: ending.get(frame), incoming: starting.get(frame) });
}

/**
 * Runs an edit that moves clips or their edges on the track, and takes the transitions along whose cut it moved. A cut
 * stays where one of its clips stayed.
 */
export function carryTransitions<T>(track: Track, edit: () => T): T {
  if (!track.transitions.length) return edit();
  const clipsAt = cutsOf(track);
  const before = new Map(forReading(track.transitions).map(({ id, cutAt }) => [id, clipsAt(cutAt)]));
  const result = edit();

  const clips = new Map(forReading(track.clips).map((clip) => [clip.id, clip]));
  for (const transition of track.transitions) {
    const { outgoing, incoming } = before.get(transition.id) ?? {};
    const out = outgoing && clips.get(outgoing.id);
    const into = incoming && clips.get(incoming.id);
    const edges = [...into ? [into.start] : [], ...out ? [clipEnd(out)] : []];
    const cut = edges[0];
    if (cut === undefined || edges.includes(transition.cutAt)) continue;
    transition.start += cut - transition.cutAt;
    transition.cutAt = cut;
  }
  sortTransitions(track);
  return result;
}

/**
 * Drops the transitions whose cut is gone, and keeps the others touching their cut and inside their clips: shortened
 * to the room there, and moved only as far as needed.
 */
export function reconcileTransitions(track: Track): void {
  if (!track.transitions.length) return;
  const clipsAt = cutsOf(track);
  track.transitions = track.transitions.filter((transition) => {
    const { cutAt, alignment } = transition;
    const clips = clipsAt(cutAt);
    const duration = Math.min(transition.duration, roomForTransition(clips, alignment));
    if (duration <= 0) return false;
    const earliest = clips.outgoing ? Math.max(clips.outgoing.start, cutAt - duration) : cutAt;
    const latest = clips.incoming ? Math.min(cutAt, clipEnd(clips.incoming) - duration) : cutAt - duration;
    const start = Math.max(0, earliest, Math.min(latest, transition.start));
    if (duration !== transition.duration || start !== transition.start) Object.assign(transition, { duration, start });
    return true;
  });
  sortTransitions(track);
}
