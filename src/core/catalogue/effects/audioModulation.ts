import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, numberParam, percentParam } from '../../model/params';
import { audioEffectDef, dbParam, hzParam } from '../define';

/** Sound: modulation, repair of noise, and rooms. */
export const MODULATION_REPAIR_REVERB_EFFECTS: readonly EffectDef[] = [
  audioEffectDef({
    id: 'chorus',
    name: t('Chorus'),
    category: markMessage('Modulation'),
    dsp: 'chorus',
    params: [
      numberParam('rate', t('Rate'), 1.5, 0.05, 10, { unit: 'Hz', step: 0.05 }),
      percentParam('depth', t('Depth'), 30),
      numberParam('voices', t('Voices'), 3, 1, 8),
      percentParam('width', t('Stereo Width'), 50),
      percentParam('mix', t('Dry/Wet'), 40),
      numberParam('delay', t('Delay Time'), 20, 1, 60, { unit: 'ms' }),
      percentParam('feedback', t('Feedback'), 0),
    ],
  }),
  audioEffectDef({
    id: 'flanger',
    name: t('Flanger'),
    category: markMessage('Modulation'),
    dsp: 'flanger',
    params: [
      numberParam('rate', t('Rate'), 0.3, 0.01, 10, { unit: 'Hz', step: 0.01 }),
      percentParam('depth', t('Depth'), 50),
      numberParam('delay', t('Initial Delay'), 2, 0.1, 20, { unit: 'ms', step: 0.1 }),
      percentParam('feedback', t('Feedback'), 40, -100, 100),
      percentParam('mix', t('Mix'), 50),
      boolParam('invert', t('Invert')),
    ],
  }),
  audioEffectDef({
    id: 'phaser',
    name: t('Phaser'),
    category: markMessage('Modulation'),
    dsp: 'phaser',
    params: [
      numberParam('rate', t('Rate'), 0.5, 0.01, 10, { unit: 'Hz', step: 0.01 }),
      percentParam('depth', t('Depth'), 60),
      numberParam('stages', t('Stages'), 4, 2, 12),
      percentParam('feedback', t('Feedback'), 30, -100, 100),
      hzParam('center', t('Center Frequency'), 1000, 100, 8000),
      percentParam('mix', t('Mix'), 50),
    ],
  }),
  audioEffectDef({
    id: 'denoise',
    name: t('DeNoise'),
    category: markMessage('Noise Reduction / Restoration'),
    dsp: 'denoise',
    params: [
      percentParam('amount', t('Amount'), 50),
      percentParam('reduction', t('Noise Reduction'), 60),
      numberParam('fftSize', t('FFT Size'), 2048, 512, 8192),
      boolParam('outputNoiseOnly', t('Output Noise Only')),
    ],
  }),
  audioEffectDef({
    id: 'dereverb',
    name: t('DeReverb'),
    category: markMessage('Noise Reduction / Restoration'),
    dsp: 'dereverb',
    params: [
      percentParam('amount', t('Amount'), 50),
      percentParam('reduction', t('Reduction'), 50),
      numberParam('fftSize', t('FFT Size'), 2048, 512, 8192),
    ],
  }),
  audioEffectDef({
    id: 'automatic-click-remover',
    name: t('Automatic Click Remover'),
    category: markMessage('Noise Reduction / Restoration'),
    dsp: 'declick',
    params: [
      percentParam('threshold', t('Threshold'), 30),
      percentParam('complexity', t('Complexity'), 16, 1, 100),
    ],
  }),
  audioEffectDef({
    id: 'studio-reverb',
    name: t('Studio Reverb'),
    category: markMessage('Reverb'),
    dsp: 'reverb',
    params: [
      percentParam('size', t('Room Size'), 50),
      percentParam('decay', t('Decay'), 40),
      percentParam('earlyReflections', t('Early Reflections'), 20),
      numberParam('width', t('Width'), 100, 0, 100),
      percentParam('highDamping', t('High Frequency Damping'), 50),
      percentParam('lowDamping', t('Low Frequency Damping'), 20),
      percentParam('dry', t('Dry'), 80),
      percentParam('wet', t('Wet'), 20),
      numberParam('preDelay', t('Pre-Delay'), 20, 0, 200, { unit: 'ms' }),
    ],
  }),
  audioEffectDef({
    id: 'convolution-reverb',
    name: t('Convolution Reverb'),
    category: markMessage('Reverb'),
    dsp: 'convolution-reverb',
    params: [
      { id: 'impulse', name: t('Impulse'), type: 'file', default: '', keyframable: false },
      percentParam('mix', t('Mix'), 25),
      percentParam('roomSize', t('Room Size'), 50),
      dbParam('damping', t('Damping LF'), 0, -24, 0),
      dbParam('dampingHF', t('Damping HF'), -3, -24, 0),
      numberParam('preDelay', t('Pre-Delay'), 10, 0, 200, { unit: 'ms' }),
      percentParam('width', t('Width'), 100),
      dbParam('gain', t('Gain'), 0, -24, 24),
    ],
  }),
  audioEffectDef({
    id: 'surround-reverb',
    name: t('Surround Reverb'),
    category: markMessage('Reverb'),
    dsp: 'reverb',
    params: [
      percentParam('size', t('Room Size'), 60),
      percentParam('decay', t('Decay'), 50),
      percentParam('wet', t('Wet'), 25),
      percentParam('centerLevel', t('Center Level'), 50),
      percentParam('lfeLevel', t('LFE Level'), 0),
    ],
  }),
];
