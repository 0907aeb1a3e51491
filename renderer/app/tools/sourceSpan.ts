import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { seqOf } from '../../model/simple/lanes';
import { sourceStart } from '../../model/time/clipSpeed';
import { fileSpeed } from '../../model/time/itemTime';
import { itemOf } from '../../model/time/shownClip';
import { hasSpeedRamp, playedExactly, rampTime, remapTime } from '../../model/time/speedRamp';

/** Source frames of a clip, counted like its in-point, that pass in a second of its file. */
export function framesASecond(project: Project, clip: Clip, { settings: { timebase: { num, den } } } = seqOf(project)): number {
  const item = itemOf(project, clip.itemId);
  return num / den / fileSpeed(item);
}

/** The part of its file that a clip uses, in seconds. Of a held picture, that one frame. */
export function usedSpan(clip: Clip, perSecond: number): { start: number; seconds: number } {
  const held = clip.kind === 'audio' ? undefined : clip.frameHold;
  return { start: (held?.frame ?? sourceStart(clip)) / perSecond, seconds: (held ? 1 : playedExactly(clip)) / perSecond };
}

/** The part of its file that a sound plays between two frames from its start, in seconds. */
export function heardSpan(clip: Clip, perSecond: number, from: number, to: number): { start: number; seconds: number } {
  const passed = (frame: number) => (hasSpeedRamp(clip) ? remapTime(clip, frame) : frame * clip.speed.rate);
  const [first, last] = [passed(from), passed(to)];
  const skipped = clip.speed.reverse ? playedExactly(clip) - last : first;
  return { start: (sourceStart(clip) + skipped) / perSecond, seconds: (last - first) / perSecond };
}

/**
 * Where the part between two seconds of its file lies in a clip, in whole frames from the clip's start, also outside
 * it. In a reversed clip its end comes first.
 */
export function playedFrames(clip: Clip, perSecond: number, from: number, to: number): [from: number, to: number] {
  const { reverse } = clip.speed;
  const frame = (seconds: number) => {
    const position = seconds * perSecond - sourceStart(clip);
    const passed = reverse ? playedExactly(clip) - position : position;
    return Math.round(rampTime(clip, passed));
  };
  return reverse ? [frame(to), frame(from)] : [frame(from), frame(to)];
}
