import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { titleScale } from '../../../../src/core/model/titleScale';
import { squareSize } from '../../frameGraph/frameShape';
import { isTextKind } from '../../titles/graphic';
import type { LayerBox } from '../../titles/layerBounds';
import { layerBounds, unionOf } from '../../titles/layerBounds';
import { drawnLayers, flattenLayers } from '../../titles/layerTree';
import { growLayers, placeLayer } from './placeLayer';
import { textDoc, textLayerOf } from './simpleGraphic';
import { styledLines } from './styledLines';
import { textPropsOf } from './textProps';
import { TEXT_STYLES } from './textPresets';
import { fittingTextSize, marginOf } from './textSize';

/**
 * Fits a graphic to a frame of another shape. Layers keep their relative places, and what belongs to a title's text its place beside
 * that. A sticker of the simple editor, or a bar behind its text, keeps its proportions and its size beside the texts, and a text
 * that fitted the old frame gets a size that fits the new one. What is pinned to the frame follows it by itself, from the one that it
 * was made for.
 */
export function reshapeGraphic(graphic: Graphic, width: number, height: number): void {
  if (flattenLayers(graphic.layers).some(({ responsive }) => responsive.pinTo === 'frame')) return;
  reshapeLayers(graphic, width, height);
  graphic.width = width;
  graphic.height = height;
}

/** Fits titles and stickers to their sequence once that has got a frame of another shape. */
export function reshapeTitles(project: Project, { videoTracks, settings }: Sequence): void {
  const { width, height } = squareSize(settings);
  for (const clip of videoTracks.flatMap((track) => track.clips)) {
    const graphic = textDoc(project, clip);
    if (graphic && graphic.width * height !== graphic.height * width) reshapeGraphic(graphic, width, height);
  }
}

/** Whether something reaches from edge to edge of the frame, as what darkens the picture or half of it behind a text. */
export const reachesAcross = ({ scale, size }: GraphicLayer): boolean => size.some((side, axis) => side * scale[axis]! >= 100);

/** Pixels of a 1080-line frame that may lie between a text and what belongs to it. */
const BESIDE = 80;

/** The most that a shape behind a text takes of a frame's width: beyond its edges one wouldn't see that it ends. */
const WIDEST = 0.95;

/** Where text is bound: at its beginning, its middle or its end. */
const boundAt = ({ textStyle }: GraphicLayer): number => (textStyle?.align === 'left' ? 0 : textStyle?.align === 'right' ? 1 : 0.5);

/** What a layer takes of a frame. Text is bound at its place, wherever its anchor is. */
export function boxOf(layer: GraphicLayer, frame: Pick<Graphic, 'width' | 'height'>): LayerBox {
  const box = layerBounds(layer, frame);
  return isTextKind(layer.kind) ? { ...box, x: layer.position[0] - box.width * boundAt(layer) } : box;
}

const boxAround = (layers: readonly GraphicLayer[], frame: Pick<Graphic, 'width' | 'height'>): LayerBox =>
  unionOf(layers.map((layer) => boxOf(layer, frame)));

/** The layers that belong to a title's text, such as a logo before a name. */
function layersBeside(graphic: Graphic, text: GraphicLayer): GraphicLayer[] {
  const own = boxOf(text, graphic);
  const most = BESIDE * titleScale(graphic.width, graphic.height);
  return drawnLayers(graphic.layers).filter((layer) => {
    if (layer === text || reachesAcross(layer)) return false;
    const box = boxOf(layer, graphic);
    const both = unionOf([own, box]);
    return (both.width - own.width - box.width) * graphic.width < most && (both.height - own.height - box.height) * graphic.height < most;
  });
}

/** How much more of the new frame than of the old one the same pixels take, across and down. */
type Growth = readonly [across: number, down: number];

/** Whether a shape behind a text was cut off at the frame's edges, and nobody has changed it since. */
const isCut = ({ fullSize, size, scale }: GraphicLayer): boolean => fullSize !== undefined && Math.abs(size[0] * scale[0] / 100 - WIDEST) < 1e-6;

/** Gives a shape another width. What stays in place is its left end at 0, its right one at 1. */
function setWidth(layer: GraphicLayer, width: number, at: number): void {
  const lost = (layer.size[0] - width) * layer.scale[0] / 100;
  layer.size = [width, layer.size[1]];
  placeLayer(layer, [layer.position[0] + lost * (at - layer.anchor[0]), layer.position[1]]);
}

/** Keeps a shape's proportions in a frame of another shape. */
function keepShape(layer: GraphicLayer, [across, down]: Growth): void {
  if (!isTextKind(layer.kind)) layer.size = [layer.size[0] * across, layer.size[1] * down];
}

/** What belongs to a text lies around it as before, and grows with it: in a narrower frame it would lie on the words. */
function keepAround(text: GraphicLayer, beside: readonly GraphicLayer[], growth: Growth, factor: number): void {
  const { position } = text;
  const at = boundAt(text);
  for (const layer of beside) {
    if (isCut(layer)) setWidth(layer, layer.fullSize!, at);
    if (!isTextKind(layer.kind)) delete layer.fullSize;
    keepShape(layer, growth);
    placeLayer(layer, [position[0] + (layer.position[0] - position[0]) * growth[0], position[1] + (layer.position[1] - position[1]) * growth[1]]);
  }
  growLayers(beside, position, factor);
  for (const layer of beside) {
    const share = layer.size[0] * layer.scale[0] / 100;
    if (isTextKind(layer.kind) || share <= 1) continue;
    layer.fullSize = layer.size[0];
    setWidth(layer, layer.size[0] * WIDEST / share, at);
  }
}

/** The part of the frame's width in which a text can grow, to its end or to both. */
const roomToGrow = (text: GraphicLayer): number => [1 - text.position[0], Math.min(text.position[0], 1 - text.position[0]), text.position[0]][2 * boundAt(text)]!;

function moveAcross(text: GraphicLayer, beside: readonly GraphicLayer[], by: number): void {
  if (Math.abs(by) < 1e-6) return;
  const room = roomToGrow(text);
  for (const layer of [text, ...beside]) placeLayer(layer, [layer.position[0] + by, layer.position[1]]);
  // Its size was chosen for where it stood.
  if (text.margin !== undefined) text.margin += roomToGrow(text) - room;
}

/**
 * How far something moves across so that the room at both its sides is shared out as before: a logo in a corner stays in the frame. What
 * the frame's edge cuts off goes on being cut off by the same part.
 */
function wayToShare(before: LayerBox, now: LayerBox): number {
  if (Math.max(before.width, now.width) >= 0.99) return 0;
  const [left, right] = [before.x, 1 - before.x - before.width];
  const growth = now.width / before.width;
  const room = 1 - now.width;
  return (left < 0 ? left * growth : right < 0 ? room - right * growth : left / (left + right) * room) - now.x;
}

/** Texts fit the frame with all that belongs to them, which goes by the widest. */
function reshapeLayers(graphic: Graphic, width: number, height: number): void {
  const left = new Set(drawnLayers(graphic.layers));
  const widthOf = (layer: GraphicLayer) => layerBounds(layer, graphic).width;
  const texts = [...left].filter(({ kind }) => kind === 'text').sort((one, other) => widthOf(other) - widthOf(one));
  const pixels = titleScale(width, height) / titleScale(graphic.width, graphic.height);
  const growth: Growth = [graphic.width * pixels / width, graphic.height * pixels / height];
  for (const text of texts) {
    if (!left.delete(text)) continue;
    const beside = layersBeside(graphic, text).filter((layer) => left.delete(layer));
    const before = boxAround([text, ...beside], graphic);
    keepAround(text, beside, growth, reshapeText(graphic, text, width, height));
    if (beside.length > 0) moveAcross(text, beside, wayToShare(before, boxAround([text, ...beside], { width, height })));
  }
  const isSticker = texts.length === 0 && graphic.movri !== undefined;
  // Panels that belong to no text divide the frame.
  if (!isSticker) for (const layer of left) if (layer.kind === 'rectangle' || reachesAcross(layer)) left.delete(layer);
  for (const layer of left) {
    const together = [layer, ...layersBeside(graphic, layer).filter((other) => left.delete(other))];
    const before = boxAround(together, graphic);
    for (const each of together) keepShape(each, growth);
    moveAcross(layer, together.slice(1), wayToShare(before, boxAround(together, { width, height })));
  }
}

/** Gives a text a size that fits, and answers how many times as large it is. */
function reshapeText(graphic: Graphic, layer: GraphicLayer, width: number, height: number): number {
  const props = textPropsOf(graphic, layer);
  if (!props || !layer.textStyle) return 1;
  const margin = marginOf(props, graphic.width, graphic.height, layer.margin);
  if (margin === undefined) return 1;
  layer.margin = margin;
  const preset = layer === textLayerOf(graphic) && !layer.styleId ? TEXT_STYLES.find(({ name }) => name === graphic.name) : undefined;
  const sizeOf = (size: number, frameWidth: number, frameHeight: number, lineLength?: number) =>
    fittingTextSize({ ...props, size }, frameWidth, frameHeight, lineLength, margin);
  // The advanced editor may have given it another size since.
  const noted = layer.fullSize !== undefined && sizeOf(layer.fullSize, graphic.width, graphic.height) === props.size ? layer.fullSize : undefined;
  // One as large as if it were new goes on having the size and lines of its style, or what there is room for.
  const usual = preset?.props.size ?? props.size;
  if (preset && noted === undefined && sizeOf(usual, graphic.width, graphic.height, preset.lineLength) === props.size) {
    if (props.text === styledLines(props.text, preset, graphic.width, graphic.height)) {
      props.text = layer.text = styledLines(props.text, preset, width, height);
    }
    layer.textStyle.fontSize = sizeOf(usual, width, height, preset.lineLength);
  } else {
    const chosen = noted ?? props.size;
    layer.textStyle.fontSize = sizeOf(chosen, width, height);
    if (layer.textStyle.fontSize < chosen) layer.fullSize = chosen;
    else delete layer.fullSize;
  }
  return layer.textStyle.fontSize / props.size;
}
