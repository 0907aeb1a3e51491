import type { Keyframe } from '../../../src/core/model/animation';
import type { Graphic, GraphicLayer, LayerAppearance, TextStyle } from '../../../src/core/model/graphics';
import { interpolateKeyframes } from '../../../src/core/model/keyframes';
import { isTextKind } from './graphic';
import type { LayerBox } from './layerBounds';
import { layerBounds, unionOf } from './layerBounds';
import { layerValueAt } from './layerValues';
import { keyframeTime, pinnedBox } from './responsive';
import { rollOffset } from './roll';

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

/** How a title is used: what its settings for other lengths and shapes go by. */
export interface TitleUse {
  /** Frames of the clip's sequence that the title's item lasts. Absent: as long as the clip. */
  madeFor?: number;
  /** The frame that it is drawn in. Absent: its own. */
  frameSize?: Pick<Graphic, 'width' | 'height'>;
  /** Where a part is drawn in that frame. Absent: as reckoned by the number of its characters. */
  boxOf?: (item: GraphicDrawItem) => LayerBox;
}

/**
 * What a graphic shows at a frame of its clip, back to front. A group lends its layers its opacity and nothing else.
 * `duration` is the clip's length in frames.
 */
export function layoutGraphic(graphic: Graphic, frame: number, duration: number, { madeFor, frameSize = graphic, boxOf = (item) => item }: TitleUse = {}): GraphicDrawItem[] {
  const scene = { graphic, frameSize, time: keyframeTime(graphic, frame, duration, madeFor) };
  const items = layoutLayers(graphic.layers, scene, 1);
  if (graphic.roll.mode === 'none' || items.length === 0) return items;
  const { mode } = graphic.roll;
  // What crawls goes on until the last letter of its lines has left, also while they are being typed. Its own movement comes on top.
  const whole = layoutLayers(graphic.layers, { ...scene, time: 0, isWhole: true }, 1);
  const [before, after] = overhang(mode === 'roll' ? whole : whole.map(boxOf), mode);
  const [dx, dy] = rollOffset(graphic.roll, frame, duration, after, before);
  return items.map((item) => ({ ...item, x: item.x + dx, y: item.y + dy, ax: item.ax! + dx, ay: item.ay! + dy }));
}

/** What the layers of one picture have in common. */
interface Scene {
  graphic: Graphic;
  frameSize: Pick<Graphic, 'width' | 'height'>;
  /** By which keyframes are read. */
  time: number;
  /** Whether texts are as they are once all is revealed. */
  isWhole?: boolean;
}

function layoutLayers(layers: readonly GraphicLayer[], scene: Scene, opacity: number): GraphicDrawItem[] {
  return layers.filter((layer) => layer.visible).reverse().flatMap((layer) => (layer.children
    ? layoutLayers(layer.children, scene, (opacity * layer.opacity) / 100)
    : layoutLayer(layer, scene, opacity)));
}

function layoutLayer(layer: GraphicLayer, { graphic, frameSize, time, isWhole }: Scene, opacity: number): GraphicDrawItem {
  const [position, scale] = [layerValueAt(layer, 'position', time), layerValueAt(layer, 'scale', time)];
  const reveal = isWhole ? 1 : Math.min(1, Math.max(0, interpolateKeyframes(layer.keyframes?.reveal as Keyframe<number>[] | undefined ?? [], time) ?? 1));
  const own = layerBounds({ ...layer, position, scale }, graphic);
  const box = pinnedBox(own, layer.responsive, graphic, frameSize, isTextKind(layer.kind));
  return {
    ...box,
    kind: DRAW_KINDS[layer.kind] ?? 'clip',
    layerId: layer.id,
    rotation: layerValueAt(layer, 'rotation', time),
    opacity: (layerValueAt(layer, 'opacity', time) / 100) * opacity,
    text: layer.text && revealedText(layer.text, reveal),
    textStyle: layer.textStyle,
    appearance: layer.appearance,
    cornerRadius: layer.cornerRadius,
    polygonSides: layer.polygonSides,
    pathData: layer.pathData,
    filePath: layer.filePath,
    clipItemId: layer.clipItemId,
    ax: box === own ? position[0] : box.x + box.width * layer.anchor[0],
    ay: box === own ? position[1] : box.y + box.height * layer.anchor[1],
    anchor: layer.anchor,
    sx: scale[0] / 100,
  };
}

/** Finds what is seen as one sign, such as a flag, a family or a letter with its vowels. */
const SIGNS = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

function revealedText(text: string, share: number): string {
  if (share === 1) return text;
  const characters = [...text];
  const end = characters.slice(0, Math.round(characters.length * share)).join('').length;
  // One that isn't whole yet waits for its last character.
  return text.slice(0, SIGNS.segment(text).containing(end)?.index ?? end);
}

/** How far rolling content reaches out of the frame: what comes first, and what comes last. Less than nothing where it ends inside. */
function overhang(boxes: readonly LayerBox[], mode: Graphic['roll']['mode']): [before: number, after: number] {
  const { x, y, width, height } = unionOf(boxes);
  const [start, length] = mode === 'roll' ? [y, height] : [x, width];
  const [ahead, behind] = [0 - start, start + length - 1];
  return mode === 'crawl-right' ? [behind, ahead] : [ahead, behind];
}
