import type { Clip } from '../../../src/core/model/clip';
import { grouped } from '../../../src/core/model/grouped';
import { newId } from '../../../src/core/model/ids';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { byStart, splitClipAt } from './cutting';
import { expandSelection, linkedGroup, linkPartners, relinkCuts } from './links';
import { allClips, allTracks, clipsBeside, extentOf, openClips, overlap, placedClip } from './lookup';
import { areOneTake, distance, footageOf, runTogether, soundsCutOff } from './oneTake';
import { forReading } from './reading';

/** Tells a sound's pictures among the clips of a sequence: those of its own recording, or of what it is linked to, as a recorder's. */
function isHeardWith(clips: readonly Clip[], sound: Clip): (picture: Clip) => boolean {
  const links = linksOf(clips.filter((clip) => areOneTake(clip, sound)));
  const shot = clips.filter(({ linkId }) => links.has(linkId));
  return (picture) => shot.some((other) => areOneTake(other, picture));
}

export const isSoundOf = (sequence: Sequence, sound: Clip, picture: Clip): boolean =>
  areOneTake(sound, picture) || isHeardWith(allClips(forReading(sequence)), sound)(picture);

/**
 * Where a sound runs on to a later piece of its picture. Where only the picture was cut, as by a cutaway, that piece has a link of its own, which
 * no sound shares.
 */
interface Passage {
  sound: Clip;
  /** The piece before it, or the sound itself, if that has lost its picture. */
  before: Clip;
  after: Clip;
}

const clipsOf = (tracks: readonly Track[]): Clip[] => tracks.flatMap(({ clips }) => clips);
const linksOf = (clips: readonly Clip[]): ReadonlySet<string | undefined> => new Set(clips.flatMap(({ linkId }) => linkId ?? []));

/** The passages of all sounds, or of those given; for each sound in the order of the film. */
export function passagesIn(sequence: Sequence, sounds?: readonly Clip[]): Passage[] {
  const [pictures, all] = [clipsOf(forReading(sequence.videoTracks)), clipsOf(forReading(sequence.audioTracks))];
  const [clips, links] = [[...pictures, ...all], linksOf(all)];
  const silent = pictures.filter(({ linkId }) => linkId && !links.has(linkId));
  return (sounds ?? all).flatMap((sound) => {
    if (!silent.some((picture) => overlap(picture, sound))) return [];
    const pieces = pictures.filter((picture) => overlap(picture, sound)).filter(isHeardWith(clips, sound)).sort(byStart);
    return pieces.flatMap((after, i) => (links.has(after.linkId) ? [] : { sound, before: pieces[i - 1] ?? sound, after }));
  });
}

/** The clips linked to one, and where a cutaway parted their picture its other pieces: one sound runs below them all. */
export function takeOf(sequence: Sequence, clipId: string): Clip[] {
  const take = linkedGroup(sequence, clipId);
  const passages = sequence.linkedSelection ? passagesIn(sequence) : [];
  // Grows while it is read.
  for (const { clip: { id } } of take) {
    const others = passages.flatMap(({ sound, after }) => (id === sound.id ? after.id : id === after.id ? sound.id : []));
    for (const other of others) take.push(...linkedGroup(sequence, other).filter(({ clip }) => !take.some((known) => known.clip.id === clip.id)));
  }
  return take.map(({ clip }) => clip);
}

/** Cuts a sound, unless it is locked. Answers what lies right of the cut. */
const cutSound = (sequence: Sequence, { id }: Clip, frame: number): Clip | undefined =>
  openClips(sequence, [id]).map(({ track, clip }) => splitClipAt(track, clip, frame)?.[1])[0];

/** Lets a sound go with a picture from now on. */
function giveSound(sound: Clip, picture: Clip): void {
  sound.linkId = picture.linkId ??= newId('link');
  if (picture.groupId) sound.groupId = picture.groupId;
  else delete sound.groupId;
}

/**
 * Cuts sounds at passages, so that pieces that are chosen have their own and leave the others theirs. With them goes what is said below cutaways
 * that are chosen, too; below those that follow a piece only if its sound needn't end with it.
 */
function partSounds(sequence: Sequence, chosen: ReadonlySet<string>, passages: readonly Passage[], endsWithPicture = false): void {
  if (passages.length > 0) relinkPieces(sequence, () => {
    // The last first: what lies right of a cut is another clip.
    for (const { sound, before, after } of passages.toReversed()) {
      const along = placedClip(sequence, after.id)!.track.clips.filter(({ id, start }) => chosen.has(id) && start > before.start && start < after.start);
      if (chosen.has(after.id)) cutSound(sequence, sound, extentOf([after, ...along])[0]);
      if (chosen.has(before.id)) cutSound(sequence, sound, Math.min(after.start, extentOf([before, ...endsWithPicture ? [] : along])[1]));
    }
  });
}

/**
 * The clips that go where somebody takes those that are chosen: pieces of a picture take along what is heard with them, and no other piece's
 * sound. Whoever chose a picture without the sound linked to it means that alone.
 */
export function withOwnSounds(sequence: Sequence, ids: readonly string[]): readonly string[] {
  const chosen = new Set(ids);
  if (!sequence.linkedSelection || !expandSelection(sequence, ids).every((id) => chosen.has(id))) return ids;
  partSounds(sequence, chosen, passagesIn(sequence).filter(({ before, after }) => chosen.has(before.id) !== chosen.has(after.id)));
  return expandSelection(sequence, ids);
}

/** Before clips get another speed, each with its own sound. That ends with the picture: else it would cover the next words. */
export function takeOwnSounds(sequence: Sequence, clips: readonly Clip[]): void {
  const passages = passagesIn(sequence);
  // In most films there are none: to look up what thousands of clips are linked to takes a second.
  if (passages.length > 0) partSounds(sequence, new Set(clips.flatMap((clip) => linkPartners(sequence, clip)).map(({ id }) => id)), passages, true);
}

/** Before clips are deleted, replaced or turned off: sounds that go with their picture leave what is heard below later pieces of it to those. */
export const leaveSounds = (sequence: Sequence, chosen: ReadonlySet<string>): void =>
  partSounds(sequence, chosen, passagesIn(sequence).filter(({ sound, after }) => chosen.has(sound.id) && !chosen.has(after.id)));

/** Gives each piece of a picture the sound that is heard with it, and silent cutaways between them theirs: for whoever cuts scenes. */
export const partTakes = (sequence: Sequence): void => relinkPieces(sequence, () => {
  const links = linksOf(clipsOf(sequence.audioTracks));
  for (const { sound, before, after } of passagesIn(sequence).reverse()) {
    const { clips } = placedClip(sequence, after.id)!.track;
    for (const picture of clips.filter(({ start }) => start > before.start && start <= after.start).reverse()) {
      const own = links.has(picture.linkId) ? undefined : cutSound(sequence, sound, picture.start);
      if (own && picture.id !== after.id) giveSound(own, picture);
    }
  }
});

/**
 * Runs an edit that may cut clips in pieces or take some away, as {@link relinkCuts} does. A sound that has no picture then goes with the first
 * one that it is heard with, as behind a cutaway. Where another piece of it does, that is enough: what was cut off alone can be taken by itself.
 */
export function relinkPieces<T>(sequence: Sequence, edit: () => T): T {
  const passages = passagesIn(sequence).map(({ sound, after }) => ({ sound, picture: after }));
  const later = new Set(passages.map(({ picture }) => picture.id));
  // A recorder's sound isn't known by its file.
  const pairOf = (sound: Clip, picture: Clip) => ({ footage: `${footageOf(sound)} ${footageOf(picture)}`, apart: distance(picture, sound) });
  const cutOff = soundsCutOff(allTracks(forReading(sequence)));
  const pairs = [...passages, ...cutOff].map(({ sound, picture }) => pairOf(sound, picture));
  const result = relinkCuts(sequence, edit, new Map(cutOff.map(({ sound, picture }) => [sound.linkId, picture.linkId])));
  if (!pairs.length) return result;

  const takes = grouped(pairs, ({ footage }) => footage);
  const areInStep = (picture: Clip, sound: Clip) => {
    const { footage, apart } = pairOf(sound, picture);
    return runTogether(picture, sound) && takes.get(footage)?.some((take) => Math.abs(take.apart - apart) < 0.5);
  };
  const sounds = clipsOf(sequence.audioTracks).filter(({ linkId }) => linkId);
  const linked = grouped(sounds, ({ linkId }) => linkId);
  const seen = linksOf(clipsOf(sequence.videoTracks));
  const runningOn = passagesIn(sequence).filter(({ sound, before, after }) => before.id !== sound.id && (seen.has(sound.linkId) || !later.has(after.id)));
  for (const sound of sounds.filter(({ linkId }) => !seen.has(linkId))) {
    const above = clipsBeside(sequence.videoTracks, sound).filter((picture) => picture.linkId && areInStep(picture, sound)).sort(byStart);
    const own = above.find((picture) => (picture === above[0] || later.has(picture.id))
      // Another microphone, or an earlier piece, may still run on below it.
      && !runningOn.some((other) => other.after.id === picture.id && other.sound.id !== sound.id)
      && !linked.get(picture.linkId)?.some((other) => areOneTake(other, sound)));
    // Where only the sound was cut, what is still said below an earlier piece stays there.
    const rest = own && (own === above[0] ? sound : cutSound(sequence, sound, own.start));
    if (!rest) continue;
    giveSound(rest, own);
    linked.set(own.linkId, [...linked.get(own.linkId) ?? [], rest]);
  }
  return result;
}
