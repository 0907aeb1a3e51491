import type { TimelineViewState } from '../../core/state/timeline';

/** Pixels. */
export const TRACK_HEADER_WIDTH = 150;
export const RULER_HEIGHT = 26;
export const CAPTION_ROW_HEIGHT = 26;

/** Frames per pixel. */
const FINEST = 0.02;
const COARSEST = 600;

export const withinScales = (scale: number): number => Math.max(FINEST, Math.min(COARSEST, scale));

type Zoomed = Pick<TimelineViewState, 'scale' | 'scroll'>;

/** The frame at a place of the lanes, in pixels from their left edge. */
export const frameAt = ({ scale, scroll }: Zoomed, x: number): number => Math.max(0, Math.round((x + scroll) * scale));

/** Where a frame lies, in pixels from the lanes' left edge. */
export const placeOf = ({ scale, scroll }: Zoomed, frame: number): number => frame / scale - scroll;
