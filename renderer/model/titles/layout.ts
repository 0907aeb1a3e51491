import type { Keyframe, ParamValue } from '../../../src/core/model/animation';
import type { Graphic, GraphicLayer, LayerAppearance, TextStyle } from '../../../src/core/model/graphics';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';
import { titleScale } from '../../../src/core/model/titleScale';
import type { LayerBox } from './layerBounds';
import { layerBounds, unionOf } from './layerBounds';
import { rollOffset } from './roll';
import { roughTextWidth } from './textWidth';

export type DrawItemKind = 'text' | 'rect' | 'ellipse' | 'polygon' | 'path' | 'image' | 'clip';

/** One thing to draw, as it stands at one frame. Places and sizes are fractions of the frame. */
export interface GraphicDrawItem extends LayerBox {
  kind: DrawItemKind;
  layerId: string;
  /** Degrees. */
  rotation: number;
  /** 0 to 1, groups counted in. */
  opacity: number;
  text?: string;
  textStyle?: TextStyle;
  appearance: LayerAppearance;
  cornerRadius?: number;
  polygonSides?: number;
  pathData?: string;
  filePath?: string;
  clipItemId?: string;
  /** Where the anchor point stands. */
  ax?: number;
  ay?: number;
  anchor?: [number, number];
  /** Horizontal scale; 1 when absent. */
  sx?: number;
}

const DRAW_KINDS: Partial<Record<GraphicLayer['kind'], DrawItemKind>> = {
  text: 'text', 'vertical-text': 'text', rectangle: 'rect', ellipse: 'ellipse', polygon: 'polygon', path: 'path', file: 'image',
};

type AnimatedProperty = keyof NonNullable<GraphicLayer['keyframes']>;

export function layerKeyframeValue<V extends ParamValue>(
  layer: GraphicLayer, property: AnimatedProperty, fallback: V, frame: number,
): V {
  const keyframes = layer.keyframes?.[property] as Keyframe<V>[] | undefined;
  return (keyframes && interpolateKeyframes(keyframes, frame)) ?? fallback;
}

/**
 * What a graphic shows at a frame of its clip, back to front. A group lends its layers its opacity and nothing else.
 * `duration` is the clip's length in frames.
 */
export function layoutGraphic(graphic: Graphic, frame: number, duration: number): GraphicDrawItem[] {
  const items = layoutLayers(graphic.layers, graphic, frame, 1);
  if (graphic.roll.mode === 'none' || items.length === 0) return items;
  const { span, before } = rollingLength(items, graphic);
  const [dx, dy] = rollOffset(graphic.roll, frame, duration, span, before);
  return items.map((item) => ({ ...item, x: item.x + dx, y: item.y + dy, ax: item.ax! + dx, ay: item.ay! + dy }));
}

function layoutLayers(layers: readonly GraphicLayer[], graphic: Graphic, frame: number, opacity: number): GraphicDrawItem[] {
  return layers.filter((layer) => layer.visible).reverse().flatMap((layer) => (layer.children
    ? layoutLayers(layer.children, graphic, frame, (opacity * layer.opacity) / 100)
    : layoutLayer(layer, graphic, frame, opacity)));
}

function layoutLayer(layer: GraphicLayer, graphic: Graphic, frame: number, opacity: number): GraphicDrawItem {
  const position = layerKeyframeValue(layer, 'position', layer.position, frame);
  const scale = pairOf(layerKeyframeValue<number | number[]>(layer, 'scale', layer.scale, frame));
  const reveal = Math.min(1, Math.max(0, layerKeyframeValue(layer, 'reveal', 1, frame)));
  return {
    ...layerBounds({ ...layer, position, scale }, graphic),
    kind: DRAW_KINDS[layer.kind] ?? 'clip',
    layerId: layer.id,
    rotation: layerKeyframeValue(layer, 'rotation', layer.rotation, frame),
    opacity: (layerKeyframeValue(layer, 'opacity', layer.opacity, frame) / 100) * opacity,
    text: layer.text && revealedText(layer.text, reveal),
    textStyle: layer.textStyle,
    appearance: layer.appearance,
    cornerRadius: layer.cornerRadius,
    polygonSides: layer.polygonSides,
    pathData: layer.pathData,
    filePath: layer.filePath,
    clipItemId: layer.clipItemId,
    ax: position[0],
    ay: position[1],
    anchor: layer.anchor,
    sx: scale[0] / 100,
  };
}

function pairOf(scale: number | number[]): [number, number] {
  const [x = 100, y = x] = typeof scale === 'number' ? [scale] : scale;
  return [x, y];
}

function revealedText(text: string, share: number): string {
  if (share === 1) return text;
  const characters = [...text];
  return characters.slice(0, Math.round(characters.length * share)).join('');
}

/** Rolling content counts as a little longer than the frame; what reaches further, as long as it is. */
const SHORTEST_SPAN = 1.2;

function rollingLength(items: readonly GraphicDrawItem[], graphic: Graphic): { span: number; before: number } {
  const { mode } = graphic.roll;
  const { x, y, width, height } = unionOf(items.map((item) => (mode === 'roll' ? item : withTextWidth(item, graphic))));
  const [start, length] = mode === 'roll' ? [y, height] : [x, width];
  const before = mode === 'crawl-right' ? start + length - 1 : -start;
  return { span: Math.max(SHORTEST_SPAN, length), before: Math.max(0, before) };
}

/** A text's box by the widths of its letters: a long line would otherwise come in half-way. */
function withTextWidth(item: GraphicDrawItem, { width, height }: Graphic): LayerBox {
  if (item.kind !== 'text' || item.textStyle?.orientation !== 'horizontal') return item;
  const { fontFamily, fontSize } = item.textStyle;
  const textWidth = roughTextWidth(item.text ?? '', fontFamily) * fontSize * titleScale(width, height) * (item.sx ?? 1);
  const wanted = Math.max(item.width, textWidth / width);
  return { ...item, x: item.x - (wanted - item.width) * (item.anchor?.[0] ?? 0), width: wanted };
}
