/*
 * Describes the audio cross-fades as plain data: they carry no shader, only the name of a gain
 * curve, and share one array of common parameters.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { GainCurve, TransitionDef } from '../../model/transitions';
import { TRANSITION_COMMON_PARAMS } from './common';

const crossFade = (id: string, name: string, gainCurve: GainCurve, note: string): TransitionDef =>
  ({ id, name, category: markMessage('Audio'), kind: 'audio', params: TRANSITION_COMMON_PARAMS, gainCurve, note });

/**
 * Projects store the id, not the curve's name; the two differ for 'exponential-fade', whose curve
 * is 'exponential'.
 */
export const AUDIO_TRANSITIONS: readonly TransitionDef[] = [
  crossFade('constant-gain', t('Constant Gain'), 'constant-gain',
    t('Linear amplitude cross-fade; audible dip at the midpoint.')),
  crossFade('constant-power', t('Constant Power'), 'constant-power',
    t('Default audio transition: equal-power (cosine) cross-fade.')),
  crossFade('exponential-fade', t('Exponential Fade'), 'exponential',
    t('Logarithmic curve fade out over a smooth logarithmic curve.')),
];
