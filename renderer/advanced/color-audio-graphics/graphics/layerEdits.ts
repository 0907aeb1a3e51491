/*
 * Builds edits as functions of a project, to be run by the store later. They carry ids and look up
 * the title, then the layer, when they run; if either is gone, they return false and change
 * nothing.
 */
import type { Graphic, GraphicLayer, LayerAppearance, TextStyle } from '../../../../src/core/model/graphics';
import { defaultTextStyle } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { findLayer } from '../../../model/titles/layerTree';
import { titleTime } from '../../core/commands/subjects';
import type { ProjectEdit } from '../../core/store/edits';

/** How edits find a layer: it may have gone meanwhile. */
export interface LayerPlace {
  graphicId: string;
  layerId: string;
}

export const titleEdit = (graphicId: string, edit: (graphic: Graphic, project: Project) => unknown): ProjectEdit => (project) => {
  const graphic = project.graphics[graphicId];
  return graphic ? edit(graphic, project) : false;
};

/** `time`: the playhead, as the title's keyframes count. */
export function layerEdit({ graphicId, layerId }: LayerPlace, edit: (layer: GraphicLayer, time: number, project: Project) => void): ProjectEdit {
  // Read when the edit is built, not when it runs, so an edit kept for later would use an old
  // playhead.
  const time = titleTime();
  return titleEdit(graphicId, (graphic, project) => {
    const layer = findLayer(graphic, layerId);
    if (layer) edit(layer, time, project);
    return layer !== undefined;
  });
}

/**
 * Later spreads win: defaults fill what the layer lacks, and `change` overrides both.
 */
export const textStyleEdit = (place: LayerPlace, change: Partial<TextStyle>): ProjectEdit =>
  layerEdit(place, (layer) => { layer.textStyle = { ...defaultTextStyle(), ...layer.textStyle, ...change }; });

export const appearanceEdit = (place: LayerPlace, change: Partial<LayerAppearance>): ProjectEdit =>
  layerEdit(place, ({ appearance }) => { Object.assign(appearance, change); });
