import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Clip } from '../../../../src/core/model/clip';
import type { Track } from '../../../../src/core/model/sequence';
import type { Transition } from '../../../../src/core/model/transitions';
import type { TrimSide } from '../../../model/timeline/trim';
import type { TimelineViewState } from '../../core/state/timeline';
import { placeOf } from './geometry';
import type { Row } from './rows';
import { rowAt } from './rows';

/** Pixels inside a clip's ends in which a press trims it. */
const TRIM_ZONE = 8;
/** Pixels that things take at least, however short they are. */
export const NARROWEST = { clip: 2, transition: 4, cue: 3 };
/** Of a transition's block, at the top of its lane. */
export const TRANSITION_HEIGHT = 14;

export interface ClipThing {
  kind: 'clip';
  clip: Clip;
  track: Track;
  /** The end that the pointer is near. */
  near?: TrimSide;
}

/** What lies under the pointer. */
export type Thing =
  | ClipThing
  | { kind: 'transition'; transition: Transition; track: Track }
  | { kind: 'cue'; cue: CaptionCue; trackId: string }
  | { kind: 'lane'; row: Row };

type Zoomed = Pick<TimelineViewState, 'scale' | 'scroll'>;

interface Span {
  start: number;
  duration: number;
}

/** Pixels from the lanes' left edge. */
export function spanOf(view: Zoomed, { start, duration }: Span, least: number): { left: number; width: number } {
  return { left: placeOf(view, start), width: Math.max(least, duration / view.scale) };
}

/** The last of the items whose box covers a place. */
function itemUnder<Item extends Span>(items: readonly Item[], view: Zoomed, x: number, least: number): Item | undefined {
  return items.findLast((item) => {
    const { left, width } = spanOf(view, item, least);
    return x >= left && x < left + width;
  });
}

/** Near both ends of a narrow clip, the first counts. */
function nearEnd(view: Zoomed, clip: Clip, x: number): TrimSide | undefined {
  const { left, width } = spanOf(view, clip, NARROWEST.clip);
  if (x - left < TRIM_ZONE) return 'in';
  return left + width - x < TRIM_ZONE ? 'out' : undefined;
}

/** What lies at a place of the lanes; pixels from their left edge, and from the first row's upper one. */
export function thingAt(rows: readonly Row[], view: Zoomed, x: number, y: number): Thing | undefined {
  const row = x >= 0 ? rowAt(rows, y) : undefined;
  if (!row) return undefined;
  if (row.kind === 'caption') {
    const cue = itemUnder(row.track.cues, view, x, NARROWEST.cue);
    return cue ? { kind: 'cue', cue, trackId: row.track.id } : { kind: 'lane', row };
  }
  const { track } = row;
  const transition = y - row.top <= TRANSITION_HEIGHT ? itemUnder(track.transitions, view, x, NARROWEST.transition) : undefined;
  if (transition) return { kind: 'transition', transition, track };
  const clip = itemUnder(track.clips, view, x, NARROWEST.clip);
  return clip ? { kind: 'clip', clip, track, near: nearEnd(view, clip, x) } : { kind: 'lane', row };
}
