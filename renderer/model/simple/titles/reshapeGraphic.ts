import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { titleScale } from '../../../../src/core/model/titleScale';
import { squareSize } from '../../frameGraph/frameShape';
import { isTextKind } from '../../titles/graphic';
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
const reachesAcross = ({ scale, size }: GraphicLayer): boolean => size.some((side, axis) => side * scale[axis]! >= 100);

/** Pixels of a 1080-line frame that may lie between a text and what belongs to it. */
const BESIDE = 80;

/** The most that a shape behind a text takes of a frame's width: beyond its edges one wouldn't see that it ends. */
const WIDEST = 0.95;

/** The layers that belong to a title's text, such as a logo before a name. */
function layersBeside(graphic: Graphic, text: GraphicLayer): GraphicLayer[] {
  const { width, ...place } = layerBounds(text, graphic);
  const align = text.textStyle?.align;
  // Text begins or ends at its place, wherever its anchor is.
  const own = { ...place, width, x: text.position[0] - width * (align === 'left' ? 0 : align === 'right' ? 1 : 0.5) };
  const most = BESIDE * titleScale(graphic.width, graphic.height);
  return drawnLayers(graphic.layers).filter((layer) => {
    if (layer === text || reachesAcross(layer)) return false;
    const box = layerBounds(layer, graphic);
    const both = unionOf([own, box]);
    return (both.width - own.width - box.width) * graphic.width < most && (both.height - own.height - box.height) * graphic.height < most;
  });
}

/** Keeps the proportions of shapes, and lets what belongs to a text lie around it as before: in a narrower frame it would lie on the words. */
function reshapeLayers(graphic: Graphic, width: number, height: number): void {
  const text = textLayerOf(graphic);
  if (!text && !graphic.movri) return;
  const pixels = titleScale(width, height) / titleScale(graphic.width, graphic.height);
  const growth = [graphic.width * pixels / width, graphic.height * pixels / height] as const;
  const beside = text ? layersBeside(graphic, text) : [];
  for (const layer of drawnLayers(graphic.layers)) {
    // Panels that belong to no text divide the frame.
    const isPanel = text !== undefined && !beside.includes(layer) && (layer.kind === 'rectangle' || reachesAcross(layer));
    if (!isPanel && !isTextKind(layer.kind)) layer.size = [layer.size[0] * growth[0], layer.size[1] * growth[1]];
  }
  const size = text?.textStyle?.fontSize;
  reshapeText(graphic, width, height);
  if (!text?.textStyle || !size) return;
  const [x, y] = text.position;
  for (const layer of beside) placeLayer(layer, [x + (layer.position[0] - x) * growth[0], y + (layer.position[1] - y) * growth[1]]);
  growLayers(beside, text.position, text.textStyle.fontSize / size);
  for (const layer of beside) {
    const share = layer.size[0] * layer.scale[0] / 100;
    if (!isTextKind(layer.kind) && share > 1) layer.size = [layer.size[0] * WIDEST / share, layer.size[1]];
  }
}

function reshapeText(graphic: Graphic, width: number, height: number): void {
  const props = textPropsOf(graphic);
  const layer = textLayerOf(graphic);
  if (!props || !layer?.textStyle) return;
  const margin = marginOf(props, graphic.width, graphic.height, layer.margin);
  if (margin === undefined) return;
  layer.margin = margin;
  const preset = TEXT_STYLES.find(({ name }) => name === graphic.name);
  const sizeOf = (size: number, frameWidth: number, frameHeight: number, lineLength?: number) =>
    fittingTextSize({ ...props, size }, frameWidth, frameHeight, lineLength, margin);
  // The advanced editor may have given it another size since.
  const noted = layer.fullSize !== undefined && sizeOf(layer.fullSize, graphic.width, graphic.height) === props.size ? layer.fullSize : undefined;
  // One as large as if it were new goes on having the size and lines of its style, or what there is room for.
  const usual = preset?.props.size ?? props.size;
  if (noted === undefined && sizeOf(usual, graphic.width, graphic.height, preset?.lineLength) === props.size) {
    if (preset && props.text === styledLines(props.text, preset, graphic.width, graphic.height)) {
      props.text = layer.text = styledLines(props.text, preset, width, height);
    }
    layer.textStyle.fontSize = sizeOf(usual, width, height, preset?.lineLength);
    return;
  }
  const chosen = noted ?? props.size;
  layer.textStyle.fontSize = sizeOf(chosen, width, height);
  if (layer.textStyle.fontSize < chosen) layer.fullSize = chosen;
  else delete layer.fullSize;
}
