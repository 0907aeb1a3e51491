import type { TimelineViewState } from '../../core/state/timeline';
import { getState, set } from '../../core/store/store';
import { placeOf, withinScales } from './geometry';
import { stage } from './stage';

const change = (patch: Partial<TimelineViewState>): void => set(({ timelineView }) => ({ timelineView: { ...timelineView, ...patch } }));

/** Scrolls along the film, to pixels of the present scale. */
export function scrollTo(scroll: number): void {
  const to = Math.max(0, scroll);
  if (to !== getState().timelineView.scroll) change({ scroll: to });
}

/** Shows so many frames on each pixel, and holds what is seen at a place of the lanes, in pixels from their left edge. */
export function zoomTo(scale: number, x: number): void {
  const { scale: before, scroll } = getState().timelineView;
  if (scale !== before) change({ scale, scroll: Math.max(0, (x + scroll) * before / scale - x) });
}

/**
 * Shows `factor` times as many frames, as far as hands may zoom, and holds what is seen at a place of the lanes, in pixels from their left
 * edge.
 */
export const zoomBy = (factor: number, x: number): void => zoomTo(withinScales(getState().timelineView.scale * factor), x);

/** Where keys and buttons zoom: at the playhead if it is in sight, else in the middle. */
export function placeLookedAt(): number {
  const { playhead, timelineView } = getState();
  const { width } = stage.get();
  const x = placeOf(timelineView, playhead);
  return x >= 0 && x <= width ? x : width / 2;
}

/** Shows the film from a frame on. */
export function showFrom(frame: number, scale: number): void {
  const next = withinScales(scale);
  change({ scale: next, scroll: Math.max(0, frame) / next });
}

/** Brings a playhead that is out of sight into the middle of the lanes, so many pixels wide. */
export function showPlayhead(width = stage.get().width): void {
  const { playhead, timelineView } = getState();
  const { scale } = timelineView;
  const x = placeOf(timelineView, playhead);
  // At the edge, the frame under the pointer may begin beside it.
  if (x < -1 / scale || x > width + 1 / scale) scrollTo(playhead / scale - width / 2);
}

/** The frame at which something snaps; null for none. */
export function showSnap(snapIndicator: number | null): void {
  if (snapIndicator !== getState().timelineView.snapIndicator) change({ snapIndicator });
}
