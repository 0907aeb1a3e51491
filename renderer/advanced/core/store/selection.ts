import type { Selection } from '../state/selection';
import { emptySelection } from '../state/selection';
import { getState, set } from './store';

export function setSelection(patch: Partial<Selection>): void {
  set(({ selection }) => ({ selection: { ...selection, ...patch } }));
}

export const clearSelection = (): void => set({ selection: emptySelection() });

/** Selects something of the film, and nothing else of it: Delete means that, and no clip that was selected before. */
export const selectOnly = (chosen: Partial<Omit<Selection, 'itemIds'>>): void =>
  setSelection({ clipIds: [], focusedClipId: null, layerIds: [], transitionIds: [], cueIds: [], gap: null, ...chosen });

export const selectCues = (...cueIds: readonly string[]): void => selectOnly({ cueIds: [...cueIds] });

/**
 * Selects clips, or adds them to those that are selected, and no transition, caption or gap: panels and Delete would take those
 * instead. The last clip gets the focus.
 */
export function selectClips(clipIds: readonly string[], add = false): void {
  set(({ selection }) => {
    const all = add ? [...new Set([...selection.clipIds, ...clipIds])] : [...clipIds];
    return { selection: { ...selection, clipIds: all, focusedClipId: all.at(-1) ?? null, transitionIds: [], cueIds: [], gap: null } };
  });
}

/** Selects clips that are given in the order of their tracks. The first one gets the focus: of a picture and its sound, the picture. */
export function selectInOrder(clipIds: readonly string[]): void {
  selectClips(clipIds);
  setSelection({ focusedClipId: clipIds[0] ?? null });
}

/** The project items that are dragged by one of them: with a selected one, all that are selected. */
export function draggedItems(itemId: string): readonly string[] {
  const { itemIds } = getState().selection;
  return itemIds.includes(itemId) ? itemIds : [itemId];
}
