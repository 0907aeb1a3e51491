import type { DragEvent } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { isProjectFile } from '../../../../../src/core/project/endings';
import { pathForFile } from '../../../../bridge/files';
import { moveItems } from '../../../../model/placing/projectItems';
import { dragDataOf } from '../../../core/dragData';
import { mutate } from '../../../core/store/edits';
import { draggedItems } from '../../../core/store/selection';
import { getState } from '../../../core/store/store';
import { bringIn } from '../../../media/ingest/importFiles';

/**
 * What a bin does with what is dragged onto it: it takes files, also those from outside, and an item, with a selected one all
 * that are selected.
 */
export function dropOnBin(binId: string, { dataTransfer }: Pick<DragEvent, 'dataTransfer'>): (() => void) | undefined {
  if (getState().project.items[binId]?.kind !== 'bin') return undefined;
  // They are told only when they are dropped. The window opens projects, wherever that is.
  const files = [...dataTransfer.files];
  if (dataTransfer.types.includes('Files') && !files.some(({ name }) => isProjectFile(name))) {
    return () => bringIn(files.map(pathForFile).filter(Boolean), binId);
  }
  const dragged = dragDataOf(dataTransfer);
  if (dragged?.kind === 'files') return () => bringIn(dragged.value, binId);
  if (dragged?.kind !== 'item' || dragged.value === binId) return undefined;
  const moving = draggedItems(dragged.value);
  return () => void mutate(t('Move to Bin'), (changed) => moveItems(changed, moving, binId).length > 0);
}
