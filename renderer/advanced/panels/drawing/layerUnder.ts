import type { MouseEvent } from 'react';
import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic } from '../../../../src/core/model/graphics';
import { findLayer } from '../../../model/titles/layerTree';
import { editTitle, typeInto } from '../../core/commands/addTitle';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { revealPanel } from '../../core/workspace/revealPanel';
import { graphicsAtPlayhead } from './drawLayer';
import type { SeenLayer } from './seenLayers';
import { isOnLayer, seenLayers } from './seenLayers';

interface UnderPointer {
  clip: Clip;
  graphic: Graphic;
  layer: SeenLayer;
}

/** The front layer under the pointer, among those of all titles that are seen. The event comes from what covers the picture. */
export function layerUnder({ currentTarget, clientX, clientY }: MouseEvent): UnderPointer | undefined {
  const { project, playhead } = getState();
  const sequence = activeSequence();
  if (!sequence) return undefined;
  const { frameWidth, frameHeight } = sequence.settings;
  const area = currentTarget.getBoundingClientRect();
  const [x, y] = [(clientX - area.left) / area.width, (clientY - area.top) / area.height];
  for (const { clip, graphic } of graphicsAtPlayhead()) {
    const layer = seenLayers(project, sequence, clip, graphic, playhead).find((seen) => isOnLayer(seen, [x, y], frameWidth, frameHeight));
    if (layer) return { clip, graphic, layer };
  }
  return undefined;
}

/** Lets somebody type into the text under the pointer. Answers whether there is one. */
export function typeUnder(event: MouseEvent): boolean {
  const under = layerUnder(event);
  if (!under || findLayer(under.graphic, under.layer.id)?.text === undefined) return false;
  editTitle(under.clip.id, under.graphic.id, under.layer.id);
  typeInto(under.layer.id);
  return true;
}

/** Leads to what changes the layer under the pointer. */
export function openUnder(event: MouseEvent): void {
  if (!typeUnder(event) && layerUnder(event)) revealPanel('essential-graphics');
}
