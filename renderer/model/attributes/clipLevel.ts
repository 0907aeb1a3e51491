import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import { evalNumberParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import type { OwnValue } from '../effects/fades';
import { fadeableOf, getFades, isFaded, ownVolume, withFades, withoutFades } from '../effects/fades';
import { storedFixedEffect } from './clipEffects';

/** A sound's own level in dB, without the fades over it. */
export function clipLevel(clip: Clip): StoredParam {
  const level = ownVolume(clip)?.params.level ?? 0;
  return isFaded(clip) ? withoutFades(level, getFades(clip), fadeableOf(clip)) : level;
}

/** Gives a sound another level. Its fades are laid over it. */
export function setClipLevel(sequence: Sequence, clip: Clip, level: StoredParam): void {
  const { params } = storedFixedEffect(clip, 'volume');
  const own = isAnimatedParam(level) && level.animated ? level as OwnValue : evalNumberParam(level);
  params.level = isFaded(clip) ? withFades(sequence, own, clip.duration, getFades(clip), fadeableOf(clip)) : level;
}

/** What a parameter is by itself, also while keyframes count instead. */
export const stillValue = (stored: StoredParam | undefined): number => evalNumberParam(isAnimatedParam(stored) ? stored.value : stored);

/** The parameter with another value by itself. Its keyframes stay. */
export const withStillValue = (stored: StoredParam | undefined, value: number): StoredParam => (isAnimatedParam(stored) ? { ...stored, value } : value);
