/*
 * Builds the library's sound effects from formulas and filtered noise, with no recordings. Each
 * entry of the list at the end pairs a file name with a function that renders a new `Mix` when it
 * is called. Short sounds are voices placed into a mix, some with reverb and a fade at the end,
 * while whooshes and the riser are written sample by sample. Sounds meant to repeat are built as
 * `Mix(…, true)`, and their lengths are chosen so that every slow movement completes whole turns.
 * Filters and noise are made anew for each rendering, because a filter carries its past from
 * sample to sample.
 */
import { markMessage } from '../../../app-core/i18n/translator';
import { DRUMS, INSTRUMENTS } from './instruments';
import type { Voice } from './mix';
import { highpass, lowpass, Mix, noise, RATE, voice } from './mix';
import { reverb } from './reverb';

export interface SoundEffect {
  /**
   * Serves as the key in the library's map of files, so it must be unique: a second effect with
   * the same file would replace the first.
   */
  file: string;
  name: string;
  make(): Mix;
}

const TURN = 2 * Math.PI;

/**
 * `room` is the time in seconds added after the sound for its echo to die away; at 0 the reverb is
 * skipped.
 */
function single(sound: Voice, room = 0): Mix {
  const mix = new Mix(sound.length / RATE + room, false);
  mix.add(sound, 0);
  if (room) mix.addMix(reverb(mix, room), 0.35);
  return mix;
}

/** Air that rushes past from one side to the other. */
function whoosh(seconds: number, highest: number): Mix {
  const mix = new Mix(seconds, false);
  const [left, right] = [noise(3), noise(5)];
  const filters = [lowpass(2), lowpass(2)] as const;
  for (let i = 0; i < mix.length; i++) {
    const part = i / mix.length;
    // The power 0.8 moves the loudest moment forward, to 0.5 ** 1.25 = 0.42 of the length, which
    // is 0.38 s into a whoosh of 0.9 s. Loudness and cutoff rise and fall together.
    const swell = Math.sin(Math.PI * part ** 0.8) ** 2.5;
    const frequency = 250 + highest * swell;
    // The left side sinks from full strength to 0.3 while the right climbs from 0.3 to full, which
    // carries the sound across.
    mix.left[i] = filters[0](left(), frequency) * swell * (1 - 0.7 * part);
    mix.right[i] = filters[1](right(), frequency) * swell * (0.3 + 0.7 * part);
  }
  return mix;
}

/** Notes one after the other on the bell or the marimba: [semitones above middle C, seconds]. */
function notes(instrument: 'bell' | 'marimba', seconds: number, played: readonly (readonly [number, number])[]): Mix {
  const mix = new Mix(seconds, false);
  // Twelve semitones double the frequency, so 12 gives 523 Hz and 24 gives 1047 Hz. The 0.2 s for
  // the key has no effect here, as both instruments ring for a fixed time.
  for (const [semitones, at] of played) mix.add(INSTRUMENTS[instrument](261.63 * 2 ** (semitones / 12), 0.2, 0.9), at, 0.8);
  mix.addMix(reverb(mix, 1.2), 0.3);
  // A bell note lasts 4 s, longer than the mixes it is used in, so without the fade it would break
  // off audibly.
  return fadedOut(mix, 0.3);
}

/**
 * Changes the mix in place and returns the same one. The fade must not be longer than the mix.
 */
function fadedOut(mix: Mix, seconds: number): Mix {
  const from = mix.length - Math.round(seconds * RATE);
  for (let i = from; i < mix.length; i++) {
    const rest = (mix.length - i) / (mix.length - from);
    mix.left[i]! *= rest;
    mix.right[i]! *= rest;
  }
  return mix;
}

/** A stretch of noise without a seam: its end is blended into its start. */
function weather(seconds: number, sound: (random: () => number, side: number) => (time: number) => number): Mix {
  const mix = new Mix(seconds, true);
  // The overlap lasts one second, so `seconds` must be at least 1.
  const blend = RATE;
  for (const [side, channel] of [mix.left, mix.right].entries()) {
    const next = sound(noise(31 + side), side);
    // One second more than needed is rendered. The sample that follows the last one lands at index
    // 0 with full gain, where the opening sample still has gain 0, so the repeat simply continues
    // the noise. The square roots keep the loudness level through the blend, because the squares
    // of both gains add up to 1.
    for (let i = 0; i < mix.length + blend; i++) {
      const sample = next(i / RATE);
      if (i < mix.length) channel[i] = sample * Math.min(1, Math.sqrt(i / blend));
      else channel[i - mix.length]! += sample * Math.sqrt(1 - (i - mix.length) / blend);
    }
  }
  return mix;
}

function rain(): Mix {
  const mix = weather(10, (random) => {
    const thin = highpass(700);
    const soft = lowpass();
    return () => soft(thin(random()), 6500) * 0.4;
  });
  const random = noise(77);
  for (let drop = 0; drop < 500; drop++) {
    const pitch = 1800 + 1700 * random();
    // The pitch climbs during the drop, to 1.32 times its start after 0.02 s, and by then the
    // sound has faded to about half a percent.
    const sound = voice(0.02, (time) => Math.sin(TURN * pitch * time * (1 + 8 * time)) * Math.exp(-time * 260));
    mix.add(sound, (random() + 1) / 2 * mix.seconds, 0.12 + 0.08 * random(), random());
  }
  return mix;
}

/** Two waves that roll in and draw back. */
const waves = () => weather(16, (random, side) => {
  const roll = lowpass();
  const foam = highpass(1500);
  return (time) => {
    // A wave takes 8 s, so 16 s hold exactly two and the blended second meets the same point of
    // the swell. The right side runs 0.04 of a wave, or 0.32 s, ahead.
    const phase = (time / 8 + 0.04 * side) % 1;
    // Rolls in for 2.8 s and draws back for 5.2 s. Both formulas give 1 at phase 0.35 and 0 at the
    // ends, so the swell never jumps.
    const swell = phase < 0.35 ? (phase / 0.35) ** 2 : ((1 - phase) / 0.65) ** 1.6;
    const air = random();
    return roll(air, 260 + 1500 * swell) * (0.25 + 0.9 * swell) + foam(air) * 0.16 * swell ** 2;
  };
});

const wind = () => weather(12, (random, side) => {
  const gust = lowpass(5);
  return (time) => {
    // Periods of 6 s and 4 s both fit a whole number of times into the 12 s; another period would
    // have to do so too. The strength stays between 0.04 and 0.96, and `side` shifts the gusts
    // between the ears.
    const strength = 0.5 + 0.28 * Math.sin(TURN * time / 6 + side) + 0.18 * Math.sin(TURN * time / 4 + 2 * side);
    return gust(random(), 220 + 520 * strength) * (0.25 + strength) * 0.3;
  };
});

/** Something short that comes back evenly. */
function repeated(seconds: number, strokes: readonly (readonly [at: number, sound: Voice, gain: number])[]): Mix {
  const mix = new Mix(seconds, true);
  for (const [at, sound, gain] of strokes) mix.add(sound, at, gain);
  return mix;
}

/**
 * The second tone lies at 2.7 times the first, not at a whole multiple, which makes it sound like
 * metal instead of a note.
 */
const tick = (pitch: number) => voice(0.05, (time) =>
  (Math.sin(TURN * pitch * time) + 0.5 * Math.sin(TURN * pitch * 2.7 * time)) * Math.exp(-time * 160));

/**
 * The bending term adds 15 Hz at the start and dies away, so a thump of 52 falls from 67 Hz to 52
 * Hz. The last factor takes 5 ms to open, which avoids a click.
 */
const thump = (pitch: number) => voice(0.3, (time) =>
  Math.sin(TURN * (pitch * time + 0.5 * (1 - Math.exp(-time * 30)))) * Math.exp(-time * 16) * Math.min(1, time * 200));

/** Rises for as long as it lasts, to lead into something. */
function riser(): Mix {
  const mix = new Mix(4, false);
  const random = noise(9);
  const air = lowpass(3);
  let turns = 0;
  for (let i = 0; i < mix.length; i++) {
    const part = i / mix.length;
    // Turns are summed up sample by sample because the pitch keeps changing, from 110 Hz to 440
    // Hz. Multiplying the time by the current frequency would give wrong pitches.
    turns += 110 * 2 ** (2 * part) / RATE;
    const tone = [1, 1.005, 2.01].reduce((sum, pitch) => sum + ((turns * pitch) % 1 - 0.5), 0);
    const sound = (air(random() + 0.3 * tone, 300 + 7000 * part ** 2) * 0.6 + 0.08 * tone) * part ** 1.5;
    mix.left[i] = sound * (1 + 0.3 * Math.sin(turns / 9));
    mix.right[i] = sound * (1 - 0.3 * Math.sin(turns / 9));
  }
  // The riser is loudest at its very end, so even this short fade is needed to prevent a click.
  return fadedOut(mix, 0.03);
}

function impact(): Mix {
  const mix = new Mix(3.5, false);
  const random = noise(13);
  const dull = lowpass();
  // The tone drops from about 70 Hz to 34 Hz, and `tanh` flattens its peaks, which adds overtones.
  // The voice ends after 2 s, leaving 1.5 s of the mix to the reverb.
  mix.add(voice(2, (time) => Math.tanh(1.6 * Math.sin(TURN * (34 * time + 2.6 * (1 - Math.exp(-time * 14))))) * Math.exp(-time * 2.4)
    + dull(random(), 3000 * Math.exp(-time * 9) + 80) * Math.exp(-time * 5)), 0);
  mix.addMix(reverb(mix, 2.5, 0.7), 0.5);
  return fadedOut(mix, 0.5);
}

function shutter(): Mix {
  const click = DRUMS.rim(1);
  const curtain = DRUMS.hat(1);
  const mix = new Mix(0.35, false);
  // Two strokes 0.09 s apart, the second one louder, use the same two voices.
  for (const [at, gain] of [[0, 0.8], [0.09, 1]] as const) {
    mix.add(click, at, gain, -0.1);
    mix.add(curtain, at + 0.004, gain, 0.1);
  }
  return mix;
}

/** The sounds of the library. Weather, the clock and the heart can be repeated without a seam. */
export const SOUND_EFFECTS: readonly SoundEffect[] = [
  { file: 'whoosh.wav', name: markMessage('Whoosh'), make: () => whoosh(0.9, 3200) },
  { file: 'quick-whoosh.wav', name: markMessage('Quick whoosh'), make: () => whoosh(0.45, 6000) },
  { file: 'pop.wav', name: markMessage('Pop'), make: () => single(voice(0.12, (time) => Math.sin(TURN * (380 * time + 2600 * time * time)) * Math.exp(-time * 45) * Math.min(1, time * 900))) },
  { file: 'click.wav', name: markMessage('Click'), make: () => single(tick(2100)) },
  { file: 'bell.wav', name: markMessage('Bell'), make: () => notes('bell', 3.5, [[24, 0]]) },
  { file: 'success-chime.wav', name: markMessage('Success chime'), make: () => notes('bell', 2.5, [[12, 0], [16, 0.1], [19, 0.2], [24, 0.3]]) },
  { file: 'notification.wav', name: markMessage('Notification'), make: () => notes('marimba', 1.2, [[19, 0], [24, 0.12]]) },
  { file: 'wrong-answer.wav', name: markMessage('Wrong answer'), make: () => notes('marimba', 1.2, [[3, 0], [2, 0.16], [-4, 0.34]]) },
  { file: 'riser.wav', name: markMessage('Riser'), make: riser },
  { file: 'deep-impact.wav', name: markMessage('Deep impact'), make: impact },
  { file: 'camera-shutter.wav', name: markMessage('Camera shutter'), make: shutter },
  { file: 'clock-ticking.wav', name: markMessage('Clock ticking'), make: () => repeated(4, [0, 1, 2, 3].flatMap((second) => [[second, tick(2300), 0.8], [second + 0.5, tick(1900), 0.7]] as const)) },
  { file: 'heartbeat.wav', name: markMessage('Heartbeat'), make: () => repeated(4, [0, 1, 2, 3].flatMap((beat) => [[beat, thump(52), 1], [beat + 0.28, thump(44), 0.7]] as const)) },
  { file: 'rain.wav', name: markMessage('Rain'), make: rain },
  { file: 'ocean-waves.wav', name: markMessage('Ocean waves'), make: waves },
  { file: 'wind.wav', name: markMessage('Wind'), make: wind },
];
