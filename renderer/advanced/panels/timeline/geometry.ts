import { SNAP_PIXELS } from '../../../model/timeline/snap';
import type { TimelineViewState } from '../../core/state/timeline';

/** Pixels. */
export const TRACK_HEADER_WIDTH = 150;
export const RULER_HEIGHT = 26;
export const CAPTION_ROW_HEIGHT = 26;

/** Frames per pixel. */
const FINEST = 0.02;
const COARSEST = 600;

export const withinScales = (scale: number): number => Math.max(FINEST, Math.min(COARSEST, scale));

/** Pixels that things take at least, however short they are. */
export const NARROWEST = { clip: 2, transition: 4, cue: 3 };
/** Of a transition's block, at the top of its lane. */
export const TRANSITION_HEIGHT = 14;
/** Pixels of lane that are seen above and below a clip. */
export const CLIP_GAP = 1;

export type Zoomed = Pick<TimelineViewState, 'scale' | 'scroll'>;

/** Frames within which an edge is drawn to another. */
export const snapReach = ({ scale }: Pick<Zoomed, 'scale'>): number => Math.round(SNAP_PIXELS * scale);

/** Frames from the film's beginning to a place of the lanes, in pixels from their left edge; negative before it. */
export const framesTo = ({ scale, scroll }: Zoomed, x: number): number => Math.round((x + scroll) * scale);

/** The frame at a place of the lanes. */
export const frameAt = (view: Zoomed, x: number): number => Math.max(0, framesTo(view, x));

/** Where a frame lies, in pixels from the lanes' left edge. */
export const placeOf = ({ scale, scroll }: Zoomed, frame: number): number => frame / scale - scroll;

/** Frames. */
export interface Span {
  start: number;
  duration: number;
}

/** Pixels from the lanes' left edge. */
export function spanOf(view: Zoomed, { start, duration }: Span, least: number): { left: number; width: number } {
  return { left: placeOf(view, start), width: Math.max(least, duration / view.scale) };
}
