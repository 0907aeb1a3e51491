import { t } from '../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import { createLayer } from './graphic';

/** Every layer, a group before what it holds. */
export function flattenLayers(layers: readonly GraphicLayer[]): GraphicLayer[] {
  return layers.flatMap((layer) => [layer, ...flattenLayers(layer.children ?? [])]);
}

/** Those that have a picture of their own: not the groups. */
export const drawnLayers = (layers: readonly GraphicLayer[]): GraphicLayer[] => flattenLayers(layers).filter(({ children }) => !children);

export function findLayer(graphic: Graphic, id: string): GraphicLayer | undefined {
  return flattenLayers(graphic.layers).find((layer) => layer.id === id);
}

/** The ids of those that are there, the front one first. */
export const presentLayers = (layers: readonly GraphicLayer[], ids: readonly string[]): string[] =>
  flattenLayers(layers).map(({ id }) => id).filter((id) => ids.includes(id));

/** Takes a layer out of wherever it is and answers it. */
export function detachLayer(layers: GraphicLayer[], id: string): GraphicLayer | undefined {
  const at = layers.findIndex((each) => each.id === id);
  if (at >= 0) return layers.splice(at, 1)[0];
  for (const { children } of layers) {
    const found = children && detachLayer(children, id);
    if (found) return found;
  }
  return undefined;
}

/** Puts a layer in front, in its group or at the top. */
export function insertLayer(graphic: Graphic, layer: GraphicLayer, groupId?: string): GraphicLayer {
  const group = groupId === undefined ? undefined : findLayer(graphic, groupId);
  if (group) (group.children ??= []).unshift(layer);
  else graphic.layers.unshift(layer);
  return layer;
}

export function removeLayers(graphic: Graphic, ids: readonly string[]): void {
  for (const id of ids) detachLayer(graphic.layers, id);
}

export function groupLayers(graphic: Graphic, ids: readonly string[], name = t('Group{layer}', { layer: null })): GraphicLayer {
  const children = ids.flatMap((id) => detachLayer(graphic.layers, id) ?? []);
  return insertLayer(graphic, createLayer('group', { name, children }));
}

/** Its layers look as they did: they take over what they had from the group. */
export function ungroupLayer(graphic: Graphic, groupId: string): void {
  if (!findLayer(graphic, groupId)?.children) return;
  const { children = [], visible, opacity } = detachLayer(graphic.layers, groupId)!;
  const share = opacity / 100;
  for (const layer of children) {
    layer.visible &&= visible;
    layer.opacity *= share;
    for (const keyframe of layer.keyframes?.opacity ?? []) {
      keyframe.value = Number(keyframe.value) * share;
      for (const handle of [keyframe.inHandle, keyframe.outHandle]) if (handle) handle[1] *= share;
    }
  }
  graphic.layers.unshift(...children);
}

export type Arrangement = 'front' | 'forward' | 'backward' | 'back';

/** Moves a layer among those at the top; the others stay where they are. */
export function arrangeLayer(graphic: Graphic, id: string, where: Arrangement): void {
  const { layers } = graphic;
  const index = layers.findIndex((layer) => layer.id === id);
  if (index < 0) return;
  const [layer] = layers.splice(index, 1);
  const places = { front: 0, forward: Math.max(0, index - 1), backward: Math.min(layers.length, index + 1), back: layers.length };
  layers.splice(places[where], 0, layer!);
}

export function adjacentLayerId(graphic: Graphic, id: string | undefined, step: 'next' | 'previous'): string | undefined {
  const ids = flattenLayers(graphic.layers).map((layer) => layer.id);
  const index = ids.findIndex((each) => each === id);
  if (index < 0) return ids[0];
  return ids[index + (step === 'next' ? 1 : -1)] ?? ids[index];
}
