/*
 * Checks the conversions between frames, seconds and timecode, and the recognition of a film's
 * rate: against fixed results, against another timecode library, and by reading back what was
 * written. Where thousands of frames are tried, the failing ones are gathered in a list that has
 * to be empty, so that a failure names the frames.
 */
import Timecode from 'smpte-timecode';
import { expect, test } from 'vitest';
import { measuredRate, usualRate } from './measuredRate';
import { FRAME_RATE_PRESETS, TIME_DISPLAY_FORMATS } from './presets';
import type { Rational } from './rational';
import { convertFrames, framesToSeconds, nominalFps, rational, secondsToFrames } from './rational';
import type { TimeDisplayFormat } from './timecode';
import { formatFramesAs, framesToTimecode, parseFramesAs, parseTimecode } from './timecode';

const PAL = rational(25);
const NTSC = rational(30000, 1001);

/** Frames of an hour of timecode, in steps that meet every frame number, and then some of a day. */
function* manyFrames(rate: Rational): Generator<number> {
  const fps = Math.round(rate.num / rate.den);
  // 7 shares no factor with 24, 25, 30, 50, 60, 100 or 120, so each frame number within a second
  // comes up.
  for (let frame = 0; frame < fps * 3600; frame += 7) yield frame;
  for (let frame = 0; frame < fps * 86_000; frame += 9973) yield frame;
}

// 0 / -5 is -0, which toEqual tells apart from 0: the last case fails without the 0 that rational
// adds.
test.each([
  [rational(60000, 2002), { num: 30000, den: 1001 }],
  [rational(3, -6), { num: -1, den: 2 }],
  [rational(0, -5), { num: 0, den: 1 }],
])('fractions are reduced: %o', (made, expected) => expect(made).toEqual(expected));

test('a fraction needs a denominator', () => {
  expect(() => rational(1, 0)).toThrow(new RangeError('rational: zero denominator'));
});

const AVERAGE = 29.97;

test.each<[string, number, (frame: number) => boolean, number]>([
  ['the average of a steady film', 30, () => false, AVERAGE],
  ['those of a phone that left out a few', 30, (frame) => frame % 23 === 22, 30],
  ['those of one that left out every other in the dark', 60, (frame) => frame > 40 && frame % 2 === 1, 60],
])('frames a second: %s', (_, rate, isMissing, expected) => {
  // Without every other frame after 40, 120 of the 200 are left, just enough for frames[119]. Of
  // the 100 steps then measured, 40 are single and 60 double, so the lower quartile finds 60 a
  // second where the median would find 30.
  const frames = Array.from({ length: 200 }, (_frame, frame) => frame).filter((frame) => !isMissing(frame));
  // Each is taken a little late, and the last one is stored before those that are shown before it.
  const times = [...frames.slice(0, 116), frames[119]!].map((frame) => (frame + 0.1 * Math.abs(Math.sin(frame * frame))) / rate);
  // The jump to the last time is among the 16 that measuredRate cuts off. Otherwise the steady
  // film would seem to miss frames and give 30 instead of 29.97.
  expect(measuredRate(times, AVERAGE)).toBe(expected);
});

test.each([
  [59.990, 0.0007, 60], [59.955, 0.0007, 60000 / 1001], [23.985, 0.0004, 24000 / 1001], [59.990, 0.00001, 59.990], [18, 0.001, 18],
])('%f frames a second that may be wrong by a share of %f are %f', (measured, error, expected) => {
  // 59.990 is 0.010 away from 60. A share of 0.0007 allows 0.042, so it becomes 60; a share of
  // 0.00001 allows 0.0006, so it stays.
  expect(usualRate(measured, error)).toBe(expected);
});

test('frames, seconds and other rates', () => {
  expect(framesToSeconds(30000, NTSC)).toBe(1001);
  expect(secondsToFrames(1001, NTSC)).toBe(30000);
  expect(convertFrames(1001, rational(24), rational(24000, 1001))).toBe(1000);
  // -3 * 25 / 50 is -1.5, and Math.round takes halves upwards: -1, not -2.
  expect(convertFrames(-3, rational(50), PAL)).toBe(-1);
});

test.each([[30000, 1001], [60000, 1001]] as const)('drop-frame timecode at %i/%i agrees with another program', (num, den) => {
  const differing = [...manyFrames({ num, den })].filter(
    (frame) => framesToTimecode(frame, { num, den }, true) !== String(Timecode(frame, [num, den], true)));
  expect(differing).toEqual([]);
});

test.each(FRAME_RATE_PRESETS.map((preset) => [preset.id, preset] as const))(
  'at %s timecode is read back as the frame it was written for', (_, { rate }) => {
    for (const drop of [false, true]) {
      const lost = [...manyFrames(rate)].filter(
        (frame) => parseTimecode(framesToTimecode(frame, rate, drop), rate, drop) !== frame);
      expect(lost).toEqual([]);
    }
    expect(framesToTimecode(0, rate, true).includes(';')).toBe([30, 60, 120].includes(nominalFps(rate)));
  });

test.each([[25, 4], [25, 2], [25, 3], [15, 2]])('at %i/%i frames a second, as surveillance cameras film, timecode runs with the clock', (num, den) => {
  const rate = rational(num, den);
  const frames = Array.from({ length: 4000 }, (_, frame) => frame);
  const read = frames.map((frame) => framesToTimecode(frame, rate).split(':').map(Number));
  // At 6.25 a second, second 1 begins at number ceil(6.25) = 7: frame 6 is still 00:00:00:06,
  // frame 7 is 00:00:01:00. Hours can be ignored, as 4000 frames last 640 seconds at the slowest
  // of these rates.
  expect(read.map(([, minutes, seconds]) => minutes! * 60 + seconds!)).toEqual(frames.map((frame) => Math.floor(frame * den / num)));
  expect(frames.filter((frame) => parseTimecode(framesToTimecode(frame, rate), rate) !== frame)).toEqual([]);
  expect(Math.max(...read.map((parts) => parts[3]!))).toBe(Math.ceil(num / den) - 1);
});

// Bare digits are cut to the last eight, so 9900000130 reads as 130: 1 second and 30 frames, 55 in
// all. A semicolon turns drop-frame on by itself: 00:01:00;02 is 1802 - 2 = 1800.
test.each([
  ['', PAL, 0], ['130', PAL, 55], ['1000000', PAL, 90_000], ['9900000130', PAL, 55],
  ['1:00', PAL, 25], ['2:10', PAL, 60], ['1.05.10.00', PAL, 97_750], ['::5', PAL, 5], [' -00:00:01:00 ', PAL, -25],
  ['00:01:00;02', NTSC, 1800], ['00:10:00;00', NTSC, 17_982], ['01:00:00:00', NTSC, 108_000],
] as const)('%j is read', (text, rate, frames) => expect(parseTimecode(text, rate)).toBe(frames));

test('what is no timecode is refused as it was written', () => {
  expect(() => parseTimecode(' 1:2:3:x', PAL)).toThrow('bad timecode:  1:2:3:x');
});

test.each<[number, Rational, TimeDisplayFormat, string]>([
  [1799, NTSC, 'timecode-drop', '00:00:59;29'],
  [1800, NTSC, 'timecode-drop', '00:01:00;02'],
  [108_000, NTSC, 'timecode-nondrop', '01:00:00:00'],
  [25, PAL, 'timecode-drop', '00:00:01:00'],
  [12.6, PAL, 'frames', '13'],
  [25, PAL, 'feet-frames-16', '1+05'],
  [25, PAL, 'feet-frames-35', '1+09'],
  [75, rational(50), 'audio-samples', '00:00:01:24000'],
  [(25 * 3600 + 61) * 25, PAL, 'ms', '25:01:01.000'],
  [-30, PAL, 'timecode-nondrop', '-00:00:01:05'],
  [-30, PAL, 'feet-frames-16', '-1+10'],
  [-30, PAL, 'ms', '-00:00:01.200'],
])('%d frames at %o as %s', (frames, rate, format, text) => expect(formatFramesAs(frames, rate, format)).toBe(text));

// 10000 means 00:01:00;00, a skipped number: 1800 - 2 = 1798, and frameOfTimecode adds the 2 that
// are missing to reach ;02. Minute 10 skips nothing, so 100000 is 18000 - 9 * 2.
test.each([['10000', 1800], ['1:00:01', 1800], ['00:02:00;02', 3598], ['1000', 300], ['100000', 17_982]])(
  'typed in drop-frame, %s is frame %i: where a number is skipped, the next one', (text, frame) => expect(parseFramesAs(text, NTSC, 'timecode-drop')).toBe(frame),
);

test('every display format is read back as the frame it was written for', () => {
  for (const { rate } of FRAME_RATE_PRESETS) {
    for (const { id: format } of TIME_DISPLAY_FORMATS) {
      // Milliseconds are rounded by up to 0.5, but half a frame lasts over 4 even at 120 a second,
      // so the nearest frame is the one written.
      const lost = [...manyFrames(rate)].filter((frame) => parseFramesAs(formatFramesAs(frame, rate, format), rate, format) !== frame);
      expect([format, lost]).toEqual([format, []]);
    }
  }
});

// The format decides what a bare 120 is: 120 frames, or 1 second and 20 frames, which is 45.
// 1:24000 is 1.5 seconds, 37.5 frames, rounded to 38.
test.each<[string, TimeDisplayFormat, number | null]>([
  ['120', 'frames', 120], ['120', 'timecode-nondrop', 45], ['-30', 'frames', -30], ['1+05', 'feet-frames-16', 25], ['7', 'feet-frames-35', 7],
  ['48000', 'audio-samples', 25], ['1:24000', 'audio-samples', 38], ['1200', 'ms', 30], ['1.2', 'ms', 30], ['1:00', 'ms', 1500],
  ['', 'frames', null], ['1:20', 'frames', null], ['1x', 'ms', null],
])('%j typed as %s', (text, format, frames) => {
  if (frames === null) expect(() => parseFramesAs(text, PAL, format)).toThrow('bad time');
  else expect(parseFramesAs(text, PAL, format)).toBe(frames);
});
