import type { Graphic } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { titleScale } from '../../../../src/core/model/titleScale';
import { squareSize } from '../../frameGraph/frameShape';
import { isTextKind } from '../../titles/graphic';
import { drawnLayers, flattenLayers } from '../../titles/layerTree';
import { textDoc, textLayerOf } from './simpleGraphic';
import { styledLines } from './styledLines';
import { textPropsOf } from './textProps';
import { TEXT_STYLES } from './textPresets';
import { fittingTextSize, marginOf } from './textSize';

/**
 * Fits a graphic to a frame of another shape. Layers keep their relative places. A sticker of the simple editor, or a bar behind
 * its text, keeps its proportions and its size beside the texts, and a text that fitted the old frame gets a size that fits the new one.
 * What is pinned to the frame follows it by itself, from the one that it was made for.
 */
export function reshapeGraphic(graphic: Graphic, width: number, height: number): void {
  if (flattenLayers(graphic.layers).some(({ responsive }) => responsive.pinTo === 'frame')) return;
  if (graphic.movri) {
    reshapeShapes(graphic, width, height);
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

function reshapeShapes(graphic: Graphic, width: number, height: number): void {
  const pixels = titleScale(width, height) / titleScale(graphic.width, graphic.height);
  const hasText = textLayerOf(graphic) !== undefined;
  const growth = [graphic.width * pixels / width, graphic.height * pixels / height];
  for (const layer of drawnLayers(graphic.layers)) {
    if (isTextKind(layer.kind)) continue;
    const { kind, scale, size } = layer;
    // What darkens the picture behind a text reaches from edge to edge.
    const isAcross = (axis: 0 | 1) => hasText && kind === 'rectangle' && size[axis] * scale[axis] >= 100;
    const sideOf = (axis: 0 | 1) => (isAcross(axis) ? size[axis] : size[axis] * growth[axis]!);
    layer.size = [sideOf(0), sideOf(1)];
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
