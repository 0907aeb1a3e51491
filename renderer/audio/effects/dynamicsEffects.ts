/*
 * These processors hold levels in check, with compressors, gates, an expander and limiters that
 * all work in place on the sample arrays. Channels are handled one after another, apart from the
 * linked limiter, which takes them together. Where several stages meet, a limiter comes last, so
 * that gain added earlier still passes under its ceiling. The release fallbacks are repeated in
 * the table of reaches, which decides how much earlier sound an effect is given, so the two have
 * to agree.
 */
import { splitBands, sumBands } from '../kernels/bands';
import { saturate } from '../kernels/colour';
import { compress, expand, gate } from '../kernels/dynamics';
import { applyGain, dbToGain, scale } from '../kernels/levels';
import { limitLinked, lookAheadLimit, softLimit } from '../kernels/limiters';
import type { EffectProcessor } from './sound';

/** Which settings each of the four bands follows. */
const BANDS = ['low', 'mid', 'mid', 'high'];

export const DYNAMICS_EFFECTS: Record<string, EffectProcessor> = {
  compressor({ channels, sampleRate }, params) {
    for (const samples of channels) {
      compress(samples, sampleRate, {
        thresholdDb: params.number('threshold', -20),
        ratio: params.number('ratio', 2),
        attackMs: params.number('attack', 10),
        releaseMs: params.number('release', 100),
        makeupDb: params.number('makeup'),
        kneeDb: params.number('knee', 6),
      });
    }
  },

  'tube-compressor'({ channels, sampleRate }, params) {
    const warmth = params.share('warmth', 25);
    for (const samples of channels) {
      compress(samples, sampleRate, {
        thresholdDb: params.number('threshold', -20),
        ratio: params.number('ratio', 2),
        attackMs: params.number('attack', 10),
        releaseMs: params.number('release', 120),
        makeupDb: params.number('output'),
        kneeDb: 8,
      });
      // Warmth sets both the drive and the mix: 25 gives a drive of 0.0625 and a mix of 0.25, and
      // 0 mixes nothing in. It follows the compressor and so colours levels that are already
      // evened out.
      saturate(samples, warmth / 4, 'tube', warmth);
    }
  },

  dynamics({ channels, sampleRate }, params) {
    const attack = params.number('gateAttack', 1);
    const release = params.number('gateRelease', 100);
    for (const samples of channels) {
      // The gate and the expander go before the compressor, whose makeup gain would otherwise lift
      // the noise they are meant to hold down. Of the four stages only the compressor runs when
      // nothing is set.
      if (params.isOn('autoGate')) gate(samples, sampleRate, params.number('gateThreshold', -40), attack, release);
      if (params.isOn('expander')) {
        const [threshold, ratio] = [params.number('expThreshold', -30), params.number('expRatio', 2)];
        // Has no times of its own: it follows the gate's attack and release, even while the gate
        // is off.
        expand(samples, sampleRate, threshold, ratio, attack, release);
      }
      if (params.isOn('compressor', true)) {
        compress(samples, sampleRate, {
          thresholdDb: params.number('compThreshold', -18),
          ratio: params.number('compRatio', 3),
          attackMs: params.number('compAttack', 10),
          releaseMs: params.number('compRelease', 100),
          makeupDb: params.number('makeup'),
          kneeDb: 6,
        });
      }
      if (params.isOn('limiter')) lookAheadLimit(samples, sampleRate, params.number('limThreshold', -0.3));
    }
  },

  limiter({ channels, sampleRate }, params) {
    // The boost comes before the ceiling, so raising it makes the sound denser and not higher than
    // the ceiling.
    applyGain(channels, params.number('inputBoost'));
    const ceiling = params.number('maxAmplitude', -0.1);
    const release = params.number('release', 100);
    const lookAhead = params.number('lookAhead', 7);
    // Linked channels are turned down together, so a peak on one side does not shift the stereo
    // image.
    if (params.isOn('linkChannels', true)) limitLinked(channels, sampleRate, ceiling, release, lookAhead);
    else for (const samples of channels) lookAheadLimit(samples, sampleRate, ceiling, release, lookAhead);
  },

  'soft-limiter'({ channels }, params) {
    applyGain(channels, params.number('inputBoost'));
    for (const samples of channels) softLimit(samples, params.number('ceiling', -0.3), params.share('knee', 50));
  },

  'multiband-compressor'({ channels, sampleRate }, params) {
    const crossovers = [
      params.number('crossover1', 120), params.number('crossover2', 800), params.number('crossover3', 5000),
    ];
    for (const samples of channels) {
      const bands = splitBands(samples, sampleRate, crossovers);
      // Three crossovers give four bands. The second and third both read the settings that begin
      // with 'mid', so 800 Hz parts two bands that are compressed alike but each by its own level.
      bands.forEach((band, i) => compress(band, sampleRate, {
        thresholdDb: params.number(`${BANDS[i]}Threshold`, -20),
        ratio: params.number(`${BANDS[i]}Ratio`, 3),
        attackMs: 10,
        releaseMs: 120,
        makeupDb: params.number(`${BANDS[i]}Gain`),
        kneeDb: 6,
      }));
      // Writes the sum back into the channel's own array; the gain and the limiter then act on the
      // bands together, since bands that are each below the ceiling can still add up to more.
      sumBands(bands, samples);
      scale(samples, dbToGain(params.number('output')));
      lookAheadLimit(samples, sampleRate, params.number('limiter', -0.3));
    }
  },
};
