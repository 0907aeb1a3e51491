import type { ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames, framesToSeconds, rateFactor } from '../../../src/core/time/rational';
import type { SourceMoment } from './moment';
import { shownFrame } from './moment';

/** The rate at which an item's frames are counted: as interpreted, else the media's, else the one given. */
export function sourceRate<Rate extends Rational | undefined>(item: ProjectItem | undefined, timebase: Rate): Rational | Rate {
  return item?.interpret?.frameRate ?? item?.media?.video?.frameRate ?? timebase;
}

/** Seconds into the file at which one of the item's frames begins, whatever rate it is interpreted at. */
export function fileSeconds(item: ProjectItem | undefined, frame: number, timebase: Rational): number {
  return framesToSeconds(frame, item?.media?.video?.frameRate ?? sourceRate(item, timebase));
}

/** Seconds of the file that pass in a second of the clip: not 1 where the item's frame rate was reinterpreted. */
export function fileSpeed(item: ProjectItem | undefined): number {
  const own = item?.media?.video?.frameRate;
  const read = item?.interpret?.frameRate;
  return own && read ? (read.num * own.den) / (read.den * own.num) : 1;
}

/** The frame to fetch, and the one that blends into it by `mix`, 0 to 1. */
export interface ItemFrame {
  frame: number;
  blend?: { frame: number; mix: number };
}

/**
 * The item's frame at an instant of a clip's source. At another rate than the sequence's the nearest one is shown, so that slow motion
 * runs evenly; where time runs backwards, the one that begins where this one ends.
 */
export function itemFrameAt(source: SourceMoment, timebase: Rational, rate: Rational, blended = false): ItemFrame {
  const pace = rateFactor(timebase, rate);
  const isMixed = !Number.isInteger(pace);
  const backwards = source.backwards && !isMixed;
  const at = source.at * pace - (source.backwards && isMixed ? Math.min(1, pace) : 0);
  const shown = shownFrame({ at, backwards, nearest: !blended && (isMixed || source.nearest) });

  const convert = (frame: number) => convertFrames(frame, timebase, rate);
  const first = Math.max(0, convert(source.from));
  const last = Math.max(first, convert(source.to) - 1, convert(source.to - 1));
  const within = (frame: number) => Math.max(first, Math.min(last, frame));
  const frame = within(shown);
  if (!blended) return { frame };
  const next = within(backwards ? frame - 1 : frame + 1);
  const mix = backwards ? frame + 1 - at : at - frame;
  return next === frame || mix <= 0.001 ? { frame } : { frame, blend: { frame: next, mix } };
}
