import type { ProjectItem } from '../../../src/core/model/project';
import { itemRate } from '../../model/editing/sourceMarks';
import { itemDurationFrames } from '../../model/timeline/items';
import { activeSequence, setPlayhead } from '../core/store/edits';
import { getState, set } from '../core/store/store';

/** What has a playhead: the active sequence, or the clip in the source monitor. */
export type TransportTarget = 'program' | 'source';

const itemInSource = (): ProjectItem | undefined => {
  const { project, source } = getState();
  return source.itemId === null ? undefined : project.items[source.itemId];
};

const playheadOf = (target: TransportTarget) => (target === 'source' ? getState().source.playhead : getState().playhead);

/** The program's playhead may lie behind the last clip, the source's on its last frame at most. */
function place(frame: number, target: TransportTarget): void {
  if (target === 'program') {
    setPlayhead(frame);
    return;
  }
  const item = itemInSource();
  if (!item) return;
  const { project, source } = getState();
  const length = itemDurationFrames(project, item, itemRate(project, item));
  set({ source: { ...source, playhead: Math.max(0, Math.min(Math.round(frame), length - 1)) } });
}

/** Moves a playhead. Ganged monitors move by the same number of frames. */
export function seek(frame: number, target: TransportTarget = 'program'): void {
  const hasFilm = target === 'program' ? activeSequence() !== null : itemInSource() !== undefined;
  if (!hasFilm || !Number.isFinite(frame)) return;
  const before = playheadOf(target);
  place(frame, target);
  const other = target === 'program' ? 'source' : 'program';
  if (getState().monitor.gang) place(playheadOf(other) + playheadOf(target) - before, other);
}

/** Moves the program's playhead while a hand drags it. */
export const scrub = (frame: number): void => seek(frame);
