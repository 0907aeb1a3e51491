import { countUpTo } from '../../../src/core/model/bisect';
import type { Clip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { PlacedClip } from './lookup';
import { allClips, allTracks, clipEnd, extentOf, openClips, overlap, placedClip } from './lookup';
import { soundsCutOff } from './oneTake';
import { forReading } from './reading';

/** The clips of a track that pass the test, found without waking the others' drafts. */
function clipsOn(track: Track, test: (clip: Clip) => boolean): Clip[] {
  const found: Clip[] = [];
  for (const [at, clip] of forReading(track.clips).entries()) if (test(clip)) found.push(track.clips[at]!);
  return found;
}

const clipsWhere = (sequence: Sequence, test: (clip: Clip) => boolean): Clip[] => allTracks(sequence).flatMap((track) => clipsOn(track, test));

type Row = Pick<Track, 'kind' | 'clips'>;

/**
 * The clips of one link as shots. Where whole shots were linked at once, such as all of a film, each picture goes with the sound
 * beside it. Pictures alone that follow each other were tied together on purpose.
 */
function shotsOf(rows: readonly Row[]): Clip[][] {
  const hasSound = rows.some(({ kind, clips }) => kind === 'audio' && clips.length > 0);
  const pictures = hasSound && rows.find(({ kind, clips }) => kind === 'video' && clips.length > 1)?.clips;
  if (!pictures) return [rows.flatMap(({ clips }) => clips)];
  const shots = pictures.map((clip) => [clip]);
  for (const clip of rows.flatMap(({ clips }) => (clips === pictures ? [] : clips))) {
    const begun = countUpTo(pictures, clip.start + clip.duration / 2, ({ start }) => start);
    shots[Math.max(0, begun - 1)]!.push(clip);
  }
  return shots;
}

/**
 * Names what keeps each clip in step with others: its link or, where that holds several shots, its own one of them. What was cut off a sound
 * alone has a link of its own, and still belongs to its shot.
 */
export function bondsIn(rows: readonly Row[]): (clip: Clip) => string | undefined {
  const several = new Set<string>();
  for (const { kind, clips } of rows) {
    const known = new Set<string>();
    for (const { linkId } of kind === 'video' ? clips : []) if (linkId) (known.has(linkId) ? several : known).add(linkId);
  }
  const cutOff = soundsCutOff(rows);
  if (!several.size && !cutOff.length) return ({ linkId }) => linkId;
  const bonds = new Map<string, string>();
  for (const linkId of several) {
    const linked = rows.map(({ kind, clips }) => ({ kind, clips: clips.filter((clip) => clip.linkId === linkId) }));
    const shots = shotsOf(linked);
    for (const [at, shot] of shots.length > 1 ? shots.entries() : []) for (const { id } of shot) bonds.set(id, `${linkId} ${at}`);
  }
  for (const { sound, picture } of cutOff) bonds.set(sound.id, bonds.get(picture.id) ?? picture.linkId!);
  return ({ id, linkId }) => bonds.get(id) ?? linkId;
}

/** The pieces on its track of a sound that a razor cut: they count as one. Of anything else, the clip. */
export function piecesOf({ kind, clips }: Row, clip: Clip, bondOf: ReturnType<typeof bondsIn>): Clip[] {
  const bond = kind === 'audio' ? bondOf(clip) : undefined;
  return bond === undefined ? [clip] : clips.filter((other) => bondOf(other) === bond);
}

/** Gives shots that were linked at once a link each, for whoever takes what is linked for one picture with its sound. */
export function separateShots(sequence: Sequence): void {
  const bondOf = bondsIn(allTracks(forReading(sequence)));
  for (const clip of clipsWhere(sequence, (each) => bondOf(each) !== each.linkId)) clip.linkId = bondOf(clip);
}

/** The clip and those of its shot that share its link, whatever linked selection says. With a picture goes what was cut off its sounds. */
export function linkPartners(sequence: Sequence, clip: Clip): Clip[] {
  const { id, linkId } = clip;
  if (!linkId) return [clip];
  const rows = allTracks(sequence).map((track) => ({ kind: track.kind, clips: clipsOn(track, (other) => other.linkId === linkId) }));
  const shot = shotsOf(rows).find((clips) => clips.some((other) => other.id === id)) ?? [clip];
  const cutOff = soundsCutOff(allTracks(forReading(sequence)), shot).filter(({ picture }) => shot.some((other) => other.id === picture.id));
  return [...shot, ...cutOff.map(({ sound }) => placedClip(sequence, sound.id)!.clip)];
}

/** Whether a sound is mostly heard while a picture is seen: not an interview that goes on for long below others. */
export const isBeside = (sound: Clip, picture: Clip): boolean =>
  2 * (Math.min(clipEnd(picture), clipEnd(sound)) - Math.max(picture.start, sound.start)) >= sound.duration;

/**
 * The picture that a sound goes with, though it may begin a little earlier or end a little later. One that is in several pieces counts as a
 * whole. `bondOf`: for whoever asks about many.
 */
export function pictureBeside(sequence: Sequence, { clip: sound, track }: PlacedClip, bondOf = bondsIn(allTracks(forReading(sequence)))): Clip | undefined {
  const bond = bondOf(sound);
  if (!bond) return undefined;
  const [start, end] = extentOf(piecesOf(forReading(track), sound, bondOf));
  const heard = { ...sound, start, duration: end - start };
  for (const { clips } of forReading(sequence.videoTracks)) {
    const picture = clips.find((clip) => bondOf(clip) === bond && isBeside(heard, clip));
    if (picture) return picture;
  }
  return undefined;
}

/** The clip and those of its shot; the clip alone while linked selection is off. */
export function linkedClipsOf(sequence: Sequence, clip: Clip): Clip[] {
  return sequence.linkedSelection ? linkPartners(sequence, clip) : [clip];
}

/**
 * The same for an edit of all of them: the clip first, the others unless they are locked. Nothing when the clip itself is,
 * but for edits that may change it there.
 */
export function linkedGroup(sequence: Sequence, clipId: string, evenLocked = false): PlacedClip[] {
  const placed = placedClip(sequence, clipId);
  if (!placed || (placed.track.locked && !evenLocked)) return [];
  return [placed, ...openClips(sequence, linkedClipsOf(sequence, placed.clip).map(({ id }) => id).filter((id) => id !== clipId))];
}

export function groupedClipsOf(sequence: Sequence, clip: Clip): Clip[] {
  const { groupId } = clip;
  return groupId ? clipsWhere(sequence, (other) => other.groupId === groupId) : [clip];
}

/** The ids, each once, followed by the clips linked to and grouped with each, and what was cut off their sounds. Links count while linked selection is on. */
export function expandSelection(sequence: Sequence, ids: readonly string[], isLinked = sequence.linkedSelection): string[] {
  const selection = new Set(ids);
  const clips = allClips(forReading(sequence));
  const chosen = new Map(clips.filter(({ id }) => selection.has(id)).map((clip) => [clip.id, clip]));
  /** The ids of those that belong together, for the links and the groups that are chosen. */
  const [linked, grouped] = [new Map<string, string[]>(), new Map<string, string[]>()];
  for (const { linkId, groupId } of chosen.values()) {
    if (linkId && isLinked) linked.set(linkId, []);
    if (groupId) grouped.set(groupId, []);
  }
  for (const { id, linkId, groupId } of linked.size || grouped.size ? clips : []) {
    if (linkId) linked.get(linkId)?.push(id);
    if (groupId) grouped.get(groupId)?.push(id);
  }
  for (const id of ids) {
    const { linkId = '', groupId = '' } = chosen.get(id) ?? {};
    for (const other of [...linked.get(linkId) ?? [], ...grouped.get(groupId) ?? []]) selection.add(other);
  }
  for (const { sound, picture } of linked.size ? soundsCutOff(allTracks(forReading(sequence))) : []) if (selection.has(picture.id)) selection.add(sound.id);
  return [...selection];
}

/**
 * Runs an edit that may cut clips in pieces, and gives what lies right of each cut a link of its own: one new id for
 * each old one, shared by picture and sound. Without it, deleting one half would delete the other. `shotOf`: the links of pictures, by those of
 * what was cut off their sounds.
 */
export function relinkCuts<T>(sequence: Sequence, edit: () => T, shotOf: ReadonlyMap<string | undefined, string | undefined>): T {
  const known = new Set<string>();
  const links = new Set<string | undefined>();
  for (const { clips } of allTracks(forReading(sequence))) {
    for (const { id, linkId } of clips) {
      known.add(id);
      links.add(linkId);
    }
  }
  const result = edit();

  /** Of each link that was cut, the new ids of what lies right of each cut. */
  const cuts = new Map<string, Map<number, string>>();
  const ids = new Map<string, string>();
  for (const { id, linkId, start } of allClips(forReading(sequence))) {
    if (!linkId || !links.has(linkId) || known.has(id)) continue;
    const place = `${shotOf.get(linkId) ?? linkId} ${start}`;
    if (!ids.has(place)) ids.set(place, newId('link'));
    cuts.set(linkId, new Map([...cuts.get(linkId) ?? [], [start, ids.get(place)!]]));
  }
  const clips = cuts.size > 0 ? clipsWhere(sequence, ({ linkId }) => cuts.has(linkId ?? '')) : [];
  const now = clips.map((clip) => {
    const ids = cuts.get(clip.linkId!)!;
    const linkAt = (frame: number) => ids.get(Math.max(...[...ids.keys()].filter((cut) => cut <= frame))) ?? clip.linkId;
    // Picture and sound go together, though they may be cut a little apart. What runs on below a later piece stays with the first.
    const [first, last] = [linkAt(clip.start), linkAt(clip.start + clip.duration / 2)];
    const runsOn = () => clips.some((other) => other !== clip && other.linkId === clip.linkId && known.has(other.id) && overlap(other, clip));
    return first !== last && runsOn() ? first : last;
  });
  const seen = new Set(now.filter((_, at) => clips[at]!.kind !== 'audio'));
  const joined = clips.map((clip, at) => {
    if (known.has(clip.id) || seen.has(now[at])) return now[at];
    // What is heard again after a hole in the sound alone, as after that of a cutaway, still goes with its picture above it.
    const isOwn = ({ linkId }: Clip) => linkId === clip.linkId;
    const isAfterHole = !clips.some((other) => other.kind === 'audio' && clipEnd(other) === clip.start && isOwn(other));
    return now[isAfterHole ? clips.findIndex((other) => other.kind !== 'audio' && isOwn(other) && overlap(other, clip)) : at] ?? now[at];
  });
  for (const [at, clip] of clips.entries()) clip.linkId = joined[at];
  return result;
}
