import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Reach } from '../effects/reach';
import { reachOfChain } from '../effects/reach';
import { effectChain } from './effectChain';

/** How much sound around an instant shapes what a track makes of it: nothing, unless its effects remember. */
export const trackReach = ({ inserts = [] }: Track): Reach => reachOfChain(effectChain(inserts));

const PARTS: readonly (keyof Reach)[] = ['before', 'after'];
const reachBy = (length: (part: keyof Reach) => number): Reach => Object.fromEntries(PARTS.map((part) => [part, length(part)])) as unknown as Reach;

/** How much sound around an instant shapes what submixes and the master make of it, on the longest way through them. */
export function busReach({ submixes, master }: Sequence): Reach {
  const reaches = [...submixes, master].map((bus) => reachOfChain(effectChain(bus.inserts)));
  return reachBy((part) => reaches.reduce((sum, reach) => sum + reach[part], 0));
}

/** How much sound around an instant shapes what is heard of a sequence, through all that a sound can pass. */
export function mixReach(sequence: Sequence): Reach {
  const [tracks, buses] = [sequence.audioTracks.map(trackReach), busReach(sequence)];
  return reachBy((part) => Math.max(0, ...tracks.map((reach) => reach[part])) + buses[part]);
}
