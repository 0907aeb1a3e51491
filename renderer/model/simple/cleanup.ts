import type { ParamValue } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { dropEffects, isDescription, newEffect } from '../effects/effects';
import { NAMES, placeEffect } from '../effects/placeEffect';
import { audioOf } from './volume';

type Link = readonly [effectId: string, params: Readonly<Record<string, ParamValue>>];

/** What brings a voice forward, in the order of the chain. */
export const CLEANING = {
  reduceRumble: ['highpass', { cutoff: 80, q: 0.707 }],
  deHum: ['dehummer', { frequency: 50, reduction: 40, harmonics: 4, q: 20 }],
  reduceNoise: ['denoise', { amount: 60, reduction: 60, fftSize: 2048 }],
  enhance: ['vocal-enhancer', {}],
  // In the advanced editor alone.
  deEss: ['deesser', { mode: 'broadband', centerFrequency: 6500, bandwidth: 2500, threshold: -26, gain: 40 }],
  dynamics: ['single-band-compressor', { threshold: -22, ratio: 3, attack: 6, release: 120, makeup: 4, knee: 6 }],
} as const satisfies Record<string, Link>;

const { deEss: _, ...own } = CLEANING;

const isOwn = ({ name }: EffectInstance): boolean => name === NAMES.cleanup;

/** Whether the advanced editor's description of a voice made an effect to clean it. */
const isDescribed = (effect: EffectInstance): boolean => isDescription(effect) && Object.values<Link>(CLEANING).some(([id, values]) => (
  id === effect.effectId && Object.entries(values).every(([param, value]) => evalParam(effect.params[param]) === value)));

const isCleanedByDescription = ({ effects }: Clip): boolean => effects.some((effect) => effect.effectId === CLEANING.enhance[0] && isDescribed(effect));

/** Takes rumble, hum and noise out of the clip's sound. */
export function setCleanup(sequence: Sequence, clip: Clip, on: boolean): void {
  for (const sound of audioOf(sequence, clip)) {
    if (isCleanedByDescription(sound)) dropEffects(sound, isDescribed);
    dropEffects(sound, isOwn);
    if (on) for (const [id, params] of Object.values<Link>(own)) placeEffect(sound, newEffect(id, NAMES.cleanup, params));
  }
}

export const hasCleanup = (sequence: Sequence, clip: Clip): boolean =>
  audioOf(sequence, clip).some((sound) => sound.effects.some(isOwn) || isCleanedByDescription(sound));
