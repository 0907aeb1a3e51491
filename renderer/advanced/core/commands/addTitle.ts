import { t } from '../../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import { createStore } from '../../../model/store/store';
import { createGraphic } from '../../../model/titles/graphic';
import type { NewTitle } from '../../../model/titles/placeTitle';
import { placeTitle } from '../../../model/titles/placeTitle';
import { graphicFromTemplate, graphicTemplateById } from '../../../model/titles/templates';
import { targetBin } from '../project/targetBin';
import { mutate } from '../store/edits';
import { selectClips, setSelection } from '../store/selection';
import { set } from '../store/store';
import { revealPanel } from '../workspace/revealPanel';
import { requireSequence } from './subjects';

/** The text layer that somebody is about to type into. Its field in Essential Graphics takes the cursor, and forgets it here. */
export const typing = createStore<{ layerId: string | null }>({ layerId: null });

export function typeInto(layerId: string): void {
  typing.set({ layerId });
  revealPanel('essential-graphics');
}

/** Lets Essential Graphics edit a title that a clip shows, beginning with one layer. */
export function editTitle(clipId: string, documentId: string, layerId: string | undefined): void {
  set({ graphicsTarget: { clipId, documentId } });
  selectClips([clipId]);
  setSelection({ layerIds: layerId === undefined ? [] : [layerId] });
}

/** Adds a title, made for the frame's size, as one step, and edits it from then on. Answers its clip's id. */
export function addTitle(label: string, make: (width: number, height: number) => Graphic, how?: Omit<NewTitle, 'binId'>): string | null {
  if (!requireSequence()) return null;
  const ids: [clipId: string, documentId: string, layerId: string | undefined][] = [];
  mutate(label, (project, sequence) => {
    const { frameWidth, frameHeight } = sequence!.settings;
    const graphic = make(frameWidth, frameHeight);
    const clip = placeTitle({ project, sequence: sequence! }, graphic, { ...how, binId: targetBin(project) });
    if (clip) ids.push([clip.id, graphic.id, graphic.layers[0]?.id]);
    return clip !== undefined;
  });
  const [added] = ids;
  if (added) editTitle(...added);
  return added?.[0] ?? null;
}

/** A new title of one layer, for `addTitle`. */
export const titleOf = (layer: GraphicLayer) => (width: number, height: number): Graphic =>
  ({ ...createGraphic(t('Graphic'), width, height), layers: [layer] });

export const addTitleLabel = (name: string): string => t('Add {name}', { name });

/** Adds one of the titles to begin with. Without a time at the playhead, above what is on the track. */
export function addGraphicsTemplate(templateId: string, at?: number, trackId?: string): string | null {
  const template = graphicTemplateById(templateId);
  if (!template) return null;
  return addTitle(addTitleLabel(template.name), (width, height) => graphicFromTemplate(template, width, height), { at, seconds: template.duration, trackId });
}
