import type { Keyframe } from '../../../../src/core/model/animation';
import type { GraphicLayer } from '../../../../src/core/model/graphics';
import { unionOf } from '../../titles/layerBounds';
import { drawnLayers } from '../../titles/layerTree';

type Point = readonly [x: number, y: number];

/** Changes the numbers of what was animated, such as both of a position. */
function carry(keyframes: Keyframe[] | undefined, change: (value: number, axis: number) => number): void {
  for (const key of keyframes ?? []) {
    if (Array.isArray(key.value)) key.value = (key.value as number[]).map(change) as [number, number];
    else if (typeof key.value === 'number') key.value = change(key.value, 0);
  }
}

/** Puts a layer elsewhere, with its whole way if it was animated, and with all that it holds if it is a group. */
export function placeLayer(layer: GraphicLayer, [x, y]: Point): void {
  const by = [x - layer.position[0], y - layer.position[1]] as const;
  layer.position = [x, y];
  carry(layer.keyframes?.position, (value, axis) => value + by[axis]!);
  for (const child of layer.children ?? []) placeLayer(child, [child.position[0] + by[0], child.position[1] + by[1]]);
}

/** Makes layers larger or smaller around a place, throughout where their sizes are animated. */
export function growLayers(layers: readonly GraphicLayer[], [atX, atY]: Point, factor: number): void {
  for (const layer of layers) {
    const [[x, y], [scaleX, scaleY]] = [layer.position, layer.scale];
    placeLayer(layer, [atX + (x - atX) * factor, atY + (y - atY) * factor]);
    layer.scale = [scaleX * factor, scaleY * factor];
    carry(layer.keyframes?.scale, (value) => value * factor);
  }
}

/** Gives a layer a size in percent. What a group holds grows around its middle. */
export function resizeLayer(layer: GraphicLayer, percent: number): void {
  const drawn = drawnLayers([layer]);
  const { x, y, width, height } = unionOf(drawn.map(({ position }) => ({ x: position[0], y: position[1], width: 0, height: 0 })));
  growLayers(drawn, [x + width / 2, y + height / 2], percent / layer.scale[0]);
  layer.scale = [percent, percent];
}

/** Turns a layer to an angle in degrees, and by as much throughout if it turns. */
export function turnLayer(layer: GraphicLayer, degrees: number): void {
  const by = degrees - layer.rotation;
  layer.rotation = degrees;
  carry(layer.keyframes?.rotation, (value) => value + by);
}
