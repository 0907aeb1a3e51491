import type { Sequence, Track } from '../../../src/core/model/sequence';
import { insertGap } from '../timeline/cutting';
import { pictureBeside, relinkPieces } from '../timeline/links';
import { clipAt, clipEnd } from '../timeline/lookup';
import { partLinks } from '../timeline/partLinks';
import { rippleTracks } from '../timeline/ripple';

/** Where a track parts between scenes. A sound that reaches over a cut of its picture stays whole, with the scene that it belongs to. */
function partingPoint(sequence: Sequence, track: Track, cut: number): number {
  const sound = track.kind === 'audio' ? clipAt(track, cut) : undefined;
  const picture = sound && pictureBeside(sequence, sound);
  if (picture?.start === cut) return sound!.start;
  return picture && clipEnd(picture) === cut ? clipEnd(sound!) : cut;
}

/** Opens room at a frame on several tracks. What was linked across it is parted there. Answers how much there is. */
export function openRoom(sequence: Sequence, tracks: readonly Track[], at: number, length: number): number {
  const places = tracks.map((track) => ({ track, frame: partingPoint(sequence, track, at) }));
  relinkPieces(sequence, () => {
    for (const { track, frame } of places) insertGap(track, frame, 0);
  });
  partLinks(sequence, [[at, at]]);
  return rippleTracks(sequence, places, length);
}
