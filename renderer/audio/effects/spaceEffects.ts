/*
 * Echoes, moving delays and rooms are added to a sound here, mixed with the dry samples in the
 * channel's own arrays. The chorus, flanger and phaser start their waves from startSeconds, so
 * that pieces processed separately join without a jump. The convolution reverb builds its room on
 * copies and blends it in at the end. How long these tails last is worked out in the table of
 * reaches from the same parameters and fallbacks, so a change here has to be made there too.
 */
import { FLAT_Q } from '../kernels/biquad';
import { saturate } from '../kernels/colour';
import { convolve } from '../kernels/convolve';
import { feedbackDelay, modulatedDelay, phaser } from '../kernels/delays';
import { addScaled, applyGain, blend } from '../kernels/levels';
import { reverb } from '../kernels/reverb';
import type { ChannelBuffer } from '../types';
import type { EffectProcessor } from './sound';
import { filter } from './sound';

/** What an echo loses on the way, by the machine that makes it. */
function ageEcho(sound: ChannelBuffer, mode: string): void {
  const drive = (amount: number, curve: string, mix: number) => {
    for (const samples of sound.channels) saturate(samples, amount, curve, mix);
  };
  // A mode other than 'tape' and 'tube' ends in the last branch, which saturates least and shapes
  // the tone with shelves.
  if (mode === 'tape') {
    drive(0.08, 'tube', 0.2);
    filter(sound, 'lowpass', 6000, FLAT_Q);
  } else if (mode === 'tube') {
    drive(0.14, 'tube', 0.35);
  } else {
    drive(0.03, 'soft', 0.1);
    filter(sound, 'lowshelf', 300, FLAT_Q, 1.5);
    filter(sound, 'highshelf', 5000, FLAT_Q, -3);
  }
}

/** Echoes, moving delays and rooms. */
export const SPACE_EFFECTS: Record<string, EffectProcessor> = {
  delay({ channels, sampleRate }, params) {
    const seconds = params.number('delay', 0.5);
    for (const samples of channels) {
      feedbackDelay(samples, sampleRate, seconds, params.share('feedback', 20), params.share('mix', 50));
    }
  },

  'analog-delay'(sound, params) {
    const seconds = params.number('delay', 300) / 1000;
    const spread = params.share('spread', 20) * 0.2;
    sound.channels.forEach((samples, channel) => {
      // The second channel's echo comes later and the others' earlier. At 300 ms and a spread of
      // 20 they land at 312 and 288 ms. A spread of 100 stretches the delay by 1.2, the factor its
      // reach reckons with. The floor of a millisecond keeps a delay of 0 from vanishing.
      const delay = Math.max(0.001, seconds * (channel === 1 ? 1 + spread : 1 - spread));
      feedbackDelay(samples, sound.sampleRate, delay, params.share('feedback', 30), params.share('mix', 40));
    });
    // Filters and ageing run on the mixed channel, so they colour the dry part along with the
    // echoes.
    filter(sound, 'highpass', params.number('lowCut', 120), FLAT_Q);
    filter(sound, 'lowpass', params.number('highCut', 8000), FLAT_Q);
    ageEcho(sound, params.text('mode', 'tape'));
  },

  chorus({ channels, sampleRate }, params, { startSeconds }) {
    // At least one voice, as the count is a divisor below.
    const count = Math.max(1, Math.round(params.number('voices', 3)));
    channels.forEach((samples, channel) => {
      const voices = new Float32Array(samples.length);
      for (let voice = 0; voice < count; voice++) {
        // Each further voice is a little faster and deeper in delay, so they do not move in step:
        // with the fallbacks, 1.5, 1.665 and 1.83 Hz at 20, 23.4 and 26.8 ms.
        const rateHz = params.number('rate', 1.5) * (1 + 0.11 * voice);
        // The delay writes into its input, so each voice needs a fresh copy of the dry channel.
        const sung = samples.slice();
        // The phase spreads the voices over one turn, carries each on from where its own rate has
        // got to by startSeconds, and sets the second channel apart by up to half a turn at full
        // width.
        modulatedDelay(sung, sampleRate, {
          baseMs: params.number('delay', 20) * (1 + 0.17 * voice),
          depth: params.share('depth', 30),
          rateHz,
          feedback: params.share('feedback', 0),
          mix: 1,
          phase: 2 * Math.PI * (voice / count + rateHz * startSeconds) + channel * Math.PI * params.share('width', 50),
        });
        // Dividing by the count keeps more voices from making the chorus louder.
        addScaled(voices, sung, 1 / count);
      }
      blend(samples, voices, params.share('mix', 40));
    });
  },

  flanger({ channels, sampleRate }, params, { startSeconds }) {
    const rateHz = params.number('rate', 0.3);
    // Neighbouring channels are a quarter of a turn apart, which makes the sweep wander between
    // the sides. Inverting turns the sign of the feedback, so its reach uses the absolute value.
    channels.forEach((samples, channel) => modulatedDelay(samples, sampleRate, {
      baseMs: params.number('delay', 2),
      depth: params.share('depth', 50),
      rateHz,
      feedback: params.share('feedback', 40) * (params.isOn('invert') ? -1 : 1),
      mix: params.share('mix', 50),
      phase: 2 * Math.PI * rateHz * startSeconds + channel * Math.PI / 2,
    }));
  },

  phaser({ channels, sampleRate }, params, { startSeconds }) {
    const rateHz = params.number('rate', 0.5);
    // Unlike in the flanger, the channels share one phase and sweep together.
    for (const samples of channels) {
      phaser(samples, sampleRate, {
        rateHz,
        depth: params.share('depth', 60),
        stages: params.number('stages', 4),
        feedback: params.share('feedback', 30),
        centerHz: params.number('center', 1000),
        mix: params.share('mix', 50),
        phase: 2 * Math.PI * rateHz * startSeconds,
      });
    }
  },

  reverb({ channels, sampleRate }, params) {
    // Levels per channel are passed on only if one of these two is set. A setting of 50 means a
    // factor of 1; if only the other is set, the centre stays at 1 and the bass channel falls to
    // 0.
    const surround = params.has('centerLevel') || params.has('lfeLevel');
    const center = params.number('centerLevel', 50) / 50;
    const bass = params.number('lfeLevel') / 50;
    reverb(channels, sampleRate, {
      roomSize: params.share('size', 50),
      damping: params.share('highDamping', 50),
      wet: params.share('wet', 20),
      dry: params.share('dry', 80),
      width: params.share('width', 100),
      preDelayMs: params.number('preDelay', 20),
      decay: params.share('decay', 40),
      earlyReflections: params.share('earlyReflections', 20),
      lowDamping: params.share('lowDamping', 20),
      ...surround && { channelLevels: [1, 1, center, bass, 1, 1] },
    });
  },

  'convolution-reverb'({ channels, sampleRate }, params, { impulse }) {
    // The room is made on copies, because the dry channels are needed untouched for the blend at
    // the end.
    const room = { channels: channels.map((samples) => samples.slice()), sampleRate };
    if (impulse) {
      for (const samples of room.channels) convolve(samples, impulse, 1);
    } else {
      // Without an impulse a computed room stands in. It is fully wet, so that the mix below alone
      // decides how much dry sound remains.
      reverb(room.channels, sampleRate, {
        roomSize: params.share('roomSize', 50),
        damping: 0.5,
        wet: 1,
        dry: 0,
        width: params.share('width', 100),
        preDelayMs: params.number('preDelay', 10),
      });
    }
    // Both dampings are shelf gains in dB that shape the room alone. The bass is left as it is
    // unless set, while the treble loses 3 dB by default.
    const bass = params.number('damping');
    const treble = params.number('dampingHF', -3);
    if (bass !== 0) filter(room, 'lowshelf', 250, FLAT_Q, bass);
    if (treble !== 0) filter(room, 'highshelf', 4000, FLAT_Q, treble);
    applyGain(room.channels, params.number('gain'));
    channels.forEach((samples, channel) => blend(samples, room.channels[channel]!, params.share('mix', 25)));
  },
};
