/*
 * Lets somebody choose a picture file and inserts it into a title as a new layer, through the
 * `place` that `workOn` hands over.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { insertLayer } from '../../../model/titles/layerTree';
import { workOn } from '../../core/commands/laterWork';
import { PICTURE_FILES, pictureLayer } from '../../core/commands/pictureLayer';
import { host } from '../../core/host/hostAdapter';
import { getState } from '../../core/store/store';
import { titleEdit } from './layerEdits';

/** Asks for a picture and puts it in front of a title. */
export const addPicture = (graphicId: string): Promise<void> => workOn('graphics-picture', async (place) => {
  const [path] = await host.dialog.open({
    title: t('New Layer From File'), filters: [PICTURE_FILES],
  });
  // Looked up only after the dialog, as the title may have gone meanwhile. Without a title or a
  // chosen path nothing is added.
  const graphic = getState().project.graphics[graphicId];
  if (path === undefined || !graphic) return;
  const layer = await pictureLayer(path, graphic);
  place.mutate(t('New Layer From File'), titleEdit(graphicId, (now) => insertLayer(now, layer)));
});
