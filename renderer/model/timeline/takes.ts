import type { Clip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Sequence } from '../../../src/core/model/sequence';
import { pieceStart } from '../time/clipSpeed';
import { byStart, splitClipAt } from './cutting';
import { expandSelection, linkedGroup, linkPartners, relinkCuts } from './links';
import { allClips, clipEnd, overlap, placedClip } from './lookup';
import { forReading } from './reading';

/** Where the clip's source would stand at the film's beginning, counted as before it was rendered. */
export const sourceAtStart = (clip: Clip): number => pieceStart(clip, -clip.start, 0) + (clip.renderedShift ?? 0);

const footageOf = ({ renderedFrom, itemId }: Clip): string | undefined => renderedFrom ?? itemId;

const runTogether = ({ speed }: Clip, other: Clip): boolean => speed.rate === other.speed.rate && speed.reverse === other.speed.reverse;

/** How many frames of their sources lie between clips that run together. */
const distance = (one: Clip, other: Clip): number => sourceAtStart(one) - sourceAtStart(other);

/** Whether clips are pieces of one recording, and in step. */
const areOneTake = (one: Clip, other: Clip): boolean =>
  Boolean(one.itemId && one.linkId && other.linkId) && footageOf(one) === footageOf(other) && runTogether(one, other) && Math.abs(distance(one, other)) < 0.5;

/** A sound with the pictures that it is linked to. */
const shotOf = (sequence: Sequence, sound: Clip): Clip[] => [sound, ...linkPartners(sequence, sound)];

/**
 * Whether a sound is that of a picture. Where only the picture was cut, as by a cutaway, its later piece has a link of its own, and the
 * sound runs on below. A recorder's sound is known by the first piece, to which it is linked.
 */
export const isSoundOf = (sequence: Sequence, sound: Clip, picture: Clip): boolean =>
  shotOf(sequence, sound).some((piece) => areOneTake(piece, picture));

/** Whether the sound runs on below this piece of its picture, which has a link of its own since that was cut. */
export const runsBelow = (sequence: Sequence, sound: Clip, picture: Clip): boolean =>
  overlap(picture, sound) && isSoundOf(sequence, sound, picture) && linkPartners(sequence, picture).length === 1;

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

interface Take {
  sound: Clip;
  picture: Clip;
}

const linksOf = (sounds: readonly Clip[]): ReadonlySet<string | undefined> => new Set(sounds.map(({ linkId }) => linkId));

/** Sounds with each later piece of their picture that they run on below. */
function laterPieces(sequence: Sequence): Take[] {
  const sounds = forReading(sequence.audioTracks).flatMap(({ clips }) => clips);
  const links = linksOf(sounds);
  const pieces = forReading(sequence.videoTracks).flatMap(({ clips }) => clips.filter(({ linkId }) => linkId && !links.has(linkId)));
  return sounds.flatMap((sound) => pieces.flatMap((picture) => (runsBelow(sequence, sound, picture) ? { sound, picture } : [])));
}

/** Cuts the sound at a frame. From there on it goes with that picture; all of it, where it begins later and has none. */
function giveSound(sequence: Sequence, { sound, picture }: Take, frame: number): void {
  const placed = placedClip(sequence, sound.id);
  if (!placed || placed.track.locked) return;
  const isFree = frame <= placed.clip.start && linkPartners(sequence, placed.clip).every(({ kind }) => kind === 'audio');
  const own = isFree ? placed.clip : splitClipAt(placed.track, placed.clip, frame)?.[1];
  if (!own) return;
  const its = placedClip(sequence, picture.id)!.clip;
  own.linkId = its.linkId ??= newId('link');
  if (its.groupId) own.groupId = its.groupId;
  else delete own.groupId;
}

/** Cuts sounds where their pictures pass from pieces that are chosen to others, so that each side has its own. */
function partSounds(sequence: Sequence, chosen: ReadonlySet<string>, takes: readonly Take[]): void {
  const clips = allClips(forReading(sequence)).filter(({ id }) => chosen.has(id));
  const touched = takes.filter(({ sound }) => clips.some((clip) => overlap(clip, sound)));
  // The last first: cutting leaves what lies before as it is.
  for (const take of touched.toSorted((a, b) => b.picture.start - a.picture.start)) {
    const { sound, picture } = take;
    const shot = shotOf(sequence, sound);
    const earlier = forReading(sequence.videoTracks).flatMap(({ clips }) => (
      clips.filter((piece) => clipEnd(piece) <= picture.start && shot.some((other) => areOneTake(other, piece)))));
    const before = earlier.sort(byStart).at(-1);
    const isChosen = chosen.has(picture.id);
    if (isChosen === chosen.has((before ?? sound).id)) continue;
    const from = before ? clipEnd(before) : picture.start;
    // Cutaways that are chosen with a piece take along what is said below them.
    const { clips: row } = placedClip(forReading(sequence), picture.id)!.track;
    const cutaways = row.filter((clip) => chosen.has(clip.id) && clip.start >= from && clipEnd(clip) <= picture.start);
    giveSound(sequence, take, isChosen ? Math.min(picture.start, ...cutaways.map(({ start }) => start)) : Math.max(from, ...cutaways.map(clipEnd)));
  }
}

/**
 * The clips that go where somebody takes those that are chosen: pieces of a picture take along what is heard with them, and no other piece's
 * sound. Whoever chose a picture without the sound linked to it means that alone.
 */
export function withOwnSounds(sequence: Sequence, ids: readonly string[]): readonly string[] {
  const chosen = new Set(ids);
  if (!sequence.linkedSelection || !expandSelection(sequence, ids).every((id) => chosen.has(id))) return ids;
  partSounds(sequence, chosen, laterPieces(sequence));
  return expandSelection(sequence, ids);
}

/** Before clips get another speed, each its own: the same for each of them. */
export function takeOwnSounds(sequence: Sequence, clips: readonly Clip[]): void {
  for (const clip of clips) {
    const takes = laterPieces(sequence);
    if (!takes.length) return;
    partSounds(sequence, new Set(linkPartners(sequence, clip).map(({ id }) => id)), takes);
  }
}

/** Before clips are deleted, replaced or turned off: sounds that go with their picture leave what is heard below later pieces of it to those. */
export const leaveSounds = (sequence: Sequence, chosen: ReadonlySet<string>): void =>
  partSounds(sequence, chosen, laterPieces(sequence).filter(({ sound, picture }) => chosen.has(sound.id) && !chosen.has(picture.id)));

/** Before a piece of a picture loses frames at an end, with what is said there: a sound that runs on is cut there, and leaves the rest to the next piece. */
export function endSounds(sequence: Sequence, clip: Clip, side: 'in' | 'out'): void {
  const frame = side === 'in' ? clip.start : clipEnd(clip);
  for (const take of sequence.linkedSelection ? laterPieces(sequence) : []) {
    const isNext = side === 'in' ? take.picture.id === clip.id : take.picture.start >= frame;
    if (isNext && isSoundOf(sequence, take.sound, clip)) giveSound(sequence, take, frame);
  }
}

/** Gives each piece of a picture the sound that is heard with it, and silent cutaways between them theirs: for whoever cuts scenes. */
export function partTakes(sequence: Sequence): void {
  const links = linksOf(sequence.audioTracks.flatMap(({ clips }) => clips));
  for (const { sound, picture } of laterPieces(sequence).sort((a, b) => b.picture.start - a.picture.start)) {
    giveSound(sequence, { sound, picture }, picture.start);
    const before = placedClip(sequence, picture.id)!.track.clips.filter(({ start }) => start > sound.start && start < picture.start);
    const cutaways = before.slice(before.findLastIndex((clip) => isSoundOf(sequence, sound, clip)) + 1);
    for (const cutaway of cutaways.filter(({ linkId }) => !linkId || !links.has(linkId)).reverse()) giveSound(sequence, { sound, picture: cutaway }, cutaway.start);
  }
}

/**
 * Runs an edit that may cut clips in pieces, as {@link relinkCuts} does. A piece of a picture is then linked to its sound where no other one is,
 * as behind a cutaway, or where both were cut once more: a recorder's sound isn't known otherwise.
 */
export function relinkPieces<T>(sequence: Sequence, edit: () => T): T {
  const takes = laterPieces(sequence).map(({ sound, picture }) => ({ heard: footageOf(sound), seen: footageOf(picture), apart: distance(picture, sound) }));
  const result = relinkCuts(sequence, edit);
  if (!takes.length) return result;
  const areInStep = (picture: Clip, sound: Clip) => overlap(picture, sound) && runTogether(picture, sound) && takes.some(({ heard, seen, apart }) => (
    heard === footageOf(sound) && seen === footageOf(picture) && Math.abs(distance(picture, sound) - apart) < 0.5));
  const sounds = sequence.audioTracks.flatMap(({ clips }) => clips.filter(({ linkId }) => linkId));
  const links = linksOf(sounds);
  const pictures = sequence.videoTracks.flatMap(({ clips }) => clips.filter(({ linkId }) => linkId)).sort(byStart);
  for (const picture of pictures.filter(({ linkId }) => !links.has(linkId))) {
    const own = sounds.filter((sound) => areInStep(picture, sound));
    // One of several microphones may still run on below it.
    if (!own.every((sound) => linkPartners(sequence, sound).every(({ kind }) => kind === 'audio'))) continue;
    // Where only the sound was cut, what is still said below an earlier piece stays there.
    const begun = own.filter((sound) => pictures.some((earlier) => earlier.start < sound.start && areInStep(earlier, sound)));
    for (const sound of begun) giveSound(sequence, { sound, picture }, picture.start);
    if (own.length > begun.length) picture.linkId = own.find((sound) => !begun.includes(sound))!.linkId!;
  }
  return result;
}
