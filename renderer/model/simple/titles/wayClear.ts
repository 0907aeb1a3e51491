import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { titleScale } from '../../../../src/core/model/titleScale';
import { forReading } from '../../timeline/reading';
import { isTextKind } from '../../titles/graphic';
import type { LayerBox } from '../../titles/layerBounds';
import { layerBounds } from '../../titles/layerBounds';
import { drawnLayers } from '../../titles/layerTree';
import { clipEnd, frames } from '../clips';
import { seqOf } from '../lanes';
import { textDoc, textLayerOf } from './simpleGraphic';
import { BACKGROUND_MARGIN } from './textSize';

/** Seconds for which titles may be seen together that merely follow each other. */
const PASSING = 1;
/** Kept free above and below, in fractions of the frame. */
const EDGE = 0.05;
/** Boxes that touch don't overlap, however their places were rounded. */
const SLACK = 1e-6;

/** Where a text stands, with room for a box behind it. Fractions of the frame. */
function textBox(graphic: Graphic, layer: GraphicLayer): LayerBox {
  const { x, y, width, height } = layerBounds(layer, graphic);
  const margin = BACKGROUND_MARGIN * titleScale(graphic.width, graphic.height) / graphic.height;
  return { x, y: y - margin, width, height: height + 2 * margin };
}

/** Where other words stand that are seen together with a title. */
function wordsBeside(project: Project, title: Clip): LayerBox[] {
  const sequence = forReading(seqOf(project));
  const isBeside = (clip: Clip) => clip.id !== title.id && clip.enabled
    && Math.min(clipEnd(clip), clipEnd(title)) - Math.max(clip.start, title.start) > frames(sequence, PASSING);
  return sequence.videoTracks.filter(({ hidden }) => !hidden).flatMap(({ clips }) => clips).filter(isBeside).flatMap((clip) => {
    const graphic = textDoc(project, clip);
    return graphic ? drawnLayers(graphic.layers).filter(({ kind }) => isTextKind(kind)).map((layer) => textBox(graphic, layer)) : [];
  });
}

/**
 * How far down a new title has to go, in fractions of the frame, to stand clear of other words: right below them or, where no room is left
 * there, above. Not at all where it is clear already, or where all is full of words.
 */
export function wayClear(project: Project, title: Clip): number {
  const graphic = textDoc(project, title);
  const layer = graphic && textLayerOf(graphic);
  if (!layer) return 0;
  const { x, y, width, height } = textBox(graphic, layer);
  const words = wordsBeside(project, title).filter((other) => other.x < x + width && x < other.x + other.width);
  const isClear = (top: number) => words.every((other) => top + height <= other.y + SLACK || top >= other.y + other.height - SLACK);
  const below = words.map((other) => other.y + other.height).filter((top) => top > y && top + height <= 1 - EDGE).sort((a, b) => a - b);
  const above = words.map((other) => other.y - height).filter((top) => top < y && top >= EDGE).sort((a, b) => b - a);
  return ([y, ...below, ...above].find(isClear) ?? y) - y;
}
