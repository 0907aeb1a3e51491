import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { sceneTrack } from './captionsInStep';
import type { FrameRange } from './gaps';
import { roomAt } from './gaps';
import { linkPartners } from './links';
import { clipEnd, placedClip } from './lookup';
import { moveHead, moveTail } from './trim';

/** The clips on both sides of a hole that would overlap once it has closed, and the frame at which they are to meet then. */
interface Joint {
  before?: Clip;
  after: Clip;
  frame: number;
}

const pictureOf = (sequence: Sequence, sound: Clip): Clip | undefined =>
  linkPartners(sequence, sound).find(({ id }) => placedClip(sequence, id)?.track.kind === 'video');

/**
 * Sound that ended later than its picture, or begins earlier, still does: the other scene's gives the frames. Where both do, they meet
 * at the cut. Nothing for sounds that belong to no scene, or that ran on below what goes, as an interview does.
 */
function soundsAt(sequence: Sequence, { clips }: Track, [from, to]: FrameRange): Joint | undefined {
  const after = clips.find(({ start }) => start >= from);
  const before = clips.findLast(({ start }) => start < from);
  if (!after || after.start - (before ? clipEnd(before) : 0) >= to - from) return undefined;
  if ((pictureOf(sequence, after)?.start ?? 0) < to) return undefined;
  const pictureBefore = before && pictureOf(sequence, before);
  if (before && (!pictureBefore || clipEnd(pictureBefore) > from)) return undefined;
  const late = before ? Math.max(0, clipEnd(before) - from) : 0;
  const early = Math.max(0, to - after.start);
  if (Math.max(late, early) > (to - from) / 4) return undefined;
  const frame = Math.max(0, late > 0 && early > 0 ? from : from + late - early);
  return frame > (before?.start ?? -1) && frame + to - from < clipEnd(after) ? { before, after, frame } : undefined;
}

/**
 * A title or a grade that reaches over what goes stays over the rest of its shot, and makes way for the next one. Where that reaches over
 * the cut too, as cutaways do, they meet there. At the film's start, the next one begins later. None loses more than half.
 */
function titlesAt({ clips }: Track, first: number, [from, to]: FrameRange): Joint | undefined {
  const after = clips.find(({ start }) => start >= first);
  const before = clips.findLast(({ start }) => start < first);
  if (!after) return undefined;
  const meetAtCut = before && clipEnd(before) > from && after.start < to;
  const frame = meetAtCut ? from : Math.max(0, after.start - (to - from));
  const isShort = (before && frame - before.start < before.duration / 2) || clipEnd(after) - (frame + to - from) < after.duration / 2;
  return isShort ? undefined : { before, after, frame };
}

/**
 * Makes room on the tracks for two scenes to meet where what lay between them goes, and what starts at or after `closing` follows. Where
 * anything else keeps them apart, all stays as it is.
 */
export function letScenesMeet(sequence: Sequence, tracks: readonly Track[], hole: FrameRange, closing: (track: Track) => number): void {
  const [from, to] = hole;
  const film = sceneTrack(sequence);
  const joints: Joint[] = [];
  for (const track of tracks) {
    const first = closing(track);
    const isShort = roomAt(track, first) < to - from;
    const joint = track.kind === 'audio' ? soundsAt(sequence, track, hole) : isShort && track !== film ? titlesAt(track, first, hole) : undefined;
    if (joint) joints.push(joint);
    else if (isShort) return;
  }
  for (const { before, after, frame } of joints) {
    if (before && clipEnd(before) > frame) moveTail(before, frame - clipEnd(before));
    if (after.start < frame + to - from) moveHead(after, frame + to - from - after.start);
  }
}
