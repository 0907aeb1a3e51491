import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/**
 * Until its first page is drawn, the browser fills a window with the colour of the desktop's GTK theme: a white flash in
 * a dark program. A theme of our own, for this one process, gives it the program's colour from the first moment.
 */

const NAME = 'Window';
const MIDDLE = 128;

const isDark = (color: string) => Number.parseInt(color.slice(3, 5), 16) < MIDDLE;

const themeFor = (color: string) => `@import url("resource:///org/gtk/libgtk/theme/Adwaita/gtk-contained${isDark(color) ? '-dark' : ''}.css");
window, .background, headerbar, .titlebar, .view, textview, textview text { background: ${color}; }
`;

/** Writes the theme into a folder and answers the environment that makes a process use it. */
export function blankThemeEnvironment(folder: string, color: string): Record<string, string> {
  const place = path.join(folder, 'themes', NAME, 'gtk-3.0');
  mkdirSync(place, { recursive: true });
  writeFileSync(path.join(place, 'gtk.css'), themeFor(color));
  const shared = process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${folder}:${shared}` };
}
