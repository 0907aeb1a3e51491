import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer, GraphicLayerKind } from '../../../../src/core/model/graphics';
import { clipAt } from '../../../model/timeline/lookup';
import { createLayer } from '../../../model/titles/graphic';
import { insertLayer } from '../../../model/titles/layerTree';
import { addTitle, editTitle, titleOf } from '../../core/commands/addTitle';
import { requireSequence } from '../../core/commands/subjects';
import type { ToolId } from '../../core/state/timeline';
import { activeSequence, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { movedBy, pictureLying } from './places';

/** The tools that draw on the program monitor, and the layers that they make. */
export const drawingToolLayerKinds = {
  type: 'text', 'vertical-type': 'vertical-text', rectangle: 'rectangle', ellipse: 'ellipse',
} as const satisfies Partial<Record<ToolId, GraphicLayerKind>>;

export type DrawingTool = keyof typeof drawingToolLayerKinds;

export const isDrawingTool = (tool: ToolId): tool is DrawingTool => tool in drawingToolLayerKinds;
export const drawsText = (tool: DrawingTool): boolean => tool === 'type' || tool === 'vertical-type';

/** Pixels of the sequence. */
export interface DrawnBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface ShownGraphic {
  clip: Clip;
  graphic: Graphic;
}

/** The titles at the playhead that are seen and may be changed, the topmost first. */
export function graphicsAtPlayhead(): ShownGraphic[] {
  const { project: { items, graphics }, playhead } = getState();
  return (activeSequence()?.videoTracks ?? []).toReversed().flatMap((track) => {
    const clip = track.hidden || track.locked ? undefined : clipAt(track, playhead);
    const graphic = graphics[items[clip?.itemId ?? '']?.graphicId ?? ''];
    return clip?.enabled && graphic ? { clip, graphic } : [];
  });
}

export const graphicAtPlayhead = (): ShownGraphic | null => graphicsAtPlayhead()[0] ?? null;

const STEPS: Record<DrawingTool, string> = {
  type: t('New Text Layer'), 'vertical-type': t('New Text Layer'), rectangle: t('New Rectangle Layer'), ellipse: t('New Ellipse Layer'),
};

/** Pixels: smaller shapes couldn't be caught again. */
const SMALLEST = 8;

function layerFor(tool: DrawingTool, box: DrawnBox, frameWidth: number, frameHeight: number): GraphicLayer {
  const kind = drawingToolLayerKinds[tool];
  const [x, y] = [Math.round(box.x), Math.round(box.y)];
  if (drawsText(tool)) return createLayer(kind, { name: t('New Text'), text: t('New Text'), position: [x / frameWidth, y / frameHeight] });
  const [width, height] = [Math.max(SMALLEST, Math.round(box.width)), Math.max(SMALLEST, Math.round(box.height))];
  return createLayer(kind, {
    position: [(x + width / 2) / frameWidth, (y + height / 2) / frameHeight], size: [width / frameWidth, height / frameHeight],
  });
}

/** Lets a layer stand in a title whose clip is moved or scaled where it was drawn in the frame. */
function lieIn(layer: GraphicLayer, clip: Clip): void {
  const { project, playhead } = getState();
  const place = pictureLying({ project, sequence: activeSequence()!, clip }, playhead - clip.start);
  layer.position = place.fromFrame(layer.position);
  const [width, height] = movedBy(place, layer.size);
  layer.size = [Math.abs(width), Math.abs(height)];
}

/** Adds a layer to the title at the playhead, or a title with it where there is none. Answers the layer's id. */
export function createGraphicLayer(tool: DrawingTool, box: DrawnBox): string | null {
  if (!requireSequence()) return null;
  const { frameWidth, frameHeight } = activeSequence()!.settings;
  const layer = layerFor(tool, box, frameWidth, frameHeight);
  const there = graphicAtPlayhead();
  if (!there) {
    const clipId = addTitle(STEPS[tool], titleOf(layer));
    return clipId && layer.id;
  }
  const { clip, graphic: { id } } = there;
  lieIn(layer, clip);
  const isDone = mutate(STEPS[tool], ({ graphics }) => (graphics[id] ? insertLayer(graphics[id], layer) : false));
  if (isDone) editTitle(clip.id, id, layer.id);
  return isDone ? layer.id : null;
}
