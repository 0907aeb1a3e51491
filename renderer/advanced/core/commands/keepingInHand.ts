import { findLayer } from '../../../model/titles/layerTree';
import { setSelection } from '../store/selection';
import { getState } from '../store/store';
import { editedTitle } from './subjects';

/**
 * Undo and redo let go of what is selected. The clip that somebody grades or gives effects stays in the panels all the same,
 * and so does the title that they work on, with its layers.
 */
export function keepingInHand<Result>(step: () => Result): Result {
  const [documentId, before] = [editedTitle(), getState().selection];
  const result = step();
  const { project: { graphics }, selection } = getState();
  if (selection === before) return result;
  const graphic = graphics[documentId];
  setSelection({
    focusedClipId: before.focusedClipId ?? before.clipIds[0] ?? null,
    layerIds: graphic ? before.layerIds.filter((id) => findLayer(graphic, id)) : [],
  });
  return result;
}
