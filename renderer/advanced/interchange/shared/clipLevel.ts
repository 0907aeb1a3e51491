import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Track } from '../../../../src/core/model/sequence';
import { isMoving, readNumberParam } from '../../../audio/effects/params';

/** Gains that don't reach this many dB aren't worth an effect. */
export const AUDIBLE_DB = 0.01;

/** Other programs take one gain for a clip: a volume that moves stays behind. */
const movesVolume = ({ effectId, params }: EffectInstance): boolean => effectId === 'volume' && isMoving(params.level ?? 0);

const sounds = ({ enabled, params }: EffectInstance): boolean => enabled && !readNumberParam(params, 'bypass');

/** dB by which a clip's sound is louder than its file's: its own gain, its volume and its track's. 0 when that can't be heard. */
export function steadyGainDb({ gainDb, effects }: Clip, { volumeDb = 0 }: Track): number {
  const volumes = effects.filter((effect) => effect.effectId === 'volume' && sounds(effect) && !movesVolume(effect));
  const gain = volumes.reduce((sum, { params }) => sum + readNumberParam(params, 'level'), gainDb + volumeDb);
  return Math.abs(gain) > AUDIBLE_DB ? gain : 0;
}

const TRAVELLING = ['volume', 'motion', 'opacity'];

/** The effects that a person added to a clip and that stay behind when it goes to another program. */
export const effectsLeftBehind = ({ effects }: Clip): EffectInstance[] => effects.filter((effect) =>
  sounds(effect) && (movesVolume(effect) || !effect.fixed && !TRAVELLING.includes(effect.effectId)));
