/*
 * These processors colour, repair and retune a sound, turn a sound field and bring it down to
 * stereo or two ears. Each reads its settings through a ParamReader, with a fallback for a missing
 * one, and passes them to the kernels in an order that matters, since a step works on what the one
 * before it left. Some write into the sample arrays they are given. Others get new arrays from
 * their kernel and must assign them to sound.channels, because the caller sees only the sound
 * object. Denoising alone also uses the context, to learn its noise floor from the longer sound.
 */
import { binauralize, fieldInStereo, rotateAmbisonic } from '../kernels/ambisonic';
import { FLAT_Q } from '../kernels/biquad';
import { excite, saturate, widen } from '../kernels/colour';
import { compress } from '../kernels/dynamics';
import { applyGain, peaksAround } from '../kernels/levels';
import { maximizeLoudness } from '../kernels/limiters';
import { pitchShift, preserveFormants } from '../kernels/pitch';
import { dereverbSpectrum, noiseFloor, removeClicks, spectralDenoise } from '../kernels/restoration';
import { reverb } from '../kernels/reverb';
import type { ChannelBuffer } from '../types';
import type { ParamReader } from './params';
import type { EffectProcessor } from './sound';
import { filter } from './sound';

/** Hz above which an amplifier's cabinet carries little. */
const AMPLIFIERS: Record<string, number> = { bright: 4500, warm: 2200, stack: 3200 };

/** Seconds of a grain. */
const GRAINS: Record<string, number> = { low: 0.015, medium: 0.035 };

/** Hz of what a voice does without, of what makes it clear and of its hiss. */
const VOICES: Record<string, { highpass: number; presence: number; sibilance: number }> = {
  male: { highpass: 80, presence: 2500, sibilance: 7000 },
  female: { highpass: 120, presence: 3500, sibilance: 8500 },
};

/**
 * Callers choose only the ratio; the threshold and times are fixed here. The reaches of the guitar
 * suite and the vocal enhancer count on this release of 80 ms, so a longer one has to be entered
 * there as well.
 */
function evenOut({ channels, sampleRate }: ChannelBuffer, ratio: number): void {
  const settings = { thresholdDb: -24, ratio, attackMs: 5, releaseMs: 80, makeupDb: 2 };
  for (const samples of channels) compress(samples, sampleRate, settings);
}

/**
 * Works in place on the channels of the field. An angle that is not set reads as 0.
 */
function rotate({ channels }: ChannelBuffer, params: ParamReader): void {
  rotateAmbisonic(channels, params.number('pan'), params.number('tilt'), params.number('roll'));
}

/** Colour, repair, pitch and sound fields. */
export const CHARACTER_EFFECTS: Record<string, EffectProcessor> = {
  distortion(sound, params) {
    const { channels, sampleRate } = sound;
    const distort = (samples: Float32Array) =>
      saturate(samples, params.share('drive', 30), params.text('curve', 'soft'), params.share('mix', 100));
    // The curve meets every passage at full level, so that quiet ones distort as well. Mono is driven as it comes.
    const linked = params.isOn('linkChannels', true) ? peaksAround(channels, sampleRate) : undefined;
    for (const samples of channels) {
      // Linked channels share one list of levels, measured before any of them is changed, so their
      // balance survives. Otherwise each channel is measured by itself.
      const levels = channels.length > 1 ? linked ?? peaksAround([samples], sampleRate) : undefined;
      // A sample of 0.1 where the level is 0.2 enters the curve as 0.5, and what comes out is
      // multiplied by 0.2 again. Near silence is left alone, as dividing by almost nothing would
      // blow it up. The loop after the curve needs the same limit, or samples would be scaled back
      // that were never raised.
      if (levels) for (let i = 0; i < samples.length; i++) if (levels[i]! > 1e-6) samples[i]! /= levels[i]!;
      distort(samples);
      if (levels) for (let i = 0; i < samples.length; i++) if (levels[i]! > 1e-6) samples[i]! *= levels[i]!;
    }
    // A tone from 0 to 100 moves the cutoff from 2000 to 16000 Hz; the fallback of 50 gives 9000
    // Hz.
    filter(sound, 'lowpass', 2000 + params.share('tone', 50) * 14_000, FLAT_Q);
  },

  'guitar-suite'(sound, params) {
    // An amount of 40 gives a ratio of 5, and 0 gives 1.
    if (params.isOn('compressorEnabled', true)) evenOut(sound, 1 + params.number('compressorAmount', 40) / 10);
    if (params.isOn('filterEnabled', true)) {
      // The boost stays at 6 dB; resonance only narrows it, 30 giving a Q of 2.5.
      filter(sound, 'peaking', params.number('filterFreq', 1200), 1 + params.number('filterResonance', 30) / 20, 6);
    }
    if (params.isOn('distortionEnabled', true)) {
      for (const samples of sound.channels) saturate(samples, params.share('distortionAmount', 35), 'tube', 1);
    }
    if (params.isOn('ampEnabled', true)) {
      // The fallback 'clean' is not in the table, so it gets 6000 Hz, as does a type that is
      // unknown.
      filter(sound, 'lowpass', AMPLIFIERS[params.text('ampType', 'clean')] ?? 6000, FLAT_Q);
    }
  },

  mastering(sound, params) {
    const { channels, sampleRate } = sound;
    const [bass, middle, treble] = ['eqLowShelfGain', 'eqPeakGain', 'eqHighShelfGain'].map((id) => params.number(id));
    // A gain of 0, which is also what a missing one reads as, skips its filter.
    if (bass) filter(sound, 'lowshelf', params.number('eqLowShelfFreq', 120), FLAT_Q, bass);
    if (middle) filter(sound, 'peaking', params.number('eqPeakFreq', 1000), params.number('eqPeakQ', 1), middle);
    if (treble) filter(sound, 'highshelf', params.number('eqHighShelfFreq', 8000), FLAT_Q, treble);
    const room = params.share('reverb', 0);
    if (room > 0) {
      // The dry sound stays at full level and the room is added to it: a setting of 20 gives a wet
      // level of 0.1. The reach of this effect repeats the room size and the pre-delay, so change
      // them together.
      reverb(channels, sampleRate, { roomSize: 0.6, damping: 0.5, wet: room * 0.5, dry: 1, width: 1, preDelayMs: 15 });
    }
    const exciter = params.share('exciterAmount', 0);
    for (const samples of channels) excite(samples, sampleRate, params.text('exciterMode', 'retro'), exciter);
    widen(channels, params.share('widener', 0));
    maximizeLoudness(channels, sampleRate, params.share('loudness', 0));
    // Comes after the maximizer, so it moves the finished level without changing how hard the
    // maximizer works.
    applyGain(channels, params.number('outputGain'));
  },

  'vocal-enhancer'(sound, params) {
    const voice = VOICES[params.text('mode', 'male')];
    // A mode other than the two voices is treated as music: a dip around 1500 Hz and a little more
    // treble.
    if (!voice) {
      // Music makes room for a voice.
      filter(sound, 'peaking', 1500, 0.7, -3);
      filter(sound, 'highshelf', 9000, FLAT_Q, 1.5);
      return;
    }
    filter(sound, 'highpass', voice.highpass, FLAT_Q);
    filter(sound, 'peaking', voice.presence, 1, 3);
    filter(sound, 'peaking', voice.sibilance, 2, -3);
    // Runs last, so the compressor reacts to the voice as the filters have shaped it.
    evenOut(sound, 2.5);
  },

  'ambisonic-panner': rotate,

  /** No effect of the catalogue: a field that was turned and not made into two ears' sound. */
  'ambisonic-stereo'(sound) {
    sound.channels = fieldInStereo(sound.channels);
  },

  'ambisonic-binauralizer'(sound, params) {
    // The turn has to come first: afterwards the channels are ears and no longer a field.
    rotate(sound, params);
    sound.channels = binauralize(sound.channels, sound.sampleRate);
  },

  'pitch-shifter'(sound, params) {
    const { sampleRate } = sound;
    // 3 semitones and 50 cents make 3.5 semitones.
    const semitones = params.number('semitones') + params.number('cents') / 100;
    // 'high' is not in the table and takes the longest grain, 0.08 seconds.
    const grain = GRAINS[params.text('precision', 'high')] ?? 0.08;
    const shifted = pitchShift(sound.channels, sampleRate, semitones, params.share('mix', 100), grain);
    // The formants are taken from the unshifted channels, which sound.channels still holds until
    // the whole map is done.
    sound.channels = params.isOn('formantPreserve')
      ? shifted.map((samples, channel) => preserveFormants(samples, sound.channels[channel]!, sampleRate))
      : shifted;
  },

  denoise(sound, params, { whole }) {
    const { sampleRate } = sound;
    const size = params.number('fftSize', 2048);
    // Learned from the whole sound, so that a piece without a quiet moment still gets a floor and
    // neighbouring pieces share it. The size is part of the name because a floor measured with one
    // frame size does not fit another. Floors are matched by index, so a piece must have its
    // channels in the order of the whole.
    const floors = whole.learn(`noise ${size}`, (all) => all.map((samples) => noiseFloor(samples, sampleRate, size)));
    sound.channels = sound.channels.map((samples, channel) => {
      const amount = params.share('amount', 50);
      const clean = spectralDenoise(samples, sampleRate, amount, params.share('reduction', 60), size, floors[channel]);
      // What was taken away is the input less the cleaned sample: 0.5 cleaned to 0.4 leaves 0.1.
      return params.isOn('outputNoiseOnly') ? samples.map((sample, i) => sample - clean[i]!) : clean;
    });
  },

  dereverb(sound, params) {
    const [amount, reduction] = [params.share('amount', 50), params.share('reduction', 50)];
    // Unlike the denoiser, this works from the piece alone, which is why its reach asks for a full
    // second before.
    sound.channels = sound.channels.map((samples) =>
      dereverbSpectrum(samples, sound.sampleRate, amount, params.number('fftSize', 2048), reduction));
  },

  declick({ channels }, params) {
    const complexity = params.number('complexity', 16);
    for (const samples of channels) removeClicks(samples, params.share('threshold', 30), complexity);
  },
};
