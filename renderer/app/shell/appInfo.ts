import { createContext, useContext } from 'react';
import type { AppSettings } from '../../../src/core/model/settings';

/** What the main process says of the program. */
export interface AppInfo {
  name: string;
  version: string;
  copyright: string;
  /** The theme in force, never "system". */
  theme: 'dark' | 'light';
  platform: string;
}

export interface AppContext {
  info: AppInfo;
  settings: AppSettings;
  /** Sends the change and keeps the settings as the main process stored them. */
  changeSettings(change: Partial<AppSettings>): Promise<AppSettings>;
}

export const AppInfoContext = createContext<AppContext | null>(null);

/** The program's facts and settings, for every screen. */
export function useApp(): AppContext {
  const context = useContext(AppInfoContext);
  if (!context) throw new Error('No application around this component');
  return context;
}
