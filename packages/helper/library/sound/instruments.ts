/*
 * Computes the sound of single notes and drum strokes from the time since they began. Every
 * instrument and drum hands `voice` a length in seconds and a function that gives the sample at a
 * time. Pad, strings and synth read a prepared wave table through `ensemble`, the guitar feeds a
 * loop of noise back into itself, and the others are sums or bent sines with fades. Filters, noise
 * and the guitar's loop are created inside the call for one note, so notes that overlap don't
 * disturb each other, but their samples must be computed in order.
 */
import type { Voice } from './mix';
import { highpass, lowpass, noise, RATE, voice } from './mix';

/** Plays one note: a frequency in Hz, for as long as the key is held, at a strength from 0 to 1. */
export type Instrument = (frequency: number, held: number, strength: number) => Voice;

const TURN = 2 * Math.PI;
const TABLE = 2048;

/** One turn of a wave made of overtones, as many as fit below the limit of hearing. */
function waveOf(frequency: number, overtone: (number: number) => number): Float32Array {
  // At 440 Hz this gives 36 overtones, at 100 Hz the cap of 40. Overtones too high for the sample
  // rate would fold back as false tones.
  const count = Math.min(40, Math.floor(16_000 / frequency));
  // The extra entry repeats the start of the wave, so `read` can look one place ahead without
  // wrapping round.
  const table = new Float32Array(TABLE + 1);
  for (let n = 1; n <= count; n++) {
    const loud = overtone(n);
    for (let i = 0; i <= TABLE; i++) table[i]! += loud * Math.sin(TURN * n * i / TABLE);
  }
  return table;
}

function read(table: Float32Array, turns: number): number {
  // Only the fraction of a turn counts: 2.25 turns lead to place 512 of 2048.
  const place = (turns - Math.floor(turns)) * TABLE;
  const index = Math.floor(place);
  return table[index]! + (table[index + 1]! - table[index]!) * (place - index);
}

/** Rises, stays while the key is held, and fades. */
const swell = (time: number, attack: number, held: number, release: number) =>
  Math.min(1, time / attack) * (time < held ? 1 : Math.exp(-(time - held) / release * 3));

/** Several players of one wave, slightly out of tune. */
function ensemble(overtone: (number: number) => number, attack: number, release: number, bright: number): Instrument {
  return (frequency, held, strength) => {
    const table = waveOf(frequency, overtone);
    const filter = lowpass();
    // At the end of the release `swell` has come down to exp(−3), about 5 %.
    return voice(held + release, (time) => {
      // This shifts the time, not the pitch. The pitch follows the slope of the shift and sways by
      // about 0.75 %, or 13 cents.
      const vibrato = 0.0012 * Math.sin(TURN * 4.7 * time) / 4.7;
      // The second player is 6 cents sharp and the third 5.5 cents flat. The offsets 0.3 and 0.6
      // keep them from starting in step.
      const sound = read(table, frequency * (time + vibrato)) + read(table, frequency * 1.0035 * time + 0.3) + read(table, frequency * 0.9968 * time + 0.6);
      return filter(sound, bright * (0.5 + 0.5 * Math.min(1, time / attack))) * swell(time, attack, held, release) * strength / 4;
    });
  };
}

/** An electric piano: a soft tone under a short, bright stroke. */
const keys: Instrument = (frequency, held, strength) => voice(held + 0.5, (time) => {
  const fade = Math.exp(-time * (0.7 + frequency / 900)) * (time < held ? 1 : Math.exp(-(time - held) * 12));
  const stroke = Math.sin(TURN * frequency * 14 * time) * 0.25 * strength * Math.exp(-time * 18);
  // Bends the phase of the tone below. A harder stroke bends it more and sounds brighter, then the
  // bend settles towards 0.25.
  const body = Math.sin(TURN * frequency * time) * (1.1 * strength * Math.exp(-time * 3.5) + 0.25);
  return Math.sin(TURN * frequency * time + body + stroke) * fade * strength * 0.5 * Math.min(1, time * 400);
});

/** A string that is plucked: noise that runs round and grows duller at every turn. */
const guitar: Instrument = (frequency, held, strength) => {
  const random = noise(Math.round(frequency * 10));
  const soften = lowpass();
  // Softening a turn takes half a sample.
  const turn = RATE / frequency - 0.5;
  // A turn is rarely a whole number of samples. One of 100.3 is read as 70 % of the sample 100
  // back and 30 % of the one 101 back; rounding it would put high notes out of tune.
  const whole = Math.floor(turn);
  const part = turn - whole;
  // Two places more than `whole`, because the loop reads up to `whole + 1` samples back and must
  // not yet have overwritten them.
  const string = Float32Array.from({ length: whole + 2 }, () => soften(random(), 2200 + 3500 * strength));
  // A constant offset would pass the averaging below almost unchanged and linger, so it is taken
  // out first.
  const middle = string.reduce((sum, sample) => sum + sample, 0) / string.length;
  for (let i = 0; i < string.length; i++) string[i]! -= middle;
  const back = (at: number, samples: number) => string[(at - samples + 2 * string.length) % string.length]!;
  let at = 0;
  let before = 0;
  return voice(held + 0.9, (time) => {
    const heard = back(at, whole) * (1 - part) + back(at, whole + 1) * part;
    // Averaging neighbours dulls the high tones at each turn, and the factor takes a little of
    // everything. High notes turn more often and die sooner: after a second the factor alone
    // leaves 78 % at 98 Hz but 14 % at 784 Hz.
    string[at] = (heard + before) / 2 * 0.9975;
    before = heard;
    at = (at + 1) % string.length;
    return heard * strength * (time < held ? 1 : Math.exp(-(time - held) * 5)) * 1.1;
  });
};

/** Bars of wood, struck with a soft mallet. */
const marimba: Instrument = (frequency, _, strength) => voice(1.1, (time) => (
  Math.sin(TURN * frequency * time) * Math.exp(-time * (4 + frequency / 250))
  + 0.35 * strength * Math.sin(TURN * frequency * 3.93 * time) * Math.exp(-time * 22)
  + 0.12 * strength * Math.sin(TURN * frequency * 9.2 * time) * Math.exp(-time * 55)
) * strength * 0.7 * Math.min(1, time * 900));

const bell: Instrument = (frequency, _, strength) => voice(4, (time) => {
  // The bending tone at 3.51 times the pitch gives the clang. It fades faster than the note, which
  // ends as a nearly pure tone.
  const ring = Math.sin(TURN * frequency * 3.51 * time) * 1.4 * Math.exp(-time * 2.2);
  return Math.sin(TURN * frequency * time + ring) * Math.exp(-time * 1.3) * strength * 0.35 * Math.min(1, time * 500);
});

const bass: Instrument = (frequency, held, strength) => voice(held + 0.08, (time) => {
  const round = Math.sin(TURN * frequency * time) + 0.35 * Math.sin(2 * TURN * frequency * time) * Math.exp(-time * 5)
    + 0.12 * Math.sin(3 * TURN * frequency * time) * Math.exp(-time * 9);
  // The release is a straight line that reaches zero exactly where the voice ends, so the 0.08
  // must match the length given above.
  return Math.tanh(round * 1.2) * strength * 0.7 * Math.min(1, time * 250) * (time < held ? 1 : Math.max(0, 1 - (time - held) / 0.08));
});

/**
 * The arguments of `ensemble` are the overtones' strengths, attack and release in seconds, and the
 * highest cutoff in Hz. The faster the strengths fall, the softer the sound: the second overtone
 * has 0.33 in the pad and 0.5 in the synth.
 */
export const INSTRUMENTS = {
  keys, guitar, marimba, bell, bass,
  pad: ensemble((n) => n ** -1.6, 1.2, 1.6, 1800),
  strings: ensemble((n) => n ** -1.15, 0.35, 0.7, 3600),
  synth: ensemble((n) => 1 / n, 0.01, 0.15, 5200),
} as const satisfies Record<string, Instrument>;

/** One stroke at a strength from 0 to 1. */
export type Drum = (strength: number) => Voice;

/**
 * Falls from about 157 Hz to 48 Hz; the tone at 1800 Hz lasts only a few milliseconds and marks
 * the stroke.
 */
const kick: Drum = (strength) => voice(0.42, (time) => (
  Math.sin(TURN * (48 * time + 3.4 * (1 - Math.exp(-time * 32)))) * Math.exp(-time * 8) + 0.25 * Math.sin(TURN * 1800 * time) * Math.exp(-time * 350)
) * strength);

const snare: Drum = (strength) => {
  const random = noise(7);
  const thin = highpass(1400);
  return voice(0.3, (time) => (
    0.75 * thin(random()) * Math.exp(-time * 19) + 0.5 * Math.sin(TURN * (185 * time + 0.6 * (1 - Math.exp(-time * 60)))) * Math.exp(-time * 24)
  ) * strength * 0.8);
};

/** A short hiss above a frequency that fades at a speed. */
const hiss = (above: number, speed: number, attack = 0): Drum => (strength) => {
  const random = noise(11 + above);
  const thin = highpass(above);
  // After 6 / `speed` seconds a hiss without attack is down to 0.25 %: 0.09 s for the hat, 0.43 s
  // for the open hat. With an attack the distance in time first shrinks, so the shaker swells for
  // 0.02 s before it fades.
  return voice(6 / speed, (time) => thin(random()) * Math.exp(-Math.abs(time - attack) * speed) * strength * 0.4);
};

const clap: Drum = (strength) => {
  const random = noise(23);
  const thin = highpass(900);
  const hands = [0, 0.011, 0.023, 0.031] as const;
  return voice(0.3, (time) => {
    // Four hands strike within 31 ms, and only the last rings on. Without the check on the time, a
    // hand still to come would count as very loud, since its exponent would be positive.
    const loud = hands.reduce<number>((sum, hand) => sum + (time >= hand ? Math.exp(-(time - hand) * (hand === 0.031 ? 22 : 170)) : 0), 0);
    return thin(random()) * loud * strength * 0.45;
  });
};

/**
 * Starts 26 Hz above its pitch and sinks to it, so the tom at 140 begins near 166 Hz.
 */
const tom = (frequency: number): Drum => (strength) => voice(0.5, (time) =>
  Math.sin(TURN * (frequency * time + 1.2 * (1 - Math.exp(-time * 22)))) * Math.exp(-time * 8.5) * strength * 0.8 * Math.min(1, time * 700));

const rim: Drum = (strength) => voice(0.09, (time) =>
  (Math.sin(TURN * 1720 * time) + 0.6 * Math.sin(TURN * 2480 * time)) * Math.exp(-time * 75) * strength * 0.35);

export const DRUMS = {
  kick, snare, clap, rim, hat: hiss(7000, 70), openHat: hiss(6500, 14), shaker: hiss(5200, 55, 0.02),
  tom: tom(140), lowTom: tom(88),
} as const satisfies Record<string, Drum>;
