export interface ContextMenuEntry {
  /** A command; an action that begins with "@", with its choice after a colon; or "separator". */
  id: string;
  /** Takes the place of the command's own label. */
  label?: string;
  /** Makes the entry a submenu. */
  items?: ContextMenuEntry[];
}

/** The open context menu or panel menu. */
export interface ContextMenuState {
  /** What was clicked, such as "timeline-clip". */
  surface: string;
  /** Pixels of the window. */
  x: number;
  y: number;
  /** What the menu acts on, told by whoever opened it. */
  target: Readonly<Record<string, unknown>>;
  /** Absent: those of the surface. */
  entries?: ContextMenuEntry[];
}
