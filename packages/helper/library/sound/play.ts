/*
 * Turns a song's step patterns into a stereo loop. For each part a loop mix is filled stroke by
 * stroke, with chord names resolved to keys and keys to frequencies, then added to the dry sum
 * and, scaled, to the sum that feeds the reverb.
 */
import { DRUMS, INSTRUMENTS } from './instruments';
import { Mix } from './mix';
import { reverb } from './reverb';
import type { Part, Song } from './songs';

const NOTES: Readonly<Record<string, number>> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };
/** Semitones above the root, by what follows it in a chord's name. */
const CHORDS: Readonly<Record<string, readonly number[]>> = {
  '': [0, 4, 7], m: [0, 3, 7], maj7: [0, 4, 7, 11], m7: [0, 3, 7, 10], 7: [0, 4, 7, 10],
};
/** Chords lie around the middle of the keyboard, so that one leads softly to the next. */
const LOWEST = 55;
const BEATS = 4;

const frequencyOf = (key: number) => 440 * 2 ** ((key - 69) / 12);

interface Chord {
  root: number;
  /** Keys from the lowest up. */
  keys: number[];
}

function chordOf(name: string): Chord {
  // C counts as 48 here. Only the first letter names the root, so sharps and flats have no form.
  const root = NOTES[name[0]!]! + 48;
  const keys = CHORDS[name.slice(1)]!.map((semitones) => {
    const key = root + semitones;
    // Moves each key by octaves into 55 to 66: C major's 48, 52, 55 become 60, 64, 55, sorted 55,
    // 60, 64.
    return key + 12 * Math.ceil((LOWEST - key) / 12);
  });
  return { root, keys: keys.sort((a, b) => a - b) };
}

function keysOf(step: string, { root, keys }: Chord): number[] {
  if (step === 'c') return keys;
  if (step === 'r') return [root + 12];
  const note = Number(step);
  // Digits count from the lowest key, not the root: on a C chord, 4 gives 60 + 12 = 72.
  return [keys[note % keys.length]! + 12 * Math.floor(note / keys.length)];
}

function playPart(song: Song, part: Part, mix: Mix): void {
  const bars = part.steps.split(' ');
  const barSeconds = BEATS * 60 / song.tempo;
  const [first, end] = part.bars ?? [0, song.bars];
  for (let bar = first; bar < end; bar++) {
    // Patterns count from the part's first bar, but chords from the song's.
    const steps = bars[(bar - first) % bars.length]!;
    const stepSeconds = barSeconds / steps.length;
    for (const [index, step] of [...steps].entries()) {
      if (step === '.' || step === '-') continue;
      const late = index % 2 === 1 ? (song.swing ?? 0) * stepSeconds : 0;
      const at = bar * barSeconds + index * stepSeconds + late;
      // No two strokes of a player are quite alike.
      const strength = 0.82 + 0.18 * Math.cos(index * 2.4 + bar * 1.7) * (index % 4 === 0 ? 0.3 : 1);
      if ('drum' in part) {
        mix.add(DRUMS[part.drum](strength * Number(step) / 9), at, part.gain, part.pan);
        continue;
      }
      // Holds end with the bar: a `-` opening the next one is skipped.
      const held = stepSeconds * (1 + /^-*/.exec(steps.slice(index + 1))![0].length);
      for (const [order, key] of keysOf(step, chordOf(song.chords[bar % song.chords.length]!)).entries()) {
        const frequency = frequencyOf(key + 12 * (part.octave ?? 0));
        mix.add(INSTRUMENTS[part.instrument](frequency, held * 0.96, strength), at + order * 0.008, part.gain, part.pan);
      }
    }
  }
}

/** Plays a song as a loop of whole bars. */
export function playSong(song: Song): Mix {
  const seconds = song.bars * BEATS * 60 / song.tempo;
  const dry = new Mix(seconds, true);
  const room = new Mix(seconds, true);
  for (const part of song.parts) {
    // Kept apart so that the room can take its own share.
    const alone = new Mix(seconds, true);
    playPart(song, part, alone);
    dry.addMix(alone);
    if (part.room) room.addMix(alone, part.room);
  }
  dry.addMix(reverb(room, song.room), 0.5);
  return dry;
}
