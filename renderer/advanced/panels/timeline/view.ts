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

/**
 * Shows so many frames on each pixel. The place in pixels stays, which in a long film lies minutes from where it was: a playhead
 * in sight is followed.
 */
export function zoomTo(scale: number): void {
  if (scale === getState().timelineView.scale) return;
  const follows = seesPlayhead(stage.get().width);
  change({ scale });
  if (follows) showPlayhead();
}

/** Shows `factor` times as many frames on each pixel. */
export const zoomBy = (factor: number): void => zoomTo(withinScales(getState().timelineView.scale * factor));

/** Shows the film from a frame on. */
export function showFrom(frame: number, scale: number): void {
  const next = withinScales(scale);
  change({ scale: next, scroll: Math.max(0, frame) / next });
}

function seesPlayhead(width: number): boolean {
  const { playhead, timelineView } = getState();
  const x = placeOf(timelineView, playhead);
  // At the edge, the frame under the pointer may begin beside it.
  const frame = 1 / timelineView.scale;
  return x >= -frame && x <= width + frame;
}

/** Brings a playhead that is out of sight into the middle of the lanes, so many pixels wide. */
export function showPlayhead(width = stage.get().width): void {
  const { playhead, timelineView: { scale } } = getState();
  if (!seesPlayhead(width)) scrollTo(playhead / scale - width / 2);
}

/** The frame at which something snaps; null for none. */
export function showSnap(snapIndicator: number | null): void {
  if (snapIndicator !== getState().timelineView.snapIndicator) change({ snapIndicator });
}
