import type { Sequence, Track } from '../../../src/core/model/sequence';
import { insertGap, shiftTrack } from '../timeline/cutting';
import { partLinks } from '../timeline/partLinks';

/** Opens room at a frame on several tracks. What was linked across it is parted there. */
export function openRoom(sequence: Sequence, tracks: readonly Track[], at: number, length: number): void {
  for (const track of tracks) insertGap(track, at, 0);
  partLinks(sequence, [[at, at]]);
  for (const track of tracks) shiftTrack(track, at, length);
}
