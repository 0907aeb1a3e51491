import type { Sequence } from '../../../src/core/model/sequence';
import type { Reach } from '../effects/reach';
import { reachOfChain } from '../effects/reach';
import { effectChain } from './effectChain';

/**
 * How much sound around an instant shapes what tracks, submixes and the master make of it, on the longest way that a
 * clip's sound can take. Nothing, unless they have effects that remember.
 */
export function busReach({ audioTracks, submixes, master }: Sequence): Reach {
  const tracks = audioTracks.map((track) => reachOfChain(effectChain(track.inserts ?? [])));
  const others = [...submixes, master].map((bus) => reachOfChain(effectChain(bus.inserts)));
  const total = (part: keyof Reach) =>
    Math.max(0, ...tracks.map((reach) => reach[part])) + others.reduce((sum, reach) => sum + reach[part], 0);
  return { before: total('before'), after: total('after') };
}
