import type { MonitorSettings, SourceMonitorState } from '../state/monitors';
import { getState, set } from './store';

/** All monitors share their settings. */
export const changeMonitor = (settings: Partial<MonitorSettings>): void => set(({ monitor }) => ({ monitor: { ...monitor, ...settings } }));

export const changeSource = (source: Partial<SourceMonitorState>): void => set((state) => ({ source: { ...state.source, ...source } }));

/** Whether edits take only this part of the source. */
export const takesOnly = ({ takeVideo, takeAudio }: SourceMonitorState, part: 'takeVideo' | 'takeAudio'): boolean =>
  takeVideo !== takeAudio && (part === 'takeVideo' ? takeVideo : takeAudio);

/** Lets edits take only this part of the source; asked once more, both again. */
export function takeOnly(part: 'takeVideo' | 'takeAudio'): void {
  const isOver = takesOnly(getState().source, part);
  changeSource({ takeVideo: isOver, takeAudio: isOver, [part]: true });
}
