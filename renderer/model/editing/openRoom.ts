import type { Sequence, Track } from '../../../src/core/model/sequence';
import { insertGap, shiftTrack } from '../timeline/cutting';
import { linkPartners } from '../timeline/links';
import { clipAt, clipEnd } from '../timeline/lookup';
import { partLinks } from '../timeline/partLinks';

/** Where a track parts between scenes. A sound that goes on past a cut of its pictures stays whole, with the scene that it belongs to. */
export function partingPoint(sequence: Sequence, track: Track, cut: number): number {
  const clip = track.kind === 'audio' ? clipAt(track, cut) : undefined;
  const pictures = clip ? linkPartners(sequence, clip).filter(({ kind }) => kind !== 'audio') : [];
  if (pictures.some(({ start }) => start === cut)) return clip!.start;
  return pictures.some((picture) => clipEnd(picture) === cut) ? clipEnd(clip!) : cut;
}

/** Opens room at a frame on several tracks. What was linked across it is parted there. `forScenes`: others keep their whole sound. */
export function openRoom(sequence: Sequence, tracks: readonly Track[], at: number, length: number, forScenes = false): void {
  const places = tracks.map((track) => ({ track, frame: forScenes ? partingPoint(sequence, track, at) : at }));
  for (const { track, frame } of places) insertGap(track, frame, 0);
  partLinks(sequence, [[at, at]]);
  for (const { track, frame } of places) shiftTrack(track, frame, length);
}
