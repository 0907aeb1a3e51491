import type { Sequence } from '../../../src/core/model/sequence';
import type { PlacedClip } from './lookup';
import { allTracks, clipEnd } from './lookup';

const meet = ({ clip: one }: PlacedClip, { clip: other }: PlacedClip): boolean => one.start < clipEnd(other) && other.start < clipEnd(one);

/**
 * Of groups of clips that change their length in one ripple, those that lie over others, or sound in them. Only what is below them
 * moves the film: else it would move once more for each title, and part below that.
 */
export function carriedGroups<Group extends readonly PlacedClip[]>(sequence: Sequence, groups: readonly Group[]): Set<Group> {
  const order = new Map(allTracks(sequence).map(({ id }, at) => [id, at]));
  const levels = groups.map((group) => Math.min(...group.map(({ track }) => order.get(track.id)!)));
  const lowest = Math.min(...levels);
  return new Set(groups.filter((group, i) => levels[i]! > lowest && groups.some((below, k) => (
    levels[k]! < levels[i]! && below.some((placed) => group.some((other) => meet(placed, other)))
  ))));
}
