import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { sortClips, trimTo } from '../timeline/cutting';
import { allTracks, clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { jointsOf, restoreJoints } from './joints';
import { mainTrack, seqOf } from './lanes';
import { advancedEdited } from './project';
import { makeRoomForSound } from './soundRoom';

/** Frames left empty in front of a clip, by its id. */
type Gaps = ReadonlyMap<string, number>;

function gapsOf({ clips }: Track): Gaps {
  let end = 0;
  return new Map(forReading(clips).map((clip) => {
    const gap = clip.start - end;
    end = clipEnd(clip);
    return [clip.id, gap];
  }));
}

/** Lays the main lane's clips one after the other, in the order of their list. */
function packMainLane(lane: Track, gaps?: Gaps): void {
  let end = 0;
  for (const [at, { id, start, duration }] of forReading(lane.clips).entries()) {
    const place = end + (gaps?.get(id) ?? 0);
    if (place !== start) lane.clips[at]!.start = place;
    end = place + duration;
  }
}

/** Where the picture of each link starts. */
function pictureStarts(sequence: Sequence): Map<string, number> {
  const starts = new Map<string, number>();
  for (const { clips } of forReading(sequence).videoTracks) {
    for (const { linkId, start } of clips) if (linkId && !starts.has(linkId)) starts.set(linkId, start);
  }
  return starts;
}

/** Moves a sound with its picture. What would lie before the film's beginning is cut off. */
function carry(clip: Clip, distance: number): void {
  clip.start += distance;
  if (clip.start >= 0) return;
  if (clipEnd(clip) > 0) trimTo(clip, 0, clipEnd(clip));
  else clip.start = 0;
}

function carrySounds(sequence: Sequence, before: ReadonlyMap<string, number>, after: ReadonlyMap<string, number>): void {
  for (const track of sequence.audioTracks) {
    for (const [at, { linkId = '' }] of forReading(track.clips).entries()) {
      const distance = (after.get(linkId) ?? 0) - (before.get(linkId) ?? 0);
      if (distance !== 0 && after.has(linkId)) carry(track.clips[at]!, distance);
    }
    sortClips(track);
  }
}

function arrangeLanes<T>(sequence: Sequence, gaps: Gaps | undefined, edit: (sequence: Sequence) => T): T {
  const joints = jointsOf(sequence);
  const startsBefore = pictureStarts(sequence);
  const result = edit(sequence);
  // The sound of a new picture was put where the edit put the picture.
  const before = new Map([...pictureStarts(sequence), ...startsBefore]);
  packMainLane(mainTrack(sequence), gaps);
  carrySounds(sequence, before, pictureStarts(sequence));
  makeRoomForSound(sequence);
  for (const track of allTracks(sequence)) restoreJoints(track, joints);
  return result;
}

/**
 * Runs an edit of clips and puts the film in order again: the main lane is packed in the order of its list, a picture's
 * own sound goes as far as the picture went, sounds in its way make room, and transitions stay with the clip before
 * their cut. Everything that adds, moves, resizes or removes clips runs in it, and leaves all that to it.
 *
 * In a project that the advanced editor has had, the main lane's clips keep the gaps in front of them.
 */
export function arrange<T>(project: Project, edit: (sequence: Sequence) => T): T {
  const sequence = seqOf(project);
  return arrangeLanes(sequence, advancedEdited(project) ? gapsOf(mainTrack(sequence)) : undefined, edit);
}

/** Closes the main lane's gaps, whatever left them. */
export function compact(sequence: Sequence): void {
  arrangeLanes(sequence, undefined, () => sortClips(mainTrack(sequence)));
}
