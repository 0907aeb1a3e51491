import type { Rgb } from '../../../../src/core/color/looks';
import type { PickerRequest } from '../state/color';
import type { DialogEntry } from '../state/notices';
import type { ToolId, TrimModeState } from '../state/timeline';
import { getState, set } from './store';

let opened = 0;

/** Opens a dialog above those that are open. */
export function openDialog(id: string, props?: DialogEntry['props']): void {
  const entry: DialogEntry = { key: ++opened, id, props };
  set(({ dialogs }) => ({ dialogs: [...dialogs, entry] }));
}

/** Closes every dialog with the id, or the top one. */
export function closeDialog(id?: string): void {
  set(({ dialogs }) => ({ dialogs: id === undefined ? dialogs.slice(0, -1) : dialogs.filter((entry) => entry.id !== id) }));
}

/** Opens the menu of what was clicked, at the pointer, in place of the browser's own. */
export function openContextMenu(
  surface: string, event: Pick<MouseEvent, 'clientX' | 'clientY' | 'preventDefault'>, target: Readonly<Record<string, unknown>>,
): void {
  event.preventDefault();
  set({ contextMenu: { surface, x: event.clientX, y: event.clientY, target } });
}

export function closeContextMenu(): void {
  if (getState().contextMenu) set({ contextMenu: null });
}

export const enterTrimMode = (trimMode: TrimModeState): void => set({ trimMode, focusedPanel: 'program-monitor' });

export function updateTrimMode(patch: Partial<TrimModeState>): void {
  const { trimMode } = getState();
  if (trimMode) set({ trimMode: { ...trimMode, ...patch } });
}

export function exitTrimMode(): void {
  if (getState().trimMode) set({ trimMode: null });
}

/** Arms an eyedropper: the next click on a monitor picks a colour. */
export const startPicker = (picker: PickerRequest): void => set({ picker });

export function cancelPicker(): void {
  if (getState().picker) set({ picker: null });
}

/** Hands the colour of a clicked pixel to the eyedropper that waits for one. Each takes one. */
export function applyPickedColor(color: Rgb): void {
  const { picker } = getState();
  cancelPicker();
  picker?.onPick(color);
}

export const setTool = (tool: ToolId): void => set({ tool });
