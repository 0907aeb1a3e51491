import type { Clip } from '../../../../src/core/model/clip';
import { createClip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { drawnLayers } from '../../titles/layerTree';
import { addTitleItem } from '../../titles/placeTitle';
import { addInOrder, seqOf, textLaneFor } from '../lanes';

/** The title or sticker that a clip shows. */
export function textDoc(project: Project, clip: Clip): Graphic | null {
  const graphicId = clip.itemId && project.items[clip.itemId]?.graphicId;
  return (graphicId && project.graphics[graphicId]) || null;
}

export function textLayerOf({ layers, movriText }: Graphic): GraphicLayer | undefined {
  const texts = drawnLayers(layers).filter(({ kind }) => kind === 'text');
  return texts.find(({ id }) => id === movriText) ?? texts[0];
}

/** The layer that animates. */
export const primaryLayerOf = (graphic: Graphic): GraphicLayer | undefined => textLayerOf(graphic) ?? graphic.layers[0];

/** Files a graphic in the project and shows it on a lane, the first free text lane unless one is named. */
export function addGraphicClip(
  project: Project, graphic: Graphic, name: string, frame: number, duration: number, trackId?: string,
): Clip {
  const sequence = seqOf(project);
  const start = Math.max(0, Math.round(frame));
  const item = addTitleItem(project, graphic, { name, duration, timebase: sequence.settings.timebase });
  const track = sequence.videoTracks.find((each) => each.id === trackId) ?? textLaneFor(sequence, start, start + duration);
  const clip = createClip({ kind: 'video', itemId: item.id, name, start, duration });
  addInOrder(track, clip);
  return clip;
}
