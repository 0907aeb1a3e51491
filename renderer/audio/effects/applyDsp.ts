import type { ChannelBuffer } from '../types';
import { CHARACTER_EFFECTS } from './characterEffects';
import { DYNAMICS_EFFECTS } from './dynamicsEffects';
import { FILTER_EFFECTS } from './filterEffects';
import { LEVEL_EFFECTS } from './levelEffects';
import type { EffectParams } from './params';
import { ParamReader } from './params';
import type { EffectContext, EffectProcessor } from './sound';
import { WholeSound } from './sound';
import { SPACE_EFFECTS } from './spaceEffects';

const PROCESSORS = new Map<string, EffectProcessor>(Object.entries({
  ...LEVEL_EFFECTS, ...DYNAMICS_EFFECTS, ...SPACE_EFFECTS, ...FILTER_EFFECTS, ...CHARACTER_EFFECTS,
}));

/**
 * Runs one effect, named by its definition's processing kind, on a sound that begins from silence. Animated parameters
 * are read at their still value. The same buffer comes back, untouched if the kind is unknown or the effect bypassed.
 */
export function applyDsp(
  dsp: string,
  params: EffectParams,
  sound: ChannelBuffer,
  { startSeconds = 0, whole = new WholeSound(sound.channels), impulse }: Partial<EffectContext> = {},
): ChannelBuffer {
  const reader = new ParamReader(params);
  if (!reader.isOn('bypass')) PROCESSORS.get(dsp)?.(sound, reader, { impulse, startSeconds, whole });
  return sound;
}
