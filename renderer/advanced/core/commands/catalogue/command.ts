/** What the person sees of a command: its words, its place in the menus, its key. What it does is in `commandRegistry`. */
export interface Command {
  /** Dotted; the first part names the family. */
  id: string;
  /** Not unique: "Enable" stands in two menus. */
  label: string;
  /** Names of the menus that lead to it; none for tools, playback and other commands without a place in the menu bar. */
  menu: readonly string[];
  /** "submenu": opens a list of recent files. */
  kind: 'item' | 'checkbox' | 'radio' | 'submenu';
  /** The default chord, such as "Ctrl+Shift+S". */
  shortcut?: string;
  /** The panel in which alone the default chord holds. */
  shortcutScope?: string;
  /** A line parts it from the items before it when their group was another. Absent: the group of those before it. */
  group?: number;
  /** Tooltip. */
  description?: string;
}

export const makeCommand = (
  id: string, label: string, menu: readonly string[], options: Partial<Omit<Command, 'id' | 'label' | 'menu'>> = {},
): Command => ({ id, label, menu, kind: 'item', ...options });
