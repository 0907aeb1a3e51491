import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { pieceStart } from '../time/clipSpeed';
import { splitClipAt } from './cutting';
import { linkedGroup, linkPartners } from './links';
import { clipEnd, overlap, placedClip } from './lookup';
import { forReading } from './reading';

/** Where the clip's source would stand at the film's beginning. */
const sourceAtStart = (clip: Clip): number => pieceStart(clip, -clip.start, 0);

/**
 * Whether a picture and a sound are of one recording and in step. Where only the picture was cut, as by a cutaway, its later piece has
 * a link of its own, and the sound runs on below.
 */
export const areOneTake = (one: Clip, other: Clip): boolean =>
  Boolean(one.itemId && one.linkId && other.linkId) && one.itemId === other.itemId && one.speed.rate === other.speed.rate
  && one.speed.reverse === other.speed.reverse && Math.abs(sourceAtStart(one) - sourceAtStart(other)) < 0.5;

/** Whether the sound runs on below this piece of its picture, which has a link of its own since that was cut. */
export const runsBelow = (sequence: Sequence, sound: Clip, picture: Clip): boolean =>
  overlap(picture, sound) && areOneTake(picture, sound) && linkPartners(sequence, picture).length === 1;

/** The clips linked to one, and where a cutaway parted their picture its other pieces: one sound runs below them all. */
export function takeOf(sequence: Sequence, clipId: string): Clip[] {
  const take = linkedGroup(sequence, clipId);
  const { videoTracks, audioTracks } = forReading(sequence);
  // Grows while it is read.
  for (const { clip, track } of sequence.linkedSelection ? take : []) {
    const pieces = track.kind === 'audio'
      ? videoTracks.flatMap(({ clips }) => clips.filter((picture) => runsBelow(sequence, clip, picture)))
      : audioTracks.flatMap(({ clips }) => clips.filter((sound) => runsBelow(sequence, sound, clip)));
    for (const { id } of pieces) take.push(...linkedGroup(sequence, id).filter((placed) => !take.some((known) => known.clip.id === placed.clip.id)));
  }
  return take.map(({ clip }) => clip);
}

/** Pictures and the sounds that run on below them, of which only one is among the chosen clips. */
function partedTakes(sequence: Sequence, chosen: ReadonlySet<string>): { sound: Clip; picture: Clip }[] {
  const sounds = forReading(sequence.audioTracks).flatMap(({ clips }) => clips);
  const links = new Set(sounds.map(({ linkId }) => linkId));
  const pieces = forReading(sequence.videoTracks).flatMap(({ clips }) => clips.filter(({ linkId }) => linkId && !links.has(linkId)));
  return sounds.flatMap((sound) => pieces.flatMap((picture) =>
    (chosen.has(sound.id) !== chosen.has(picture.id) && runsBelow(sequence, sound, picture) ? { sound, picture } : [])));
}

/** Whether clips that go elsewhere in time part from a sound, or a picture, that they are in step with. */
export const leavesTake = (sequence: Sequence, chosen: ReadonlySet<string>): boolean => partedTakes(sequence, chosen).length > 0;

/**
 * Before clips are deleted: cuts sounds that go with their picture where that ends, if they run on below later pieces of it. From there
 * on they are theirs.
 */
export function leaveSounds(sequence: Sequence, chosen: ReadonlySet<string>): void {
  for (const { sound, picture } of partedTakes(sequence, chosen)) {
    const placed = chosen.has(sound.id) && placedClip(sequence, sound.id);
    if (!placed || placed.track.locked) continue;
    const end = Math.max(...linkPartners(sequence, sound).map((clip) => (clip.kind !== 'audio' && chosen.has(clip.id) ? clipEnd(clip) : 0)));
    const halves = end <= picture.start && splitClipAt(placed.track, placed.clip, end);
    if (halves) halves[1].linkId = picture.linkId;
  }
}
