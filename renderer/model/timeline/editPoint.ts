import type { Sequence } from '../../../src/core/model/sequence';
import { nearestEditPoint } from './editPoints';
import { allTracks } from './lookup';
import { clipsAtCut } from './transitions';

/** An edge or a cut of a track, with the clips that meet there: none where a clip changes to another camera. */
export interface EditPoint {
  trackId: string;
  cutAt: number;
  /** The clip that ends there. */
  outgoingId?: string;
  /** The clip that starts there. */
  incomingId?: string;
}

/** The edit point nearest to a frame, on the targeted tracks or, when none is, on all; never on locked ones. */
export function editPointTarget(sequence: Sequence, frame: number, maxDistance = Infinity): EditPoint | undefined {
  const tracks = allTracks(sequence);
  const isTargeted = tracks.some((track) => track.targeted);
  let nearest: EditPoint | undefined;
  let distance = maxDistance;
  for (const track of tracks) {
    const cutAt = track.locked || (isTargeted && !track.targeted) ? undefined : nearestEditPoint(track, frame);
    if (cutAt === undefined || Math.abs(cutAt - frame) > distance || (nearest && Math.abs(cutAt - frame) === distance)) continue;
    distance = Math.abs(cutAt - frame);
    const { outgoing, incoming } = clipsAtCut(track, cutAt);
    nearest = { trackId: track.id, cutAt, outgoingId: outgoing?.id, incomingId: incoming?.id };
  }
  return nearest;
}
