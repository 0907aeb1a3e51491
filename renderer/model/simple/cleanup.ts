import type { ParamValue } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { newEffect, removeEffects } from '../effects/effects';
import { NAMES, placeEffect } from './effects';
import { audioOf } from './volume';

/** What brings a voice forward, in the order of the chain. */
const CLEANUP: readonly [effectId: string, params: Record<string, ParamValue>][] = [
  ['highpass', { cutoff: 80, q: 0.707 }],
  ['dehummer', { frequency: 50, reduction: 40, harmonics: 4, q: 20 }],
  ['denoise', { amount: 60, reduction: 60, fftSize: 2048 }],
  ['vocal-enhancer', {}],
  ['single-band-compressor', { threshold: -22, ratio: 3, attack: 6, release: 120, makeup: 4, knee: 6 }],
];

/** Takes rumble, hum and noise out of the clip's sound. */
export function setCleanup(sequence: Sequence, clip: Clip, on: boolean): void {
  for (const sound of audioOf(sequence, clip)) {
    removeEffects(sound, ({ name }) => name === NAMES.cleanup);
    if (on) for (const [id, params] of CLEANUP) placeEffect(sound, newEffect(id, NAMES.cleanup, params));
  }
}

export const hasCleanup = (sequence: Sequence, clip: Clip): boolean =>
  audioOf(sequence, clip).some(({ effects }) => effects.some(({ name }) => name === NAMES.cleanup));
