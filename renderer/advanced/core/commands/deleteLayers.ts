import { t } from '../../../../packages/app-core/i18n/translator';
import { removeLayers } from '../../../model/titles/layerTree';
import { useDelete } from '../keys/useDelete';
import { mutate } from '../store/edits';
import { selectClips } from '../store/selection';
import { getState } from '../store/store';
import type { PanelId } from '../workspace/panels';
import { editedTitle, editedTitleClip, isTitleLocked } from './subjects';

/** Takes the selected layers out of the title that is edited, unless that is locked. */
export function deleteLayers(): void {
  if (isTitleLocked()) return;
  const { layerIds } = getState().selection;
  const id = editedTitle();
  mutate(t('Delete Layer'), ({ graphics }) => (graphics[id] ? removeLayers(graphics[id], layerIds) : false));
}

/** Lets Delete take away selected layers while a panel is in use. Once none would be left, it means the title's clip, as elsewhere. */
export function useDeleteLayers(panel: PanelId): void {
  useDelete([panel], () => {
    const { selection: { clipIds, layerIds }, project: { graphics } } = getState();
    if (layerIds.length === 0) return false;
    const layers = graphics[editedTitle()]?.layers ?? [];
    if (layers.every(({ id }) => layerIds.includes(id))) {
      // After undo the layers may be selected without it.
      const clip = editedTitleClip();
      if (clip && clipIds.length === 0) selectClips([clip.id]);
      return false;
    }
    deleteLayers();
    return true;
  });
}
