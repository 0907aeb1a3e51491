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
import { boxOf, reachesAcross } from './reshapeGraphic';
import { textDoc, textLayerOf } from './simpleGraphic';
import { BACKGROUND_MARGIN } from './textSize';

/** Seconds for which titles may be seen together that merely follow each other, unless that is half of one. */
const PASSING = 1;
/** Kept free above and below, in fractions of the frame. */
const EDGE = 0.05;

/** What a film's lanes show. */
export const clipsInSight = (project: Project): Clip[] =>
  forReading(seqOf(project)).videoTracks.filter(({ hidden }) => !hidden).flatMap(({ clips }) => clips);

const encloses = (bar: LayerBox, { x, y, width, height }: LayerBox): boolean =>
  bar.x <= x && bar.y <= y && bar.x + bar.width >= x + width && bar.y + bar.height >= y + height;

/** Where a title's words stand, and the bars behind them, but for what darkens the picture from edge to edge. */
function wordBoxes(graphic: Graphic): LayerBox[] {
  const layers = drawnLayers(graphic.layers);
  const boxesOf = (some: readonly GraphicLayer[]) => some.map((layer) => boxOf(layer, graphic));
  const words = boxesOf(layers.filter(({ kind }) => isTextKind(kind)));
  const bars = boxesOf(layers.filter((layer) => !isTextKind(layer.kind) && !reachesAcross(layer)));
  return [...words, ...bars.filter((bar) => words.some((word) => encloses(bar, word)))];
}

/** Where other words stand that are seen together with a title. */
function wordsBeside(project: Project, title: Clip, others: readonly Clip[]): LayerBox[] {
  const passing = frames(seqOf(project), PASSING);
  const together = (clip: Clip) => Math.min(clipEnd(clip), clipEnd(title)) - Math.max(clip.start, title.start);
  const isBeside = (clip: Clip) => clip.id !== title.id && clip.enabled && together(clip) > Math.min(passing, clip.duration / 2, title.duration / 2);
  return others.filter(isBeside).flatMap((clip) => {
    const graphic = textDoc(project, clip);
    return graphic ? wordBoxes(graphic) : [];
  });
}

/**
 * How far down a new title has to go, in fractions of the frame, to stand clear of other words: right below them or, where no room is left
 * there, above. Not at all where it is clear already, or where all is full of words.
 */
export function wayClear(project: Project, title: Clip, others: readonly Clip[] = clipsInSight(project)): number {
  const graphic = textDoc(project, title);
  const layer = graphic && textLayerOf(graphic);
  if (!layer) return 0;
  const { x, y, width, height } = layerBounds(layer, graphic);
  const words = wordsBeside(project, title, others).filter((other) => other.x < x + width && x < other.x + other.width);
  const isClear = (top: number) => words.every((other) => top + height <= other.y || top >= other.y + other.height);
  // For the boxes that may lie behind both.
  const apart = 2 * BACKGROUND_MARGIN * titleScale(graphic.width, graphic.height) / graphic.height;
  const below = words.map((other) => other.y + other.height + apart).filter((top) => top > y && top + height <= 1 - EDGE).sort((a, b) => a - b);
  const above = words.map((other) => other.y - apart - height).filter((top) => top < y && top >= EDGE).sort((a, b) => b - a);
  return ([y, ...below, ...above].find(isClear) ?? y) - y;
}
