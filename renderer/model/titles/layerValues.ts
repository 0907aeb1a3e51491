import type { Keyframe } from '../../../src/core/model/animation';
import { deepCopy } from '../../../src/core/model/copy';
import type { GraphicLayer } from '../../../src/core/model/graphics';
import { interpolateKeyframes, setKeyframe } from '../../../src/core/model/keyframes';
import { forReading } from '../timeline/reading';

/** What of a layer a person can animate. */
export type LayerProperty = 'position' | 'scale' | 'rotation' | 'opacity';
type LayerValue<P extends LayerProperty> = GraphicLayer[P];

/** A layer's keyframes are a bare list: it is animated while there are some. */
export const isLayerAnimated = ({ keyframes }: Pick<GraphicLayer, 'keyframes'>, property: LayerProperty): boolean =>
  (keyframes?.[property]?.length ?? 0) > 0;

/** The value at a time, in frames of the title. Scales are stored as one number, too. */
export function layerValueAt<P extends LayerProperty>(layer: Pick<GraphicLayer, P | 'keyframes'>, property: P, time: number): LayerValue<P> {
  const value = interpolateKeyframes(layer.keyframes?.[property] ?? [], time) ?? layer[property];
  return (property === 'scale' && !Array.isArray(value) ? [value, value] : value) as LayerValue<P>;
}

/** Sets what a person sees at a time: the keyframe there of what is animated, the value of all else. */
export function setLayerValue<P extends LayerProperty>(layer: GraphicLayer, property: P, value: LayerValue<P>, time: number): void {
  const keyframes = layer.keyframes?.[property];
  if (!keyframes?.length) {
    layer[property] = value;
    return;
  }
  const present = keyframes.find((key) => key.time === time)?.interpolation;
  setKeyframe({ animated: true, value, keyframes }, time, value, present);
}

/** Animates a property from its present value on. */
export function animateLayer(layer: GraphicLayer, property: LayerProperty, time: number): void {
  const first: Keyframe = { time, value: deepCopy(forReading(layer)[property]), interpolation: 'linear' };
  layer.keyframes = { ...layer.keyframes, [property]: [first] };
}

/** The property goes back to its value from before. */
export function stopLayerAnimation(layer: GraphicLayer, property: LayerProperty): void {
  delete layer.keyframes?.[property];
}

/** Moves a layer, or all that a group holds, by fractions of the title. */
export function moveLayer(layer: GraphicLayer, dx: number, dy: number, time: number): void {
  if (layer.children) {
    for (const child of layer.children) moveLayer(child, dx, dy, time);
    return;
  }
  const [x, y] = layerValueAt(layer, 'position', time);
  setLayerValue(layer, 'position', [x + dx, y + dy], time);
}
