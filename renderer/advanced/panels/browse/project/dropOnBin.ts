import type { DragEvent } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { moveItems } from '../../../../model/editing/projectItems';
import { dragDataOf } from '../../../core/dragData';
import { mutate } from '../../../core/store/edits';
import { getState } from '../../../core/store/store';

/** What a bin does with what is dragged onto it: it takes an item, and with a selected one all that are selected. */
export function dropOnBin(binId: string, { dataTransfer }: DragEvent): (() => void) | undefined {
  const { project, selection: { itemIds } } = getState();
  const dragged = dragDataOf(dataTransfer);
  if (dragged?.kind !== 'item' || dragged.value === binId || project.items[binId]?.kind !== 'bin') return undefined;
  const moving = itemIds.includes(dragged.value) ? itemIds : [dragged.value];
  return () => void mutate(t('Move to Bin'), (changed) => moveItems(changed, moving, binId).length > 0);
}
