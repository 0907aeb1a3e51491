import type { MonitorSettings, SourceMonitorState } from '../state/monitors';
import { set } from './store';

/** All monitors share their settings. */
export const changeMonitor = (settings: Partial<MonitorSettings>): void => set(({ monitor }) => ({ monitor: { ...monitor, ...settings } }));

export const changeSource = (source: Partial<SourceMonitorState>): void => set((state) => ({ source: { ...state.source, ...source } }));
