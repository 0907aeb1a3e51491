import type { Marks } from '../../../model/timeline/marks';
import { marksOf } from '../../../model/timeline/marks';
import type { MonitorSettings, SourceMonitorState } from '../state/monitors';
import { adjustProject } from './edits';
import { getState, set } from './store';

/** All monitors share their settings. */
export const changeMonitor = (settings: Partial<MonitorSettings>): void => set(({ monitor }) => ({ monitor: { ...monitor, ...settings } }));

export const changeSource = (source: Partial<SourceMonitorState>): void => set((state) => ({ source: { ...state.source, ...source } }));

/** What is marked of an item; of the one that is open, what the source monitor shows. */
export const marksOfItem = (itemId: string | null, { source, project } = getState()): Marks =>
  (itemId === source.itemId && source.clipMarks) || marksOf(project.items[itemId ?? '']);

/** Marks the open item, which keeps that in the project's file: selects are a day's work. */
export function markSource(marks: Partial<Marks>): void {
  const { itemId } = getState().source;
  const marked = { ...marksOfItem(itemId), ...marks };
  adjustProject(({ items }) => { Object.assign(items[itemId!]!, marked); });
  changeSource({ clipMarks: null });
}

/** Whether edits take only this part of the source. */
export const takesOnly = ({ takeVideo, takeAudio }: SourceMonitorState, part: 'takeVideo' | 'takeAudio'): boolean =>
  takeVideo !== takeAudio && (part === 'takeVideo' ? takeVideo : takeAudio);

/** Lets edits take only this part of the source; asked once more, both again. */
export function takeOnly(part: 'takeVideo' | 'takeAudio'): void {
  const isOver = takesOnly(getState().source, part);
  changeSource({ takeVideo: isOver, takeAudio: isOver, [part]: true });
}
