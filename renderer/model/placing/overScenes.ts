import { grouped } from '../../../src/core/model/grouped';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { extentOf, followsOthers, syncLockedTracks } from '../timeline/lookup';
import type { Shot } from '../timeline/shots';
import { shotsOf } from '../timeline/shots';
import { putLoad, takeLoad } from './loads';

/** Where a frame of the film is after an edit. */
type Placing = (frame: number) => number;

/** Frames of a shot at which one looks what it lies over. */
const LOOKS = 9;

/** How much later a shot has to lie for as much as possible of what was below it to be there again: a logo over all of the film stays. */
function wayWithScenes({ clips }: Shot, place: Placing): number {
  const [from, to] = extentOf(clips.filter(({ kind }) => kind !== 'audio'));
  const below = Array.from({ length: LOOKS }, (_, i) => from + Math.floor((to - from) * (i + 0.5) / LOOKS));
  const now = below.map(place);
  const covered = (way: number) => now.filter((frame) => frame >= from + way && frame < to + way).length;
  return now.map((frame, i) => frame - below[i]!).reduce((best, way) => (covered(way) > covered(best) ? way : best), 0);
}

const idsOf = (shots: readonly Shot[]): Set<string> => new Set(shots.flatMap(({ clips }) => clips.map(({ id }) => id)));

/**
 * Takes titles and cutaways, each with its own sound, off their tracks while the film's scenes below them change places. What it answers puts
 * them over their scenes again.
 */
export function liftOverScenes(sequence: Sequence, film: Track): (place: Placing) => void {
  const shotOf = shotsOf(sequence);
  const scenes = new Set(film.clips.map(shotOf));
  const above = sequence.videoTracks.filter((track) => track !== film && followsOthers(track)).flatMap(({ clips }) => clips.map(shotOf));
  const over = [...new Set(above)].filter((shot) => !scenes.has(shot));
  const lifted = idsOf(over);
  const loads = syncLockedTracks(sequence).map((track) => ({ ...track, ...takeLoad(track, lifted) }));
  return (place) => {
    // What stays gives way to what moves.
    const ways = [...grouped(over, (shot) => wayWithScenes(shot, place))].sort(([a], [b]) => Math.abs(a) - Math.abs(b));
    for (const [way, shots] of ways) {
      const ids = idsOf(shots);
      for (const load of loads) putLoad(takeLoad(load, ids), load.from, way);
    }
  };
}
