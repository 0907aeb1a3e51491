import type { ProjectItem } from '../../../../src/core/model/project';
import type { Rational } from '../../../../src/core/time/rational';
import { framesToSeconds, secondsToFrames } from '../../../../src/core/time/rational';
import { fileSpeed } from '../../../model/time/itemTime';
import { isStill } from '../../../model/media/media';

/** The length of an item's file in frames of the sequence, as it was recorded. A subclip's file is longer than the subclip. */
export function itemSequenceFrames({ kind, media, durationFrames, frameRate }: ProjectItem, timebase: Rational): number {
  const seconds = durationFrames === undefined || kind === 'subclip'
    ? media?.durationSeconds ?? 0
    : framesToSeconds(durationFrames, frameRate ?? timebase);
  return Math.max(1, secondsToFrames(seconds, timebase));
}

/** A photo has no end, but other programs want a length: no clip of one is longer. */
const PHOTO_SECONDS = 12 * 3600;

/** The length of an item's file as other programs are told it, in frames of the sequence. */
export const toldFrames = (item: ProjectItem, timebase: Rational): number =>
  (isStill(item) ? secondsToFrames(PHOTO_SECONDS, timebase) : itemSequenceFrames(item, timebase));

/** Frames that clips can take of an item's file, counted like `Clip.inPoint`. Nothing limits a photo. */
export const sourceFrames = (item: ProjectItem, timebase: Rational): number | undefined =>
  (isStill(item) ? undefined : Math.floor(itemSequenceFrames(item, timebase) / fileSpeed(item)));
