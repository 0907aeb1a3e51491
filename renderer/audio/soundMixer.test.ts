import { afterAll, describe, expect, test } from 'vitest';
import type { AnimatedParam, Keyframe } from '../../src/core/model/animation';
import { defaultClipSpeed } from '../../src/core/model/clip';
import { rational } from '../../src/core/time/rational';
import { peakOf } from './kernels/levels';
import type { Film } from './soundMixer';
import { effect, filmOf, mixerHere, recordings } from './testing/films';
import { difference, noise } from './testing/signals';

const tone = (hz: number) => (sample: number, _channel: number, rate: number): number =>
  0.4 * Math.sin(2 * Math.PI * hz * sample / rate);
const hiss = noise(2 ** 20, 0.3);

const mixer = mixerHere(recordings({
  tone: tone(440),
  bass: tone(110),
  sides: (sample, channel, rate) => tone(channel ? 880 : 440)(sample, channel, rate),
  hiss: (sample, channel) => hiss[(sample + 999 * channel) % hiss.length]!,
}));
afterAll(() => mixer.dispose());

const animated = (...keys: [time: number, value: number][]): AnimatedParam => ({
  animated: true,
  value: keys[0]![1],
  keyframes: keys.map(([time, value]): Keyframe => ({ time, value, interpolation: 'linear' })),
});

const fast = (rate: number, fields = {}) => ({ ...defaultClipSpeed(), rate, ...fields });

const FILMS: Record<string, () => Film> = {
  'plain clips': () => filmOf([[{ start: 3, duration: 400 }, { start: 403, duration: 100, inPoint: 50 }], [{ itemId: 'bass', start: 20, duration: 500 }]]),
  'frames of uneven length': () => filmOf([[{ start: 3, duration: 500, inPoint: 17 }]], { timebase: rational(30_000, 1001), audioSampleRate: 44_100 }),
  'a faster clip at its pitch': () => filmOf([[{ duration: 500, speed: fast(1.25) }]]),
  'a slower clip with its pitch': () => filmOf([[{ duration: 500, speed: fast(0.5, { maintainAudioPitch: false }) }]]),
  'a reversed clip': () => filmOf([[{ duration: 500, speed: fast(1, { reverse: true }) }]]),
  'voice clean-up': () => filmOf([[{
    itemId: 'hiss', duration: 500,
    effects: [effect('highpass'), effect('dehummer'), effect('denoise'), effect('vocal-enhancer'), effect('single-band-compressor')],
  }]]),
  'an echo on a clip': () => filmOf([[{ itemId: 'hiss', duration: 500, effects: [effect('delay'), effect('chorus')] }]]),
  'effects on tracks and the master': () => {
    const film = filmOf([[{ itemId: 'hiss', start: 10, duration: 480 }], [{ duration: 490 }]]);
    film.sequence.audioTracks[0]!.inserts = [effect('parametric-eq', { band1Gain: 9 }), null, effect('single-band-compressor')];
    film.sequence.master.inserts = [effect('studio-reverb')];
    return film;
  },
  'fades, automation and a moving filter': () => {
    const film = filmOf([[{
      itemId: 'hiss', duration: 500,
      effects: [effect('volume', { level: animated([0, -96], [30, -6], [470, -6], [500, -96]) }), effect('lowpass', { cutoff: animated([100, 400], [200, 8000]) })],
    }]]);
    Object.assign(film.sequence.audioTracks[0]!, {
      keyframes: { volume: animated([0, 0], [250, -20]).keyframes, pan: animated([0, -100], [400, 100]).keyframes },
    });
    return film;
  },
};

describe.each(Object.entries(FILMS))('%s', (_, make) => {
  test('sound the same in pieces as in one', async () => {
    const film = make();
    const whole = await mixer.render(film, 0, 500);
    const { num, den } = film.sequence.settings.timebase;
    const rate = film.sequence.settings.audioSampleRate;
    // In an order in which nobody plays a film.
    for (const [from, to] of [[490, 500], [0, 1], [200, 215], [215, 230], [118, 240], [330, 331], [1, 150]] as const) {
      const piece = await mixer.render(film, from, to - from);
      const start = Math.round(from * rate * den / num);
      whole!.channels.forEach((samples, channel) => {
        const length = Math.round(to * rate * den / num) - start;
        const part = piece?.channels[channel] ?? new Float32Array(length);
        expect(part).toHaveLength(length);
        expect(difference(part, samples.subarray(start, start + part.length))).toBeLessThan(2e-6);
      });
    }
  });
});
