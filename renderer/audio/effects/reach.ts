import { FLAT_Q, ringSeconds } from '../kernels/biquad';
import { reverbSeconds } from '../kernels/reverb';
import type { EffectChainEntry } from '../types';
import { graphicBands, sectionQs } from './filterEffects';
import { isMoving, ParamReader } from './params';

/** Seconds of sound around an instant that shape what an effect makes of it. */
export interface Reach {
  before: number;
  after: number;
}

/** Seconds of an impulse response that are heard at most. */
export const LONGEST_IMPULSE = 6;
/** No effect is given more: echoes and rooms may be heard for minutes, but hardly any more by then. */
const LONGEST_REACH = 120;
/** Settings that move are worked out anew every few frames, each from its own past: from a long one that would take too long. */
const LONGEST_MOVING = 6;

const past = (before: number): Reach => ({ before, after: 0 });

/** A level that falls with this release has settled. */
const settled = (releaseMs: number): Reach => past(0.05 + 5 * releaseMs / 1000);

/** Until filters that follow each other have died away. */
const ringing = (...seconds: number[]): Reach => past(Math.max(0.2, seconds.reduce((sum, own) => sum + own, 0)));

/** A spectrum is read in frames of up to 8192 samples. */
const FRAME = 0.2;
const SPECTRAL: Reach = { before: FRAME, after: FRAME };

/** Seconds. Without a delay an echo still comes one sample later, at whatever rate. */
const SHORTEST_ECHO = 1 / 8000;

/** Until the echoes have fallen by 60 dB. */
function echoes(seconds: number, feedback: number): Reach {
  const returns = feedback > 0 ? Math.log(0.001) / Math.log(Math.min(0.99, feedback)) : 0;
  return past(Math.max(SHORTEST_ECHO, seconds) * (1 + returns));
}

const REACHES: Record<string, (params: ParamReader) => Reach> = {
  compressor: (params) => settled(params.number('release', 100)),
  'tube-compressor': (params) => settled(params.number('release', 120)),
  dynamics: (params) => settled(Math.max(params.number('compRelease', 100), params.number('gateRelease', 100))),
  limiter: (params) => ({ ...settled(params.number('release', 100)), after: params.number('lookAhead', 7) / 1000 }),
  'multiband-compressor': () => ({ ...settled(120), after: 0.1 }),
  delay: (params) => echoes(params.number('delay', 0.5), params.share('feedback', 20)),
  // The last echo still rings in the filters behind it.
  'analog-delay': (params) => past(echoes(params.number('delay', 300) / 1000 * 1.2, params.share('feedback', 30)).before
    + ringing(ringSeconds('highpass', params.number('lowCut', 120), FLAT_Q), ringSeconds('lowpass', params.number('highCut', 8000), FLAT_Q)).before),
  chorus: (params) => echoes(params.number('delay', 20) / 1000 * 4, params.share('feedback', 0)),
  flanger: (params) => echoes(params.number('delay', 2) / 1000 * 2, Math.abs(params.share('feedback', 40))),
  phaser: () => past(0.1),
  reverb: (params) => past(reverbSeconds({
    roomSize: params.share('size', 50), decay: params.share('decay', 40), preDelayMs: params.number('preDelay', 20),
  })),
  'convolution-reverb': (params) => past(params.text('impulse', '') ? LONGEST_IMPULSE : reverbSeconds({
    roomSize: params.share('roomSize', 50), preDelayMs: params.number('preDelay', 10),
  })),
  highpass: (params) => ringing(ringSeconds('highpass', params.number('cutoff', 80), params.number('q', FLAT_Q))),
  lowpass: (params) => ringing(ringSeconds('lowpass', params.number('cutoff', 8000), params.number('q', FLAT_Q))),
  biquad: (params) => ringing(ringSeconds('bandpass', params.number('center', 1000), params.number('q', FLAT_Q))),
  'scientific-filter': (params) => ringing(...sectionQs(params).map((q) => ringSeconds('lowpass', params.number('cutoff', 1000), q))),
  'parametric-eq': (params) => ringing(...[1, 2, 3, 4, 5].map((band) =>
    ringSeconds('peaking', params.number(`band${band}Freq`, 1000), params.number(`band${band}Q`, 1), params.number(`band${band}Gain`)))),
  'graphic-eq': (params) => ringing(...graphicBands(params).map(({ frequency, q, gainDb }) => ringSeconds('peaking', frequency, q, gainDb))),
  notch: () => past(1),
  deesser: () => past(0.3),
  'fft-filter': () => SPECTRAL,
  denoise: () => SPECTRAL,
  dereverb: () => ({ before: 1, after: FRAME }),
  'pitch-shifter': () => ({ before: FRAME, after: 0.4 }),
  declick: () => ({ before: 0.001, after: 0.001 }),
  distortion: () => ({ before: 1.1, after: 1.1 }),
  'guitar-suite': () => settled(80),
  'vocal-enhancer': () => settled(80),
  mastering: (params) => past(params.number('reverb') > 0 ? reverbSeconds({ roomSize: 0.6, preDelayMs: 15 }) : 1),
  'ambisonic-binauralizer': () => past(0.01),
};

/** Nothing around an instant matters to a level or a pan. */
export function reachOf({ dsp, params }: EffectChainEntry): Reach {
  const { before, after } = REACHES[dsp]?.(new ParamReader(params)) ?? past(0);
  return { before: Math.min(Object.values(params).some(isMoving) ? LONGEST_MOVING : LONGEST_REACH, before), after };
}

export function reachOfChain(chain: readonly EffectChainEntry[]): Reach {
  const total = (part: keyof Reach) => chain.reduce((sum, entry) => sum + reachOf(entry)[part], 0);
  return { before: Math.min(LONGEST_REACH, total('before')), after: total('after') };
}
