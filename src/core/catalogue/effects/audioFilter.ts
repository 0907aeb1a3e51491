/*
 * Describes delays, filters and equalizers as plain data: an id, a shown name, a category, a dsp
 * key and parameters with their defaults and ranges. No sound is processed here. Entries may share
 * a dsp key with different parameters, as the notch and the hum remover do, so that key alone
 * doesn't tell which parameters exist. Names pass through t while the module loads, but categories
 * are only marked and stay English, because the registry groups by them and translates them when
 * it sorts or searches. The three graphic equalizers come from one builder, which turns a list of
 * labels into one gain per band and an output gain.
 */
import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { EffectDef } from '../../model/effects';
import { boolParam, enumParam, numberParam, percentParam } from '../../model/params';
import { audioEffectDef, dbParam, hzParam } from '../define';

/** Bands in order of rising frequency; the processing knows their number from the parameters. */
const graphicEq = (id: string, name: string, bandLabels: string[]): EffectDef => audioEffectDef({
  id,
  name,
  category: markMessage('Filter & EQ'),
  dsp: 'graphic-eq',
  params: [
    ...bandLabels.map((label, band) => dbParam(`b${band}`, label, 0, -24, 24)),
    dbParam('output', t('Output Gain'), 0, -24, 24),
  ],
});

/**
 * Frequencies in hertz, each about double the one before, used only to label the ten-band
 * equalizer: 31 becomes "31 Hz" on parameter b0, and 16000 becomes "16000 Hz" on b9. The parameter
 * ids come from the position in this list and not from the frequency. Inserting a value at the
 * front would therefore move every label on by one id, and a gain kept under b0 would then belong
 * to another band. The definition passes on ids and labels but not these numbers, so an edit here
 * changes what is shown without handing the processing a new frequency.
 */
const TEN_BANDS = [31, 63, 125, 250, 500, 1000, 2000, 4000, 8000, 16000];
/**
 * Labels bands by number where no frequencies are listed. Array.from calls the function once for
 * each index from 0, and adding 1 makes the labels start at 1, while graphicEq counts its ids from
 * 0. For a count of 20 the labels run from "Band 1" to "Band 20" on b0 to b19, so "Band 5" is b4,
 * and the output gain follows as the twenty-first parameter. The number is passed as a value so
 * that all bands share one text to translate; a text assembled with the number inside is no
 * literal, and collectTexts in scripts/texts.mjs would list that call as a fault.
 */
const numberedBands = (count: number) =>
  Array.from({ length: count }, (_, band) => t('Band {value}', { value: band + 1 }));

/** Sound: echoes, filters and equalizers. */
export const DELAY_AND_FILTER_EFFECTS: readonly EffectDef[] = [
  audioEffectDef({
    id: 'delay',
    name: t('Delay'),
    category: markMessage('Delay & Echo'),
    dsp: 'delay',
    params: [
      numberParam('delay', t('Delay'), 0.5, 0, 5, { unit: 's', step: 0.001 }),
      percentParam('feedback', t('Feedback'), 20),
      percentParam('mix', t('Mix'), 50),
    ],
  }),
  audioEffectDef({
    id: 'analog-delay',
    name: t('Analog Delay'),
    category: markMessage('Delay & Echo'),
    dsp: 'analog-delay',
    params: [
      numberParam('delay', t('Delay'), 300, 0, 4000, { unit: 'ms' }),
      percentParam('feedback', t('Feedback'), 30),
      percentParam('mix', t('Dry/Wet'), 40),
      enumParam('mode', t('Mode'), 'tape', [
        { value: 'tape', label: t('Tape') }, { value: 'tube', label: t('Tube') },
        { value: 'analog', label: t('Analog') },
      ]),
      percentParam('spread', t('Spread'), 20),
      hzParam('lowCut', t('Low Cut'), 120, 20, 2000),
      hzParam('highCut', t('High Cut'), 8000, 1000, 20000),
    ],
  }),
  audioEffectDef({
    id: 'parametric-eq',
    name: t('Parametric Equalizer'),
    category: markMessage('Filter & EQ'),
    dsp: 'parametric-eq',
    params: [
      boolParam('hpEnabled', t('High-Pass')),
      hzParam('hpFreq', t('HP Frequency'), 80, 20, 2000),
      boolParam('lpEnabled', t('Low-Pass')),
      hzParam('lpFreq', t('LP Frequency'), 16000, 1000, 20000),
      hzParam('band1Freq', t('Band 1 Frequency'), 100),
      dbParam('band1Gain', t('Band 1 Gain'), 0, -24, 24),
      numberParam('band1Q', t('Band 1 Q'), 1, 0.1, 20, { step: 0.1 }),
      hzParam('band2Freq', t('Band 2 Frequency'), 500),
      dbParam('band2Gain', t('Band 2 Gain'), 0, -24, 24),
      numberParam('band2Q', t('Band 2 Q'), 1, 0.1, 20, { step: 0.1 }),
      hzParam('band3Freq', t('Band 3 Frequency'), 2000),
      dbParam('band3Gain', t('Band 3 Gain'), 0, -24, 24),
      numberParam('band3Q', t('Band 3 Q'), 1, 0.1, 20, { step: 0.1 }),
      hzParam('band4Freq', t('Band 4 Frequency'), 6000),
      dbParam('band4Gain', t('Band 4 Gain'), 0, -24, 24),
      numberParam('band4Q', t('Band 4 Q'), 1, 0.1, 20, { step: 0.1 }),
      hzParam('band5Freq', t('Band 5 Frequency'), 12000),
      dbParam('band5Gain', t('Band 5 Gain'), 0, -24, 24),
      numberParam('band5Q', t('Band 5 Q'), 1, 0.1, 20, { step: 0.1 }),
      dbParam('output', t('Output Gain'), 0, -24, 24),
    ],
  }),
  graphicEq('graphic-eq-10', t('Graphic Equalizer (10 Bands)'), TEN_BANDS.map((f) => t('{f} Hz', { f }))),
  graphicEq('graphic-eq-20', t('Graphic Equalizer (20 Bands)'), numberedBands(20)),
  graphicEq('graphic-eq-30', t('Graphic Equalizer (30 Bands)'), numberedBands(30)),
  audioEffectDef({
    id: 'bandpass',
    name: t('Bandpass'),
    category: markMessage('Filter & EQ'),
    dsp: 'biquad',
    params: [
      hzParam('center', t('Center Frequency'), 1000),
      numberParam('q', 'Q', 1, 0.1, 20, { step: 0.1 }),
      enumParam('mode', t('Mode'), 'bandpass', [
        { value: 'bandpass', label: t('Band Pass') }, { value: 'bandstop', label: t('Band Stop') },
      ]),
    ],
  }),
  audioEffectDef({
    id: 'highpass',
    name: t('Highpass'),
    category: markMessage('Filter & EQ'),
    dsp: 'highpass',
    params: [
      hzParam('cutoff', t('Cutoff'), 80),
      numberParam('q', 'Q', 0.707, 0.1, 10, { step: 0.01 }),
    ],
  }),
  audioEffectDef({
    id: 'lowpass',
    name: t('Lowpass'),
    category: markMessage('Filter & EQ'),
    dsp: 'lowpass',
    params: [
      hzParam('cutoff', t('Cutoff'), 8000),
      numberParam('q', 'Q', 0.707, 0.1, 10, { step: 0.01 }),
    ],
  }),
  audioEffectDef({
    id: 'notch',
    name: t('Notch'),
    category: markMessage('Filter & EQ'),
    dsp: 'notch',
    params: [
      hzParam('freq1', t('Frequency 1'), 60),
      dbParam('gain1', t('Gain 1'), -30, -60, 0),
      hzParam('freq2', t('Frequency 2'), 120),
      dbParam('gain2', t('Gain 2'), -30, -60, 0),
      hzParam('freq3', t('Frequency 3'), 180),
      dbParam('gain3', t('Gain 3'), -30, -60, 0),
      numberParam('q', 'Q', 10, 0.5, 40),
    ],
  }),
  audioEffectDef({
    id: 'fft-filter',
    name: t('FFT Filter'),
    category: markMessage('Filter & EQ'),
    dsp: 'fft-filter',
    params: [
      { id: 'curve', name: t('Filter Curve'), type: 'curve', default: [0, 0, 1, 0], keyframable: false },
      numberParam('fftSize', t('FFT Size'), 2048, 256, 8192),
      percentParam('mix', t('Mix'), 100),
    ],
  }),
  audioEffectDef({
    id: 'deesser',
    name: t('DeEsser'),
    category: markMessage('Filter & EQ'),
    dsp: 'deesser',
    params: [
      enumParam('mode', t('Mode'), 'broadband', [
        { value: 'broadband', label: t('Broadband') }, { value: 'multiband', label: t('Multiband') },
      ]),
      hzParam('centerFrequency', t('Center Frequency'), 6000, 1000, 16000),
      numberParam('bandwidth', t('Bandwidth'), 2000, 100, 8000, { unit: 'Hz' }),
      dbParam('threshold', t('Threshold'), -20, -60, 0),
      percentParam('gain', t('Gain Reduction'), 50),
      boolParam('outputSibilance', t('Output Sibilance Only')),
    ],
  }),
  audioEffectDef({
    id: 'dehummer',
    name: t('DeHummer'),
    category: markMessage('Filter & EQ'),
    dsp: 'notch',
    params: [
      enumParam('frequency', t('Frequency'), 50, [{ value: 50, label: t('50 Hz') }, { value: 60, label: t('60 Hz') }]),
      percentParam('reduction', t('Reduction'), 50),
      numberParam('harmonics', t('Number of Harmonics'), 4, 1, 10),
      numberParam('q', 'Q', 20, 1, 60),
    ],
  }),
  audioEffectDef({
    id: 'scientific-filter',
    name: t('Scientific Filter'),
    category: markMessage('Filter & EQ'),
    dsp: 'scientific-filter',
    params: [
      enumParam('type', t('Type'), 'butterworth', [
        { value: 'butterworth', label: t('Butterworth') }, { value: 'chebyshev1', label: t('Chebychev 1') },
        { value: 'bessel', label: t('Bessel') }, { value: 'elliptic', label: t('Elliptic') },
      ]),
      enumParam('mode', t('Mode'), 'lowpass', [
        { value: 'lowpass', label: t('Low Pass') }, { value: 'highpass', label: t('High Pass') },
        { value: 'bandpass', label: t('Band Pass') }, { value: 'bandstop', label: t('Band Stop') },
      ]),
      hzParam('cutoff', t('Cutoff'), 1000),
      numberParam('order', t('Order'), 4, 1, 12),
      dbParam('ripple', t('Passband Ripple'), 1, 0, 6),
    ],
  }),
];
