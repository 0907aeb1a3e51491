import type { AppSettings } from './settings';

export type Theme = 'dark' | 'light';

/** Colour of a window before its page is drawn. */
export const BACKGROUNDS: Readonly<Record<Theme, string>> = { dark: '#10142b', light: '#ffffff' };

export const effectiveTheme = (setting: AppSettings['theme'], systemIsDark = false): Theme =>
  (setting === 'system' ? (systemIsDark ? 'dark' : 'light') : setting);
