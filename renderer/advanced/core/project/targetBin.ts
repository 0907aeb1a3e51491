import { getState } from '../store/store';

/** The bin that new items go to: the one shown, or the nearest real one around it. Within an edit, give its draft. */
export function targetBin({ items, rootBinId } = getState().project): string {
  let shown = items[getState().currentBinId];
  while (shown && shown.kind !== 'bin') shown = items[shown.parentId ?? ''];
  return shown?.id ?? rootBinId;
}
