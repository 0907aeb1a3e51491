import { findLayer } from '../../../model/titles/layerTree';
import { setSelection } from '../store/selection';
import { getState, set } from '../store/store';
import { editedTitle, editedTitleClip } from './subjects';

/** Undo and redo let go of what is selected. The title that somebody works on stays in hand all the same, with its layers. */
export function keepingTitle<Result>(step: () => Result): Result {
  const [documentId, clip, before] = [editedTitle(), editedTitleClip(), getState().selection];
  const result = step();
  const { project: { graphics }, selection } = getState();
  const graphic = graphics[documentId];
  if (!graphic || selection === before) return result;
  if (clip) set({ graphicsTarget: { clipId: clip.id, documentId } });
  setSelection({ layerIds: before.layerIds.filter((id) => findLayer(graphic, id)) });
  return result;
}
