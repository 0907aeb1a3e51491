/*
 * Simple arithmetic on samples sets levels, pans, swaps and mixes channels, all in place. No
 * sample depends on its neighbours in time, so these effects need no sound around a piece. Those
 * that need a stereo pair leave a sound with fewer than two channels as it is, and they do not
 * touch channels beyond the second.
 */
import { applyGain, applyPan, dbToGain, panGains, scale } from '../kernels/levels';
import type { EffectProcessor } from './sound';

/** Levels, pans and where the channels go. */
export const LEVEL_EFFECTS: Record<string, EffectProcessor> = {
  gain({ channels }, params) {
    // With neither side set, one level goes for all channels, however many there are.
    if (!params.has('left') && !params.has('right')) {
      applyGain(channels, params.number('level'));
      return;
    }
    const left = params.number('left');
    // Without a value of its own the right side follows the left; with the link on, its own value
    // is ignored.
    const right = params.isOn('link') ? left : params.number('right', left);
    channels.slice(0, 2).forEach((samples, channel) => scale(samples, dbToGain(channel === 0 ? left : right)));
  },

  'channel-gain'({ channels }, params) {
    const gains = [params.number('left'), params.number('right')];
    channels.slice(0, 2).forEach((samples, channel) => scale(samples, dbToGain(gains[channel]!)));
  },

  pan({ channels }, params) {
    applyPan(channels, params.number('balance'));
  },

  mute({ channels }, params) {
    if (params.isOn('mute', true)) for (const samples of channels) samples.fill(0);
  },

  'swap-channels'({ channels }) {
    const [left, right] = channels;
    if (!left || !right) return;
    // The copy is needed because the next line overwrites the left channel.
    const before = left.slice();
    left.set(right);
    right.set(before);
  },

  'invert-audio'({ channels }) {
    for (const samples of channels) scale(samples, -1);
  },

  'audio-channel-mixer'({ channels }, params) {
    const [left, right] = channels;
    if (!left || !right) return;
    const leftToLeft = params.share('leftToLeft', 100);
    const rightToLeft = params.share('rightToLeft', 0);
    const sign = params.isOn('invertPhase') ? -1 : 1;
    // The sign applies to both parts of the right output, so inverting flips that channel as a
    // whole and leaves the left one alone.
    const leftToRight = params.share('leftToRight', 0) * sign;
    const rightToRight = params.share('rightToRight', 100) * sign;
    for (let i = 0; i < left.length; i++) {
      // Both inputs are read before either is written, as each output needs the two old values.
      const a = left[i]!;
      const b = right[i]!;
      left[i] = a * leftToLeft + b * rightToLeft;
      right[i] = a * leftToRight + b * rightToRight;
    }
  },

  'stereo-expander'({ channels }, params) {
    const [left, right] = channels;
    if (!left || !right) return;
    const width = 1 + params.share('stereoExpand', 0);
    const [leftGain, rightGain] = panGains(params.number('centerChannel'));
    for (let i = 0; i < left.length; i++) {
      const middle = (left[i]! + right[i]!) / 2;
      // Only the difference is widened. With an expansion of 50, samples of 0.8 and 0.4 have a
      // middle of 0.6 and a side of 0.2 that grows to 0.3, which gives 0.9 and 0.3 if the middle
      // keeps its level.
      const side = (left[i]! - right[i]!) / 2 * width;
      // The pan moves the middle alone. The root of 2 makes up for pan gains of 0.707 a side, so
      // that such a middle keeps its level.
      left[i] = middle * leftGain * Math.SQRT2 + side;
      right[i] = middle * rightGain * Math.SQRT2 - side;
    }
  },
};
