import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { outgrewMask } from '../../model/effects/measured';
import { alone } from '../../model/simple/alone';
import { allClips, clipById, isMain } from '../../model/simple/clips';
import { mainIndexAt, mainTrack, seqOf } from '../../model/simple/lanes';
import { trim } from '../../model/simple/length';
import { closeUp, moveFree, reorder } from '../../model/simple/move';
import { clipEnd } from '../../model/timeline/lookup';
import { clipEdges } from '../../model/timeline/snap';
import { simpleStore } from '../store/simpleStore';
import type { Plan } from './plan';
import type { Magnet } from './snapping';
import { snapPoint } from './snapping';

export type Side = 'start' | 'end';

/** A hidden face would come out from under its mask unnoticed. */
function tellOutgrownMask(before: Clip): void {
  const clip = clipById(seqOf(simpleStore.get().project!), before.id);
  if (clip && outgrewMask(clip, before)) {
    simpleStore.toast('error', t('The mask on {name} doesn’t follow its new part, which may show what it hid. Let it follow on in Advanced mode.', { name: clip.name }));
  }
}

/** What the edge of a clip takes along: its place is another one by then, so nothing can be lined up with it. */
function takenAlong(sequence: Sequence, clip: Clip): string[] {
  if (clip.kind === 'audio') return [clip.id];
  // What lies over the shots behind it goes with these.
  const lane = isMain(sequence, clip) ? sequence.videoTracks.flatMap(({ clips }) => clips.filter(({ start }) => start >= clipEnd(clip))).concat(clip) : [clip];
  const links = new Set(lane.flatMap(({ linkId }) => linkId ?? []));
  return [...lane, ...allClips(sequence).filter(({ linkId }) => linkId && links.has(linkId))].map(({ id }) => id);
}

/** By the clip that is trimmed: the hand asks for the same at each of its steps. */
const knownEdges = new WeakMap<Clip, { sequence: Sequence; edges: number[] }>();

/** What the edge of a clip can be lined up with. */
function edgesBeside(sequence: Sequence, clip: Clip): number[] {
  const known = knownEdges.get(clip);
  if (known?.sequence === sequence) return known.edges;
  const edges = clipEdges(sequence, takenAlong(sequence, clip));
  knownEdges.set(clip, { sequence, edges });
  return edges;
}

/** Moves an edge of a clip by a distance in frames, or to what draws it there. */
export function planTrim(magnet: Magnet, clip: Clip, side: Side, distance: number): Plan {
  const edge = side === 'start' ? clip.start : clipEnd(clip);
  const drawn = snapPoint(magnet, edge + distance, edgesBeside(magnet.sequence, clip));
  // A main clip begins where it did, whatever it loses there: what ends at that place would hold its edge.
  const isHeld = drawn === edge && side === 'start' && isMain(magnet.sequence, clip);
  const snapped = isHeld ? undefined : drawn;
  const delta = (snapped ?? edge + distance) - edge;
  return {
    label: t('Trim'), key: String(delta), snapped, after: () => tellOutgrownMask(clip),
    edit: (project) => alone(project, [clip.id], (film) => trim(film, clip.id, side, delta)),
  };
}

export interface Hand {
  /** Frames that it carried the clip. */
  distance: number;
  /** The frame under the pointer. */
  frame: number;
  /** The lane under the pointer. */
  track?: Track;
  /** Those that are chosen with the clip and go along: main clips with a main clip, all others at their distance from it. */
  others?: readonly Clip[];
}

/** Gives main clips another place in the order, or closes the gap before it; moves any other in time, and to another lane of its kind. */
export function planMove(magnet: Magnet, home: Track, clip: Clip, { distance, frame, track, others = [] }: Hand): Plan {
  const label = t('Move clip');
  const moving = [clip, ...others];
  const ids = moving.map(({ id }) => id);
  if (home.id === mainTrack(magnet.sequence).id) {
    const index = mainIndexAt(magnet.sequence, frame);
    const before = home.clips.findLast(({ start }) => start < clip.start);
    const wished = snapPoint(magnet, clip.start + distance, clipEdges(magnet.sequence, [clip.id])) ?? clip.start + distance;
    const nearer = Math.max(0, clip.start - Math.max(wished, before ? clipEnd(before) : 0));
    return {
      label, key: `${index} ${nearer}`,
      edit: (project) => alone(project, [], (film) => reorder(film, ids, index) || closeUp(film, clip.id, nearer)),
    };
  }
  const snapped = snapPoint(magnet, clip.start + distance, clipEdges(magnet.sequence, ids));
  const delta = Math.max((snapped ?? clip.start + distance) - clip.start, ...moving.map(({ start }) => -start));
  const target = track?.kind === home.kind ? track.id : undefined;
  const isSound = ({ kind }: Clip) => Number(kind === 'audio');
  // Pictures take their sounds along, which then are where they should be. Whoever goes ahead makes room for the next.
  const order = moving.toSorted((a, b) => isSound(a) - isSound(b) || (a.start - b.start) * -Math.sign(delta));
  return {
    label, key: `${delta} ${target}`, snapped,
    edit: (project) => alone(project, ids, (film) =>
      order.map(({ id, start }) => moveFree(film, id, start + delta, id === clip.id ? target : undefined)).includes(true)),
  };
}
