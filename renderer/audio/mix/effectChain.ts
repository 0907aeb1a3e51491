import { audioEffectById } from '../../../src/core/catalogue/effectRegistry';
import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalParam } from '../../../src/core/model/keyframes';
import { defaultParamValues } from '../../../src/core/model/params';
import { isMoving } from '../effects/params';
import type { EffectChainEntry } from '../types';

const withoutIdleKeyframes = (param: StoredParam): StoredParam => isMoving(param) ? param : evalParam(param);

/** The enabled effects that the audio catalogue knows, with the defaults of what an instance doesn't store. */
export function effectChain(instances: readonly (EffectInstance | null | undefined)[]): EffectChainEntry[] {
  return instances.flatMap((instance) => {
    const definition = instance?.enabled ? audioEffectById(instance.effectId) : undefined;
    if (!instance || !definition?.dsp) return [];
    const params = Object.entries(defaultParamValues(definition))
      .map(([id, value]) => [id, withoutIdleKeyframes(instance.params[id] ?? value)]);
    return [{ dsp: definition.dsp, params: Object.fromEntries(params) }];
  });
}

/** The volume is left out: the level curve holds it. What every clip has follows what was added to it. */
export function clipEffects({ effects }: Clip): EffectChainEntry[] {
  const shaping = effects.filter((effect) => effect.effectId !== 'volume');
  return effectChain([...shaping.filter((effect) => !effect.fixed), ...shaping.filter((effect) => effect.fixed)]);
}

const withParams = (chain: readonly EffectChainEntry[], change: (param: StoredParam) => StoredParam): EffectChainEntry[] =>
  chain.map(({ dsp, params }) => ({
    dsp, params: Object.fromEntries(Object.entries(params).map(([id, param]) => [id, change(param)])),
  }));

/** The effects as they stand at a time. */
export const chainAt = (chain: readonly EffectChainEntry[], time: number): EffectChainEntry[] =>
  withParams(chain, (param) => evalParam(param, time));

/** Effects for a sound that begins so many frames earlier: what moves in them comes that much later. */
export const chainLater = (chain: readonly EffectChainEntry[], frames: number): EffectChainEntry[] => (frames === 0
  ? [...chain]
  : withParams(chain, (param) => (isMoving(param)
    ? { ...param, keyframes: param.keyframes.map((key) => ({ ...key, time: key.time + frames })) }
    : param)));
