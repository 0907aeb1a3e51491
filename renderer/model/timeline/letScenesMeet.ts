import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { sceneTrack } from './captionsInStep';
import { moveEdge } from './edges';
import type { FrameRange, Hole } from './gaps';
import { roomAt } from './gaps';
import { pictureBeside } from './links';
import { clipEnd } from './lookup';
import type { RippleFrom } from './ripple';
import { rippleLimit, shiftTogether, withLinked } from './ripple';

/** The clips on both sides of a hole that would overlap once it has closed, and the frame at which they are to meet then. */
interface Joint {
  before?: Clip;
  after: Clip;
  frame: number;
}

/** Whether two sounds are those of the scenes beside a hole. One that ran on below most of it isn't, as an interview. */
function areOfScenes(sequence: Sequence, track: Track, before: Clip | undefined, after: Clip, [from, to]: FrameRange): boolean {
  const overhang = Math.max(before ? clipEnd(before) - from : 0, to - after.start);
  if (2 * overhang > to - from) return false;
  const [last, next] = [before && pictureBeside(sequence, { clip: before, track }), pictureBeside(sequence, { clip: after, track })];
  return !!next && next.start >= to && (!before || (!!last && clipEnd(last) <= from));
}

/**
 * What reaches over one cut still does, and the other clip gives the frames: a sound that ends late or begins early, a title that begins
 * early. A title that ends late lay over what goes, and makes way, as what lay over nothing else does for the clip before it. Where both reach
 * over, as cutaways do, they meet at the cut. None loses more than half.
 */
function jointAt(sequence: Sequence, { track, frame: first }: RippleFrom, hole: FrameRange): Joint | undefined {
  const [from, to] = hole;
  const after = track.clips.find(({ start }) => start >= first);
  const before = track.clips.findLast(({ start }) => start < first);
  const isSound = track.kind === 'audio';
  if (!after || (isSound ? !areOfScenes(sequence, track, before, after, hole) : track === sceneTrack(sequence))) return undefined;
  const isLate = !!before && clipEnd(before) > from;
  const isLeftBehind = !isSound && !!before && clipEnd(after) <= to;
  const meeting = isSound && isLate ? clipEnd(before) : Math.max(isLeftBehind ? clipEnd(before) : 0, after.start - (to - from));
  const frame = isLate && after.start < to ? from : meeting;
  const isShort = (before && frame - before.start < before.duration / 2) || clipEnd(after) - (frame + to - from) < after.duration / 2;
  return isShort ? undefined : { before, after, frame };
}

/** Trims what would overlap once a hole has closed. Where anything else keeps the scenes apart, all stays as it is. */
function makeWay(sequence: Sequence, moving: readonly RippleFrom[], hole: FrameRange): void {
  const length = hole[1] - hole[0];
  const joints = moving.filter(({ track, frame }) => roomAt(track, frame) < length).map((start) => jointAt(sequence, start, hole));
  if (!joints.every((joint) => joint !== undefined)) return;
  for (const { before, after, frame } of joints) {
    if (before && clipEnd(before) > frame) moveEdge(sequence, before, 'out', frame - clipEnd(before));
    if (after.start < frame + length) moveEdge(sequence, after, 'in', frame + length - after.start);
  }
}

/**
 * Closes a hole with what starts behind it, and with what is linked to that, as far as all tracks allow. Where pictures went, the scenes
 * on both sides meet, also if their sounds or titles reach over the cuts. Answers how far they went.
 */
export function letScenesMeet(sequence: Sequence, { range, tracks }: Hole, starts: readonly RippleFrom[]): number {
  const moving = withLinked(sequence, starts) ?? [];
  const delta = range[0] - range[1];
  if (tracks.every(({ kind }) => kind === 'audio')) return shiftTogether(moving, rippleLimit(moving, delta));
  makeWay(sequence, moving, range);
  return shiftTogether(moving, delta);
}
