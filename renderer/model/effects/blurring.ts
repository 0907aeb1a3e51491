import type { StoredParam } from '../../../src/core/model/animation';
import type { EffectInstance } from '../../../src/core/model/effects';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import { effectDefinition } from './effects';

/** Parameters that say over how many pixels of the frame an effect blurs. */
const BLURS: Readonly<Record<string, readonly string[]>> = {
  'gaussian-blur': ['blurriness'],
  'camera-blur': ['blur'],
  'directional-blur': ['length'],
  'channel-blur': ['red', 'green', 'blue', 'alpha'],
  'bokeh-blur': ['blurRadius'],
  'compound-blur': ['maximumBlur'],
  'focus-blur': ['blurriness'],
  'vr-blur': ['blurriness'],
};

export const isBlur = ({ effectId }: EffectInstance): boolean => effectId in BLURS;

function multiplied(stored: StoredParam, factor: number): StoredParam {
  if (typeof stored === 'number') return stored * factor;
  if (!isAnimatedParam(stored)) return stored;
  const times = <Value>(value: Value) => (typeof value === 'number' ? value * factor : value);
  const handle = ([frames, value]: [number, number]): [number, number] => [frames, value * factor];
  return {
    ...stored, value: times(stored.value), keyframes: stored.keyframes.map(({ inHandle, outHandle, ...key }) => ({
      ...key, value: times(key.value), ...inHandle && { inHandle: handle(inHandle) }, ...outHandle && { outHandle: handle(outHandle) },
    })),
  };
}

/**
 * Lets an effect make as much of a picture unrecognisable as before that is now so many times as large, in pixels of a frame that is `wider`
 * and `higher` by such factors.
 */
export function blurAsBefore({ effectId, params }: EffectInstance, enlarged: number, wider: number, higher: number): void {
  const usual = (id: string) => effectDefinition(effectId).params.find((param) => param.id === id)!.default;
  const change = (id: string, factor: number) => { params[id] = multiplied(params[id] ?? usual(id), factor); };
  for (const id of BLURS[effectId] ?? []) change(id, enlarged);
  if (effectId === 'mosaic') {
    // Its blocks are counted along the frame.
    change('horizontalBlocks', wider / enlarged);
    change('verticalBlocks', higher / enlarged);
  }
}
