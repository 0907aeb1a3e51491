import type { Keyframe } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { flattenLayers } from '../../titles/layerTree';
import { pinnedPace } from '../../titles/responsive';
import { primaryLayerOf, textDoc } from './simpleGraphic';

/** Changes the numbers of what was animated, such as both of a position. */
function carry(keyframes: Keyframe[] | undefined, change: (value: number, axis: number) => number): void {
  for (const key of keyframes ?? []) {
    if (Array.isArray(key.value)) key.value = (key.value as number[]).map(change) as [number, number];
    else if (typeof key.value === 'number') key.value = change(key.value, 0);
  }
}

/** Puts a layer elsewhere, with its whole way if it was animated, and with all that it holds if it is a group. */
export function placeLayer(layer: GraphicLayer, [x, y]: readonly [x: number, y: number]): void {
  const by = [x - layer.position[0], y - layer.position[1]] as const;
  layer.position = [x, y];
  carry(layer.keyframes?.position, (value, axis) => value + by[axis]!);
  for (const child of layer.children ?? []) placeLayer(child, [child.position[0] + by[0], child.position[1] + by[1]]);
}

/** Gives a layer a size in percent. One whose size is animated grows or shrinks by as much throughout. */
export function resizeLayer(layer: GraphicLayer, percent: number): void {
  const factor = percent / layer.scale[0];
  layer.scale = [percent, percent];
  carry(layer.keyframes?.scale, (value) => value * factor);
}

/** Turns a layer to an angle in degrees, and by as much throughout if it turns. */
export function turnLayer(layer: GraphicLayer, degrees: number): void {
  const by = degrees - layer.rotation;
  layer.rotation = degrees;
  carry(layer.keyframes?.rotation, (value) => value + by);
}

/** How far a title or a sticker goes in a frame, in fractions of it, for each fraction by which its place changes. */
export function paceOf(project: Project, clip: Clip, frame: Pick<Graphic, 'width' | 'height'>): [across: number, down: number] {
  const graphic = textDoc(project, clip);
  const layer = graphic && primaryLayerOf(graphic);
  return layer ? pinnedPace(layer.responsive, graphic, frame) : [1, 1];
}

/**
 * Moves or resizes a title by its text, or a sticker: the other layers go along and grow around its place, so that nothing is torn
 * apart. `edit` changes the text alone.
 */
export function placeWhole(project: Project, clip: Clip, frame: Pick<Graphic, 'width' | 'height'>, edit: () => void): void {
  const graphic = textDoc(project, clip);
  const main = graphic && primaryLayerOf(graphic);
  if (!main) return;
  const own = new Set(flattenLayers([main]).map(({ id }) => id));
  const [[fromX, fromY], [size]] = [[...main.position], [...main.scale]] as [number[], number[]];
  edit();
  const grown = main.scale[0] / size! - 1;
  const pace = pinnedPace(main.responsive, graphic, frame);
  const by = [main.position[0] - fromX!, main.position[1] - fromY!].map((way, axis) => way * pace[axis]!);
  for (const layer of flattenLayers(graphic.layers).filter(({ id, children }) => !children && !own.has(id))) {
    const [across, down] = pinnedPace(layer.responsive, graphic, frame);
    const [x, y] = layer.position;
    placeLayer(layer, [x + by[0]! / across + (x - fromX!) * grown, y + by[1]! / down + (y - fromY!) * grown]);
    layer.scale = [layer.scale[0] * (1 + grown), layer.scale[1] * (1 + grown)];
    carry(layer.keyframes?.scale, (value) => value * (1 + grown));
  }
}
