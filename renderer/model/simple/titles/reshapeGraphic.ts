import type { Graphic } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { titleScale } from '../../../../src/core/model/titleScale';
import { squareSize } from '../../frameGraph/frameShape';
import { isTextKind } from '../../titles/graphic';
import { drawnLayers, flattenLayers } from '../../titles/layerTree';
import { placeLayer } from './placeLayer';
import { textDoc, textLayerOf } from './simpleGraphic';
import { styledLines } from './styledLines';
import { textPropsOf } from './textProps';
import { TEXT_STYLES } from './textPresets';
import { fittingTextSize, marginOf } from './textSize';

/**
 * Fits a graphic to a frame of another shape. Layers keep their relative places, and what stands beside a title's text its distance
 * from that. A sticker of the simple editor, or a bar behind its text, keeps its proportions and its size beside the texts, and a text
 * that fitted the old frame gets a size that fits the new one. What is pinned to the frame follows it by itself, from the one that it
 * was made for.
 */
export function reshapeGraphic(graphic: Graphic, width: number, height: number): void {
  if (flattenLayers(graphic.layers).some(({ responsive }) => responsive.pinTo === 'frame')) return;
  if (graphic.movri) {
    reshapeLayers(graphic, width, height);
    reshapeText(graphic, width, height);
  }
  graphic.width = width;
  graphic.height = height;
}

/** Fits the simple editor's titles and stickers to a sequence that has got a frame of another shape. */
export function reshapeTitles(project: Project, { videoTracks, settings }: Sequence): void {
  const { width, height } = squareSize(settings);
  for (const clip of videoTracks.flatMap((track) => track.clips)) {
    const graphic = textDoc(project, clip);
    if (graphic?.movri && graphic.width * height !== graphic.height * width) reshapeGraphic(graphic, width, height);
  }
}

/** Pixels of a 1080-line frame above or below a text in which something belongs to it. */
const BESIDE = 200;

/** Keeps the proportions of shapes, and the distance of what stands beside a text: a logo before a name would lie on it in a narrower frame. */
function reshapeLayers(graphic: Graphic, width: number, height: number): void {
  const [scaleBefore, scaleNow] = [titleScale(graphic.width, graphic.height), titleScale(width, height)];
  const growth = [graphic.width / scaleBefore * scaleNow / width, graphic.height / scaleBefore * scaleNow / height] as const;
  const text = textLayerOf(graphic);
  for (const layer of drawnLayers(graphic.layers)) {
    const { kind, position, scale, size } = layer;
    // What darkens the picture behind a text reaches from edge to edge.
    const isAcross = (axis: 0 | 1) => text !== undefined && kind === 'rectangle' && size[axis] * scale[axis] >= 100;
    const growthOn = (axis: 0 | 1) => (isAcross(axis) ? 1 : growth[axis]);
    if (!isTextKind(kind)) layer.size = [size[0] * growthOn(0), size[1] * growthOn(1)];
    if (!text || Math.abs(position[1] - text.position[1]) * graphic.height >= BESIDE * scaleBefore) continue;
    const placeOn = (axis: 0 | 1) => text.position[axis] + (position[axis] - text.position[axis]) * growthOn(axis);
    const place = [placeOn(0), placeOn(1)] as const;
    if (place.every((at) => at >= 0 && at <= 1)) placeLayer(layer, place);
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
