import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, enumParam, numberParam, percentParam } from '../../model/params';
import { audioEffectDef, dbParam, hzParam } from '../define';

/** Sound: special effects, the stereo image and pitch. */
export const SPECIAL_STEREO_PITCH_EFFECTS: readonly EffectDef[] = [
  audioEffectDef({
    id: 'distortion',
    name: t('Distortion'),
    category: markMessage('Special'),
    dsp: 'distortion',
    params: [
      percentParam('drive', t('Drive'), 30),
      percentParam('tone', t('Tone{sound}', { sound: null }), 50),
      percentParam('mix', t('Mix'), 100),
      boolParam('linkChannels', t('Link Channels'), true),
      enumParam('curve', t('Curve'), 'soft', [
        { value: 'soft', label: t('Soft Clip') }, { value: 'hard', label: t('Hard Clip') },
        { value: 'tube', label: t('Tube') }, { value: 'fuzz', label: t('Fuzz') },
      ]),
    ],
  }),
  audioEffectDef({
    id: 'guitar-suite',
    name: t('Guitar Suite'),
    category: markMessage('Special'),
    dsp: 'guitar-suite',
    params: [
      boolParam('compressorEnabled', t('Compressor'), true),
      percentParam('compressorAmount', t('Compressor Amount'), 40),
      boolParam('filterEnabled', t('Filter'), true),
      hzParam('filterFreq', t('Filter Frequency'), 1200),
      percentParam('filterResonance', t('Resonance'), 30),
      boolParam('distortionEnabled', t('Distortion'), true),
      percentParam('distortionAmount', t('Distortion Amount'), 35),
      boolParam('ampEnabled', t('Amplifier'), true),
      enumParam('ampType', t('Amp Type'), 'clean', [
        { value: 'clean', label: t('Clean') }, { value: 'warm', label: t('Warm') },
        { value: 'bright', label: t('Bright') }, { value: 'stack', label: t('Stack') },
      ]),
    ],
  }),
  audioEffectDef({
    id: 'mastering',
    name: t('Mastering'),
    category: markMessage('Special'),
    dsp: 'mastering',
    params: [
      hzParam('eqLowShelfFreq', t('Equalizer: Low Shelf Frequency'), 120, 20, 1000),
      dbParam('eqLowShelfGain', t('Equalizer: Low Shelf Gain'), 0, -24, 24),
      hzParam('eqPeakFreq', t('Equalizer: Peak Frequency'), 1000, 50, 16000),
      dbParam('eqPeakGain', t('Equalizer: Peak Gain'), 0, -24, 24),
      numberParam('eqPeakQ', t('Equalizer: Peak Q'), 1, 0.1, 10, { step: 0.1 }),
      hzParam('eqHighShelfFreq', t('Equalizer: High Shelf Frequency'), 8000, 1000, 20000),
      dbParam('eqHighShelfGain', t('Equalizer: High Shelf Gain'), 0, -24, 24),
      percentParam('reverb', t('Reverb'), 0),
      enumParam('exciterMode', t('Exciter Mode'), 'retro', [
        { value: 'retro', label: t('Retro') }, { value: 'tape', label: t('Tape') }, { value: 'tube', label: t('Tube') },
      ]),
      percentParam('exciterAmount', t('Exciter Amount'), 0),
      percentParam('widener', t('Widener'), 0, -100, 100),
      percentParam('loudness', t('Loudness'), 0),
      dbParam('outputGain', t('Output Gain'), 0, -30, 30),
    ],
  }),
  audioEffectDef({
    id: 'vocal-enhancer',
    name: t('Vocal Enhancer'),
    category: markMessage('Special'),
    dsp: 'vocal-enhancer',
    params: [
      enumParam('mode', t('Mode'), 'male', [
        { value: 'male', label: t('Male') }, { value: 'female', label: t('Female') },
        { value: 'music', label: t('Music') },
      ]),
    ],
  }),
  audioEffectDef({
    id: 'loudness-radar',
    name: t('Loudness Radar'),
    category: markMessage('Special'),
    dsp: 'loudness-radar',
    measuresOnly: true,
    note: t('Measures only — the reading is drawn by the Loudness Meter panel, and the audio is passed through untouched.'),
    params: [
      numberParam('targetLoudness', t('Loudness Target'), -23, -40, 0, { unit: 'LUFS', step: 0.1 }),
      enumParam('scale', t('Radar Scale'), 'ebu-9', [
        { value: 'ebu-9', label: t('EBU +9') }, { value: 'ebu-18', label: t('EBU +18') },
      ]),
      enumParam('unit', t('Unit'), 'LUFS', [
        { value: 'LUFS', label: 'LUFS' }, { value: 'LKFS', label: 'LKFS' }, { value: 'LU', label: 'LU' },
      ]),
    ],
  }),
  audioEffectDef({
    id: 'channel-mixer-audio',
    name: t('Channel Mixer'),
    category: markMessage('Stereo Imagery'),
    dsp: 'audio-channel-mixer',
    params: [
      percentParam('leftToLeft', t('Left to Left'), 100, -100, 100),
      percentParam('rightToLeft', t('Right to Left'), 0, -100, 100),
      percentParam('leftToRight', t('Left to Right'), 0, -100, 100),
      percentParam('rightToRight', t('Right to Right'), 100, -100, 100),
      boolParam('invertPhase', t('Invert Phase')),
    ],
  }),
  audioEffectDef({
    id: 'stereo-expander',
    name: t('Stereo Expander'),
    category: markMessage('Stereo Imagery'),
    dsp: 'stereo-expander',
    params: [
      numberParam('centerChannel', t('Center Channel Pan'), 0, -100, 100),
      percentParam('stereoExpand', t('Stereo Expand'), 0, 0, 200),
    ],
  }),
  audioEffectDef({
    id: 'balance',
    name: t('Balance'),
    category: markMessage('Stereo Imagery'),
    dsp: 'pan',
    params: [
      numberParam('balance', t('Balance'), 0, -100, 100),
    ],
  }),
  audioEffectDef({
    id: 'swap-channels',
    name: t('Swap Channels'),
    category: markMessage('Stereo Imagery'),
    dsp: 'swap-channels',
    params: [],
  }),
  audioEffectDef({
    id: 'invert-audio',
    name: t('Invert'),
    category: markMessage('Stereo Imagery'),
    dsp: 'invert-audio',
    params: [],
  }),
  audioEffectDef({
    id: 'panner-ambisonics',
    name: t('Panner - Ambisonics'),
    category: markMessage('Stereo Imagery'),
    dsp: 'ambisonic-panner',
    needsAmbisonic: true,
    note: t('Reorients a 4-channel ambisonic (AmbiX) sound field. On a mono or stereo clip there is no field to turn and the effect does nothing.'),
    params: [
      numberParam('pan', t('Pan'), 0, -180, 180, { unit: '°' }),
      numberParam('tilt', t('Tilt'), 0, -180, 180, { unit: '°' }),
      numberParam('roll', t('Roll'), 0, -180, 180, { unit: '°' }),
    ],
  }),
  audioEffectDef({
    id: 'binauralizer-ambisonics',
    name: t('Binauralizer - Ambisonics'),
    category: markMessage('Stereo Imagery'),
    dsp: 'ambisonic-binauralizer',
    needsAmbisonic: true,
    note: t('Decodes a 4-channel ambisonic field to binaural stereo with an ILD/ITD head model — not a measured HRTF. Needs a 4-channel clip.'),
    params: [
      numberParam('pan', t('Pan'), 0, -180, 180, { unit: '°' }),
      numberParam('tilt', t('Tilt'), 0, -180, 180, { unit: '°' }),
      numberParam('roll', t('Roll'), 0, -180, 180, { unit: '°' }),
    ],
  }),
  audioEffectDef({
    id: 'pitch-shifter',
    name: t('Pitch Shifter'),
    category: markMessage('Time & Pitch'),
    dsp: 'pitch-shifter',
    params: [
      numberParam('semitones', t('Pitch'), 0, -24, 24, { step: 0.1 }),
      numberParam('cents', t('Fine Tune'), 0, -100, 100),
      enumParam('precision', t('Precision'), 'high', [
        { value: 'low', label: t('Low') }, { value: 'medium', label: t('Medium') }, { value: 'high', label: t('High') },
      ]),
      boolParam('formantPreserve', t('Preserve Formants')),
      percentParam('mix', t('Mix'), 100),
    ],
  }),
  audioEffectDef({
    id: 'mute-audio',
    name: t('Mute'),
    category: markMessage('Audio Fixed'),
    dsp: 'mute',
    params: [
      boolParam('mute', t('Mute'), true),
    ],
  }),
];
