/*
 * Holds the library's songs as plain data: chords by the bar and parts whose patterns are strings
 * of steps. `playSong` reads a song's tempo, bars and chords, and plays each part over them into
 * one loop. Instruments and drums are named by the keys of their tables, which are imported as
 * types only, so a wrong name fails in type checking while this module loads no sound code. The
 * patterns and chord names are mere strings, so their spelling is not checked before they are
 * played.
 */
import { markMessage } from '../../../app-core/i18n/translator';
import type { DRUMS, INSTRUMENTS } from './instruments';

/** Something that plays along for a song's whole length or for some of its bars. */
interface PartBase {
  /**
   * Multiplies every stroke before the part is shared out to the room, so it scales dry sound and
   * echo alike: gain 0.5 with room 0.5 sends a quarter of the voice to the reverb. Parts are
   * summed without a limit in the mix.
   */
  gain: number;
  /**
   * From −1 to 1, the middle without it. Power stays equal across the range: 0 gives both sides
   * about 0.71 of the gain, 0.25 gives the left 0.56 and the right 0.83.
   */
  pan?: number;
  /** How much of it is heard in the room, 0 to 1. */
  room?: number;
  /** First bar and the bar after the last; all without it. */
  bars?: readonly [number, number];
}

/**
 * The player tells the two kinds apart by whether the key `drum` is present, so an instrument part
 * must not carry it. In both, spaces separate bars and the number of characters in a bar sets the
 * length of its steps: 16 characters are sixteenths, 8 would be eighths. Patterns repeat from the
 * part's own first bar, so four of them with bars [4, 16] run three times.
 */
export type Part = PartBase & ({
  /**
   * Digits count from the lowest sounding key of the chord, which need not be its root: on C the
   * keys are 55, 60 and 64, so `0` is a G and `1` the C. Use `r` where the root is meant.
   */
  instrument: keyof typeof INSTRUMENTS;
  /** Moves the chords by octaves. */
  octave?: number;
  /**
   * One bar in even steps, or several bars after each other. A digit plays a note of the chord (3 and above: the next
   * octave), `c` the chord as a whole, `r` its root; `-` holds on and `.` is a rest.
   */
  steps: string;
} | {
  /**
   * Needs no chord. The digit is divided by 9 to give the strength, so `c` and `r` must not appear
   * here: they would become NaN.
   */
  drum: keyof typeof DRUMS;
  /** Strength of each stroke from 1 to 9, or `.`. */
  steps: string;
});

/**
 * A song lasts bars × 4 × 60 / tempo seconds: 16 bars at 72 are 53.3. It is played as a loop, so
 * in each song below the bars are a multiple of its chords, which lets the end lead into the first
 * chord again. A chord name is a letter from A to G followed by nothing, `m`, `7`, `m7` or `maj7`;
 * other endings have no entry in the player's table.
 */
export interface Song {
  file: string;
  /**
   * English text, passed through `markMessage` in each entry.
   */
  name: string;
  /** Quarter notes a minute. */
  tempo: number;
  /**
   * Also the end of parts that name no bars. A part must not go beyond it, since strokes past the
   * end of a loop land on its start.
   */
  bars: number;
  /** One for each bar, repeated. */
  chords: readonly string[];
  /** How late every second step comes, as a part of a step. */
  swing?: number;
  /** Seconds that the room rings. */
  room: number;
  /**
   * Their order has no meaning, because they are added up.
   */
  parts: readonly Part[];
}

/** The music of the library. Four quarters a bar, except where the steps say otherwise. */
export const SONGS: readonly Song[] = [
  {
    file: 'calm-piano.wav', name: markMessage('Calm piano'), tempo: 72, bars: 16, room: 2.8,
    chords: ['Fmaj7', 'G', 'Em7', 'Am7', 'Dm7', 'G', 'Cmaj7', 'C'],
    parts: [
      { instrument: 'keys', steps: '0-1-2-3-4-3-2-1-', gain: 0.5, pan: -0.15, room: 0.5 },
      { instrument: 'keys', octave: 1, steps: '4-------........ ....3---4---5--- 5-----4-3------- ................', gain: 0.34, pan: 0.25, room: 0.7, bars: [4, 16] },
      { instrument: 'bass', octave: -2, steps: 'r---------------', gain: 0.32 },
      { instrument: 'pad', steps: 'c---------------', gain: 0.2, room: 0.6, bars: [8, 16] },
    ],
  },
  {
    file: 'sunny-guitar.wav', name: markMessage('Sunny guitar'), tempo: 108, bars: 16, room: 1.4,
    chords: ['G', 'D', 'Em', 'C'],
    parts: [
      { instrument: 'guitar', steps: '0.2.3.2.1.2.4.2.', gain: 0.62, pan: -0.35, room: 0.25 },
      { instrument: 'guitar', steps: 'c.....c...c.c...', gain: 0.3, pan: 0.4, room: 0.25, bars: [4, 16] },
      { instrument: 'marimba', octave: 1, steps: '2---1---0------- 3---2-1-0------- 2---3---4---3--- 2-------1-------', gain: 0.3, pan: 0.15, room: 0.5, bars: [8, 16] },
      { instrument: 'bass', octave: -2, steps: 'r-----r-r-----2-', gain: 0.5 },
      { drum: 'kick', steps: '7.......7.......', gain: 0.55, bars: [4, 16] },
      { drum: 'clap', steps: '....6.......6...', gain: 0.4, room: 0.3, bars: [4, 16] },
      { drum: 'shaker', steps: '6364636463646364', gain: 0.4, pan: 0.3 },
    ],
  },
  {
    file: 'upbeat-electronic.wav', name: markMessage('Upbeat electronic'), tempo: 122, bars: 16, room: 1.6,
    chords: ['Am', 'F', 'C', 'G'],
    parts: [
      { instrument: 'synth', steps: 'c-.c-.c-..c-.c-.', gain: 0.3, room: 0.4 },
      { instrument: 'synth', octave: 1, steps: '0.2.1.2.3.2.1.2.', gain: 0.17, pan: 0.35, room: 0.5, bars: [4, 16] },
      { instrument: 'bell', octave: 1, steps: '4-----3---2----- 1-------2------- 3-----4---5----- 4-------........', gain: 0.3, pan: -0.3, room: 0.6, bars: [8, 16] },
      { instrument: 'bass', octave: -2, steps: '..r-..r-..r-..r-', gain: 0.62 },
      { drum: 'kick', steps: '9...9...9...9...', gain: 0.75 },
      { drum: 'clap', steps: '....8.......8...', gain: 0.5, room: 0.3 },
      { drum: 'openHat', steps: '..6...6...6...6.', gain: 0.35, pan: 0.2 },
      { drum: 'hat', steps: '5353535353535353', gain: 0.3, pan: -0.2, bars: [4, 16] },
    ],
  },
  {
    file: 'slow-ambient.wav', name: markMessage('Slow ambient'), tempo: 60, bars: 12, room: 5,
    chords: ['Dmaj7', 'Dmaj7', 'Bm7', 'Bm7', 'Gmaj7', 'A'],
    parts: [
      { instrument: 'pad', steps: 'c---------------', gain: 0.42, room: 0.7 },
      { instrument: 'pad', octave: -1, steps: 'r---------------', gain: 0.3, room: 0.3 },
      { instrument: 'bell', octave: 1, steps: '........3------- ....4-----------', gain: 0.2, pan: 0.4, room: 1 },
      { instrument: 'bell', octave: 1, steps: '2--------------- ............5---', gain: 0.16, pan: -0.4, room: 1, bars: [4, 12] },
    ],
  },
  {
    file: 'relaxed-beat.wav', name: markMessage('Relaxed beat'), tempo: 82, bars: 16, room: 1.2, swing: 0.3,
    chords: ['Dm7', 'G7', 'Cmaj7', 'Am7'],
    parts: [
      { instrument: 'keys', steps: 'c-----..c---....', gain: 0.5, room: 0.35 },
      { instrument: 'keys', octave: 1, steps: '........3-2-1--- ................ ....2---3-4----- 3---------......', gain: 0.3, pan: 0.3, room: 0.5, bars: [4, 16] },
      { instrument: 'bass', octave: -2, steps: 'r-----r---2-r---', gain: 0.55 },
      { drum: 'kick', steps: '8.....4.7.......', gain: 0.7 },
      { drum: 'snare', steps: '....6.......6..2', gain: 0.5, room: 0.2 },
      { drum: 'hat', steps: '5.3.5.3.5.3.5.34', gain: 0.35, pan: 0.2 },
    ],
  },
  {
    file: 'playful-marimba.wav', name: markMessage('Playful marimba'), tempo: 116, bars: 16, room: 0.9,
    chords: ['C', 'F', 'C', 'G', 'C', 'F', 'G', 'C'],
    parts: [
      { instrument: 'marimba', octave: 1, steps: '0.1.2.1.3..2..1. 2.1.0.1.2...1...', gain: 0.6, pan: -0.2, room: 0.3 },
      { instrument: 'marimba', steps: '..c...c...c...c.', gain: 0.26, pan: 0.35, room: 0.3 },
      { instrument: 'guitar', octave: -1, steps: 'r.......2.......', gain: 0.6 },
      { instrument: 'bell', octave: 2, steps: '............2.3. ................', gain: 0.14, room: 0.6, bars: [8, 16] },
      { drum: 'rim', steps: '....6.......6.3.', gain: 0.6, pan: 0.2, room: 0.2 },
      { drum: 'shaker', steps: '..5...5...5...5.', gain: 0.45, pan: -0.3, bars: [4, 16] },
    ],
  },
  {
    file: 'hopeful-strings.wav', name: markMessage('Hopeful strings'), tempo: 92, bars: 16, room: 3,
    chords: ['C', 'G', 'Am', 'F'],
    parts: [
      { instrument: 'keys', steps: '0.1.2.1.3.2.1.2.', gain: 0.36, pan: -0.2, room: 0.5 },
      { instrument: 'strings', steps: 'c---------------', gain: 0.26, room: 0.6, bars: [4, 16] },
      { instrument: 'strings', octave: 1, steps: '2-------3------- 4-------2------- 3-------4------- 5-----------4---', gain: 0.16, pan: 0.2, room: 0.7, bars: [8, 16] },
      { instrument: 'bass', octave: -2, steps: 'r---------------', gain: 0.4, bars: [4, 16] },
      { drum: 'lowTom', steps: '7.....5.7.......', gain: 0.45, room: 0.5, bars: [8, 16] },
    ],
  },
  {
    file: 'driving-drums.wav', name: markMessage('Driving drums'), tempo: 126, bars: 8, room: 0.8,
    chords: ['E'],
    parts: [
      { drum: 'kick', steps: '9..5..9...9.5...', gain: 0.8 },
      { drum: 'snare', steps: '....9..3.3..9..4', gain: 0.6, room: 0.25 },
      { drum: 'tom', steps: '................ ..........7.7.5.', gain: 0.6, pan: -0.4, room: 0.3 },
      { drum: 'lowTom', steps: '..5...5...5...5. ..5...5...5....8', gain: 0.55, pan: 0.4, room: 0.3 },
      { drum: 'hat', steps: '7474747474747474', gain: 0.4, pan: 0.15 },
      { drum: 'clap', steps: '................ ............8...', gain: 0.5, room: 0.4 },
    ],
  },
];
