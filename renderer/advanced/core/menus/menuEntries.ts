import { commandById } from '../commands/catalogue/catalogue';
import { set } from '../store/store';
import type { PanelId } from '../workspace/panels';
import type { ContextMenuEntry, ContextMenuState } from './contextMenu';
import { CONTEXT_MENUS, MENU_SEPARATOR } from './contextMenus';

/** What the menu button of a panel offers, besides closing and maximising it. Other panels have that alone. */
export const PANEL_MENU_SURFACES: Partial<Record<PanelId, keyof typeof CONTEXT_MENUS>> = {
  project: 'project-empty',
  timeline: 'timeline-empty',
  'program-monitor': 'program-monitor',
  'source-monitor': 'source-monitor',
  'reference-monitor': 'program-monitor',
  'effect-controls': 'effect-controls',
  'ruzudod-scopes': 'ruzudod-scopes',
  markers: 'markers-panel',
  history: 'history-panel',
  effects: 'effects-panel',
};

const entriesOf = (surface = ''): readonly ContextMenuEntry[] | undefined =>
  (CONTEXT_MENUS as Readonly<Record<string, readonly ContextMenuEntry[]>>)[surface];

/** The entries of a panel's menu. */
export function contextMenuEntries(surface?: string): ContextMenuEntry[] {
  const own = entriesOf(surface);
  return [...own ? [...own, MENU_SEPARATOR] : [], ...CONTEXT_MENUS['panel-tab']];
}

export const menuEntryLabel = ({ id, label }: ContextMenuEntry): string => label ?? commandById(id)?.label ?? id;

/** Opens the menu of a docked panel below its button. */
export function openPanelMenu(panel: PanelId, frameId: string, { left, bottom }: Pick<DOMRect, 'left' | 'bottom'>): void {
  const surface = PANEL_MENU_SURFACES[panel];
  set({ contextMenu: {
    surface: surface ?? 'panel-tab', x: left, y: bottom + 2, target: { panel, frameId }, entries: contextMenuEntries(surface),
  } });
}

/** What a context menu offers. */
export const shownEntries = ({ surface, entries }: ContextMenuState): readonly ContextMenuEntry[] => entries ?? entriesOf(surface) ?? [];
