/*
 * Tone is shaped here by running biquad sections over the channels one after another, or by
 * scaling the bins of a spectrum. Sections in a row multiply their responses, so their gains in dB
 * add up. Bands with next to no gain are left out to save the work. The helpers that work out
 * sections and graphic bands are exported because the reach of those effects is computed from the
 * same values, and a change to them alters both.
 */
import { filterSectionQs, FLAT_Q } from '../kernels/biquad';
import { applyGain, blend, dbToGain } from '../kernels/levels';
import { deEss } from '../kernels/restoration';
import { processSpectrum } from '../kernels/spectrum';
import type { ParamReader } from './params';
import type { EffectProcessor } from './sound';
import { filter } from './sound';

/** dB; less would not be heard. */
const LEAST_GAIN = 0.01;

/** The level in dB at a share of the frequency range, read from a list x0, y0, x1, y1 and so on. */
function curveLevel(curve: readonly number[], share: number): number {
  // Walks over neighbouring pairs of points, which must be sorted by x. With 0, 0, 0.5, -12, 1, 0
  // a share of 0.25 lies halfway along the first line and gives -6 dB.
  for (let i = 0; i + 3 < curve.length; i += 2) {
    const [x0, y0, x1, y1] = curve.slice(i, i + 4) as [number, number, number, number];
    if (share < x0 || share > x1) continue;
    // Two points at the same x would mean a division by zero, so the first one's level is taken.
    return x1 === x0 ? y0 : y0 + (y1 - y0) * (share - x0) / (x1 - x0);
  }
  // Outside the points, or with fewer than two of them, the level is left unchanged.
  return 0;
}

/** The Q of each section of a filter of a higher order. */
export const sectionQs = (params: ParamReader): number[] =>
  filterSectionQs(params.text('type', 'butterworth'), params.number('order', 4), params.number('ripple', 1));

/** The bands of a graphic equaliser that are raised or lowered. How many it has is told by its parameters. */
export function graphicBands(params: ParamReader): { frequency: number; q: number; gainDb: number }[] {
  // Ids have to run from b0 without a gap, because the bands are then read by index up to this
  // count.
  const count = Object.keys(params.params).filter((id) => /^b\d+$/.test(id)).length;
  // Frequencies rise by an equal factor from 31 Hz to 16 kHz, and a single band sits at 31 Hz. Ten
  // bands each get a Q of 3. Flat bands are dropped only after the frequencies are set, so the
  // others keep their places.
  return Array.from({ length: count }, (_, band) => ({
    frequency: 31 * (16_000 / 31) ** (count > 1 ? band / (count - 1) : 0), q: 2 + count / 10, gainDb: params.number(`b${band}`),
  })).filter(({ gainDb }) => Math.abs(gainDb) >= LEAST_GAIN);
}

export const FILTER_EFFECTS: Record<string, EffectProcessor> = {
  highpass(sound, params) {
    filter(sound, 'highpass', params.number('cutoff', 80), params.number('q', FLAT_Q));
  },

  lowpass(sound, params) {
    filter(sound, 'lowpass', params.number('cutoff', 8000), params.number('q', FLAT_Q));
  },

  biquad(sound, params) {
    // The cutoff wins over the centre, and 1000 Hz holds when neither is set.
    const frequency = params.number('cutoff', params.number('center', 1000));
    filter(sound, params.text('mode', 'lowpass'), frequency, params.number('q', FLAT_Q));
  },

  'parametric-eq'(sound, params) {
    if (params.isOn('hpEnabled')) filter(sound, 'highpass', params.number('hpFreq', 80), FLAT_Q);
    if (params.isOn('lpEnabled')) filter(sound, 'lowpass', params.number('lpFreq', 16_000), FLAT_Q);
    for (let band = 1; band <= 5; band++) {
      const gain = params.number(`band${band}Gain`);
      // The band numbers start at 1 here, unlike those of the graphic equaliser.
      if (Math.abs(gain) < LEAST_GAIN) continue;
      filter(sound, 'peaking', params.number(`band${band}Freq`, 1000), params.number(`band${band}Q`, 1), gain);
    }
    applyGain(sound.channels, params.number('output'));
  },

  'graphic-eq'(sound, params) {
    for (const { frequency, q, gainDb } of graphicBands(params)) filter(sound, 'peaking', frequency, q, gainDb);
    applyGain(sound.channels, params.number('output'));
  },

  notch(sound, params) {
    const hum = params.number('frequency');
    // A positive frequency selects hum removal, and the three free notches below are then not
    // read.
    if (hum > 0) {
      const harmonics = Math.max(1, Math.round(params.number('harmonics', 4)));
      for (let harmonic = 1; harmonic <= harmonics; harmonic++) {
        // With 50 Hz and the fallbacks, dips of 15 dB fall at 50, 100, 150 and 200 Hz. A reduction
        // of 100 deepens them to 30 dB.
        filter(sound, 'peaking', hum * harmonic, params.number('q', 20), -30 * params.share('reduction', 50));
      }
      return;
    }
    for (const notch of [1, 2, 3]) {
      const frequency = params.number(`freq${notch}`);
      // A notch that is not set reads as 0 and is skipped.
      if (frequency === 0) continue;
      filter(sound, 'peaking', frequency, params.number('q', 10), params.number(`gain${notch}`, -30));
    }
  },

  'scientific-filter'(sound, params) {
    // Each section filters the result of the one before; together they make up the higher order.
    for (const q of sectionQs(params)) filter(sound, params.text('mode', 'lowpass'), params.number('cutoff', 1000), q);
  },

  'fft-filter'({ channels, sampleRate }, params) {
    const curve = params.list('curve', [0, 0, 1, 0]);
    let gains: Float64Array | undefined;
    for (const samples of channels) {
      const filtered = processSpectrum(samples, sampleRate, params.number('fftSize', 2048), (magnitudes) => {
        // Worked out at the first frame and kept for later frames and channels, which works
        // because the frame size, and so the number of bins, stays the same. The last bin has a
        // share of exactly 1.
        gains ??= magnitudes.map((_, bin) => dbToGain(curveLevel(curve, bin / (magnitudes.length - 1))));
        for (let bin = 0; bin < magnitudes.length; bin++) magnitudes[bin]! *= gains[bin]!;
      });
      // The filtered sound is a separate array, so the channel still holds the dry sound to blend
      // with.
      blend(samples, filtered, params.share('mix', 100));
    }
  },

  deesser({ channels, sampleRate }, params) {
    for (const samples of channels) {
      deEss(
        samples,
        sampleRate,
        params.number('centerFrequency', 6000),
        params.number('bandwidth', 2000),
        params.number('threshold', -20),
        params.share('gain', 50),
        { broadband: params.text('mode', 'broadband') === 'broadband', sibilanceOnly: params.isOn('outputSibilance') },
      );
    }
  },
};
